/*
 * Lets report managers list, download, remove, upload and replace the files of reports. A report
 * record holds a name and a contentId that leads to the stored bytes, so the bytes can change
 * while the fileId stays. Uploads are received outside any transaction. A short transaction then
 * checks the caller's right again and either records the new content or removes it.
 */
import type { MultipartFile } from "@fastify/multipart";
import type { FastifyRequest } from "fastify";
import { Refusal } from "../base/Refusal.ts";
import { asks, MEGABYTE, text } from "../base/schemas.ts";
import { signedAddress } from "../files/signedAddresses.ts";
import type { Api } from "../http/Api.ts";
import { ownItem } from "../http/ownItems.ts";
import type { Server } from "../http/Server.ts";
import { partsOf, wholeOf } from "../http/storeUploads.ts";
import type { Report } from "../records/Report.ts";
import { REPORT_MANAGER, reportsOf } from "../reports/reportsOf.ts";
import type { Caller } from "../session/Caller.ts";
import { renewCaller } from "../session/requireSession.ts";
import { newId } from "../store/newId.ts";

const MOST_BYTES = 1024 * MEGABYTE;
const config = { slow: true };

/** The files that reports are made of. They are large, and go to the disk as they come. */
export function reportFileRoutes(app: Api, { store, files }: Server): void {
  app.get("/ebi/file/meta", async ({ caller }) => {
    caller.mustHave(REPORT_MANAGER);
    return reportsOf(store, caller).map(shown);
  });

  app.delete("/ebi/file/meta/:fileId", async ({ caller, params }) => {
    // Both ids are needed: fileId names the record and contentId the bytes. Removing only one
    // would leave the other behind.
    const { fileId, contentId } = managed(caller, params.fileId);
    store.reports.remove(fileId);
    files.remove(contentId);
    return {};
  });

  app.get("/ebi/file/:fileId", async (request) => {
    const { contentId, fileName } = managed(request.caller, request.params.fileId);
    return { url: signedAddress({ fileId: contentId, name: fileName }) };
  });

  /** Returns the files that were stored. One of another kind, or whose name is taken, is left out. */
  app.post("/ebi/file", { config }, async (request) => {
    const { caller } = request;
    caller.mustHave(REPORT_MANAGER);
    const stored: Report[] = [];
    // Each file has its own transaction, so the second of two equal names in one request finds the
    // name taken.
    for await (const part of partsOf(request, MOST_BYTES)) {
      const fileName = part.filename;
      const contentId = await receive(part, caller);
      await store.transaction(() => {
        mustStillManage(request);
        // The ending is compared exactly, so "A.PBIX" is left out.
        if (!fileName?.endsWith(".pbix") || named(caller, fileName)) files.remove(contentId);
        else
          stored.push(store.reports.put({ fileId: newId(), fileName, contentId, tenantId: caller.tenantId }));
      });
    }
    return stored.map(shown);
  });

  app.put("/ebi/file", { ...asks({ fileName: text }), config }, async (request) => {
    const { caller, query } = request;
    caller.mustHave(REPORT_MANAGER);
    // Only the first part is read, and its own name doesn't count: the query's fileName chooses
    // the report.
    const { value: part } = await partsOf(request, MOST_BYTES).next();
    if (!part) throw new Refusal(400, "The request holds no file.");
    const contentId = await receive(part, caller);
    const replaced = await store.transaction(() => {
      mustStillManage(request);
      const report = named(caller, query.fileName);
      // Either the old content goes, because the record moves on to the new one, or the new
      // content goes, because no report takes it.
      files.remove(report ? report.contentId : contentId);
      return report && store.reports.put({ ...report, contentId });
    });
    if (!replaced) throw new Refusal(404, "This file doesn't exist any more.");
    return shown(replaced);
  });

  /** The files take long to arrive. */
  function mustStillManage(request: FastifyRequest): void {
    // The caller is read from the request again after this, since the one taken before the upload
    // may be outdated.
    renewCaller(request);
    request.caller.mustHave(REPORT_MANAGER);
  }

  function managed(caller: Caller, fileId: string): Report {
    caller.mustHave(REPORT_MANAGER);
    return ownItem(store.reports, caller, fileId, "file");
  }

  function named(caller: Caller, fileName: string | undefined): Report | undefined {
    return reportsOf(store, caller).find((report) => report.fileName === fileName);
  }

  async function receive(part: MultipartFile, caller: Caller): Promise<string> {
    // This id becomes a report's contentId, not its fileId.
    return (await files.add(wholeOf(part), "application/octet-stream", caller)).fileId;
  }
}

/**
 * Keeps contentId and tenantId out of the answers.
 */
function shown({ fileId, fileName }: Report) {
  return { fileId, fileName };
}
