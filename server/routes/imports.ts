/*
 * Lets import administrators turn a spreadsheet into documents by way of jobs that can outlast the
 * request that started them. An upload is read to its end, then a transaction starts a job in the
 * one ImportRunner that the routes share, and the answer carries the session ID with which a
 * device waits for the job's log or cancels it. The look-ups at the end of importRoutes check the
 * caller's right together with the ownership of the record.
 */
import { buffer } from "node:stream/consumers";
import { setTimeout } from "node:timers/promises";
import { Type } from "typebox";
import { Refusal } from "../base/Refusal.ts";
import { asks, flag, MEGABYTE } from "../base/schemas.ts";
import { buildWorkbook } from "../exports/buildWorkbook.ts";
import { workbook } from "../exports/workbook.ts";
import { withFileHeaders } from "../files/sendFile.ts";
import type { Api, ApiRequest } from "../http/Api.ts";
import { idForNew, ownItem } from "../http/ownItems.ts";
import type { Server } from "../http/Server.ts";
import { sendEach } from "../http/sendLong.ts";
import { partsOf, wholeOf } from "../http/storeUploads.ts";
import { ImportRunner } from "../imports/ImportRunner.ts";
import { headsOf, importedFields } from "../imports/importedFields.ts";
import type { Import, ImportJob } from "../records/Import.ts";
import { renewCaller } from "../session/requireSession.ts";
import { sharedTemplate } from "../templates/visibleTemplates.ts";

const slow = { config: { slow: true } };
const MOST_BYTES = 10 * MEGABYTE;
const LOGGED_JOBS = 200;
/** Milliseconds for which a request for a job's end is held: less than devices and proxies wait. */
const HELD_FOR = 55_000;

/** Spreadsheets that become documents. */
export function importRoutes(app: Api, { store }: Server): void {
  const runner = new ImportRunner(store);
  app.addHook("onClose", () => runner.stop());

  app.get("/import/info", async ({ caller }, reply) => {
    caller.mustHave("ImportAdmin");
    const imports = store.imports.where(({ tenantId }) => tenantId === caller.tenantId);
    return sendEach(reply, store, imports, (each) => ({
      ...each,
      logs: latestJobsOf(each).map((job) => runner.logOf(job)),
    }));
  });

  const uploadOptions = {
    ...asks({ repeated: Type.Enum(["ask", "import"]), isDayFirst: flag }),
    ...slow,
  };
  app.post("/import/:importId/job", uploadOptions, async (request) => {
    // Called for its checks alone: whoever lacks the right, or names an import that isn't theirs,
    // is refused before the file is read into memory.
    importOf(request);
    const { value: part } = await partsOf(request, MOST_BYTES).next();
    if (!part) throw new Refusal(400, "The request holds no files.");
    const bytes = await buffer(wholeOf(part));
    // Reading the upload takes time, so the caller is renewed and the import and its template are
    // looked up in here, not before the wait.
    return store.transaction(() => {
      renewCaller(request);
      const { caller, query } = request;
      const source = { ...query, caller, templateId: templateOf(request).templateId, bytes };
      // A repeated request can arrive at the ID of a job that is stored already. It then gets that
      // job's answer, and no second run starts.
      const id = idForNew(request, 0, hasEndedInVain);
      const { sessionId, user, timestamp } =
        store.importJobs.get(id) ?? runner.start(importOf(request), source, id);
      return { sessionId, user, timestamp };
    });
  });

  app.get("/import/job/:sessionId", { config: { slow: true, late: true } }, async (request, reply) => {
    const { sessionId } = await store.transaction(() => jobOf(request));
    // A job that isn't running gives undefined here, which ends the race at once. The timer has no
    // ref, so a held request doesn't keep the process alive by it.
    await Promise.race([runner.running.get(sessionId), setTimeout(HELD_FOR, undefined, { ref: false })]);
    if (runner.running.has(sessionId)) return reply.code(504).send();
    // Looked up again, as the record from before the wait may lack what the run has written since.
    return store.transaction(() => runner.logOf(jobOf(request)));
  });

  app.post("/import/:importId/job/:sessionId/cancel", async (request) => {
    const job = jobOf(request);
    if (job.importId !== importOf(request).importId) throw new Refusal(404);
    // A finished job stays as it is: marked as cancelled, it would count as ended in vain,
    // whatever it had created.
    return runner.logOf(job.isFinished ? job : store.importJobs.change(job, { isCancelled: true }));
  });

  app.get("/import/:importId/excelstarter", async (request) => {
    templateOf(request);
    return { url: `/api/import/${importOf(request).importId}/starter` };
  });

  app.get("/import/:importId/starter", slow, async (request, reply) => {
    const template = await store.transaction(() => templateOf(request));
    const columns = headsOf(importedFields(template)).map((text) => ({ text }));
    const { name, type, content } = workbook(`${template.name} Starter`, [
      { name: template.name, columns, rows: [] },
    ]);
    return withFileHeaders(reply, type, name).send(Buffer.concat(await buildWorkbook(content)));
  });

  function importOf({ caller, params }: ApiRequest): Import {
    caller.mustHave("ImportAdmin");
    return ownItem(store.imports, caller, params.importId, "import");
  }

  function latestJobsOf({ importId }: Import): ImportJob[] {
    return store.importJobs.by("import", importId, { descending: true, limit: LOGGED_JOBS });
  }

  /** What was wrong may have been mended since, in a list for example. */
  function hasEndedInVain(sessionId: string): boolean {
    // An unknown ID leaves the three undefined, so the result is false, as it is for a job that
    // runs uncancelled. A finished job counts if it created nothing, a cancelled one in either
    // case.
    const { isCancelled, isFinished, created } = store.importJobs.get(sessionId) ?? {};
    return Boolean(isCancelled || (isFinished && !created));
  }

  function jobOf({ caller, params }: ApiRequest): ImportJob {
    caller.mustHave("ImportAdmin");
    return ownItem(store.importJobs, caller, params.sessionId, "import job");
  }

  function templateOf(request: ApiRequest) {
    const template = sharedTemplate(store, request.caller, importOf(request).defaultTemplateId ?? "");
    if (!template) throw new Refusal(404, "The template of this import is missing.");
    return template;
  }
}
