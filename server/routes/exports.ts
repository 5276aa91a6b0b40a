/*
 * Registers the HTTP routes that turn documents into files, along two paths. An ordered export
 * becomes a job in the queue: a POST creates it, a PUT asks for it again and tells how far it is,
 * and a GET fetches the finished file, all tied together by the `exportId`. A mail skips the
 * queue: its prints are written to a temporary folder within the request, sent as attachments and
 * removed. Both paths work on the server's one store, and the queue is stopped when the app
 * closes.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { FastifyRequest } from "fastify";
import { Type } from "typebox";
import { clock } from "../../src/base/dates/clock.ts";
import { email } from "../../src/base/records/checks.ts";
import { Refusal } from "../base/Refusal.ts";
import { list, manyIds, object, prose, takes, text, texts } from "../base/schemas.ts";
import { ExportQueue } from "../exports/ExportQueue.ts";
import { fileOrders, MOST_IN_SPREADSHEET } from "../exports/fileOrders.ts";
import { planFile } from "../exports/planFile.ts";
import { writeFile } from "../exports/writeFile.ts";
import { sendFile } from "../files/sendFile.ts";
import { attachmentsOf } from "../forms/attachmentsOf.ts";
import { FormAccess } from "../forms/FormAccess.ts";
import { selectForms } from "../forms/selectForms.ts";
import type { Api } from "../http/Api.ts";
import { idForNew } from "../http/ownItems.ts";
import type { Server } from "../http/Server.ts";
import type { ExportJob } from "../records/Export.ts";
import type { Form } from "../records/Form.ts";
import type { Caller } from "../session/Caller.ts";
import { callerNow } from "../session/requireSession.ts";
import { sharedTemplate } from "../templates/visibleTemplates.ts";

const slow = { config: { slow: true } };

/** So long a request for a mail is recognized when it comes again, in milliseconds. */
const MAIL_KNOWN_FOR = 24 * 3600 * 1000;

/**
 * `email` returns something truthy for a value it objects to, hence the negation. The empty string
 * has its own test, so it is refused whatever `email` makes of it.
 */
const address = Type.Refine(
  text,
  (value) => value !== "" && !email(value),
  () => "must be an e-mail address",
);
const addresses = list(address, { maxItems: 100 });
const sentMail = object(
  {
    formIds: list(text, { minItems: 1, maxItems: 10 }),
    email: object(
      { to: list(address, { minItems: 1, maxItems: 100 }) },
      { cc: addresses, bcc: addresses, subject: text, message: prose, attachmentIds: texts },
    ),
  },
  { language: text, printRangePageIds: Type.Record(text, texts) },
);

const mailOptions = { ...takes(sentMail), config: { slow: true, late: true } };

/** Documents as files: ordered and fetched later, or sent by e-mail. */
export function exportRoutes(app: Api, server: Server): void {
  const { store, files } = server;
  const queue = new ExportQueue(server);
  app.addHook("onClose", () => queue.stop());

  // `xls` is left out because it has its own handler below, and Fastify refuses to register the
  // same method and path twice.
  for (const [kind, body] of Object.entries(fileOrders).filter(([kind]) => kind !== "xls"))
    app.post(`/export/${kind}`, { ...takes(body, manyIds), ...slow }, async ({ caller, body }) =>
      described(await queue.order(kind, body, caller)),
    );

  /** A search is run now, so that the file holds what the user has seen. */
  app.post("/export/xls", { ...takes(fileOrders.xls, manyIds), ...slow }, async (request) => {
    const { formIds, formQuery, flat } = request.body;
    // Ids win over a query, and an empty list counts as no ids: `formIds: []` with a query runs
    // the search, while `formIds: ["a"]` with the same query exports just that document.
    const isSearch = formQuery && !formIds?.length;
    const search = isSearch && selectForms(new FormAccess(store, request.caller), formQuery);
    const found = search ? (await search.page(MOST_IN_SPREADSHEET)).ids : formIds;
    return described(await queue.order("xls", { formIds: found, flat }, request.caller));
  });

  app.put("/export", takes(object({ exportId: text })), async (request) => {
    const job = ownJob(request.caller, request.body.exportId);
    // A failed job is not asked for again; its failure becomes the text of the answer.
    if (job.failure) throw new Refusal(404, job.failure);
    queue.askFor(job, request.caller);
    return described(job);
  });

  app.get("/export/files/:exportId", async ({ caller, params }, reply) => {
    const job = ownJob(caller, params.exportId);
    const file = store.files.get(job.fileId ?? "");
    if (!file) throw new Refusal(404, "This export isn't ready.");
    // The listener has to be there before sending starts. Node emits `finish` once the whole
    // answer is handed over, so a broken download isn't noted as fetched. Nobody awaits the note,
    // so its failure is caught here instead of becoming an unhandled rejection.
    reply.raw.once("finish", () => queue.noteFetched(job).catch(console.error));
    return sendFile(reply, files, file, job.name);
  });

  app.get("/export/excel/templates/:templateId", async ({ caller, params }) => {
    const { templateId } = params;
    if (!sharedTemplate(store, caller, templateId))
      throw new Refusal(404, "This template doesn't exist any more.");
    // `tenantId` and `columns` are kept out of the answer. Just the last extension is cut off:
    // `list.v2.xlsx` becomes `list.v2`.
    return store.excelTemplates
      .where((each) => each.tenantId === caller.tenantId && each.templateId === templateId)
      .map(({ tenantId, columns, ...listed }) => ({
        ...listed,
        fileNameWithoutExtension: listed.fileName.replace(/\.\w+$/, ""),
      }));
  });

  /** The sender is the caller, whatever the body says. */
  app.post("/export/emailpdf", mailOptions, async (request) => {
    const { caller, body } = request;
    const { to, cc, bcc, subject = "", message = "", attachmentIds = [] } = body.email;
    // Runs twice, before printing and again before sending, and builds the access anew from the
    // caller's present state each time. The first run refuses a bad request before any print is
    // made.
    const readAttached = () => {
      const access = new FormAccess(store, callerNow(store, caller));
      const forms = body.formIds.map((formId) => access.get(formId));
      return { forms, attached: attachedFiles(attachmentIds, forms, access) };
    };
    const { forms } = await store.transaction(readAttached);
    const orders = forms.map(({ formId, content }) => {
      // Pages are chosen per template: `{ T1: ["p1"] }` limits the prints of documents made from
      // `T1`, and those of other templates get `undefined`.
      const pageIds = body.printRangePageIds?.[content.templateId];
      return { formIds: [formId], language: body.language, pageIds };
    });
    const folder = await mkdtemp(join(tmpdir(), "vexo-mail-"));
    try {
      const attachments = await Promise.all(
        orders.map(async (order, index) => {
          const print = await planFile(store, { kind: "pdf", order, caller, folder: files.folder });
          // The index serves as the file name, so two prints of the same name don't overwrite each
          // other; the mail still shows `print.name`.
          const path = join(folder, String(index));
          await writeFile(print, path, caller);
          return { name: print.name, path };
        }),
      );
      const mail = { from: caller.user.email, to, cc, bcc, subject, text: message };
      await store.transaction(async () => {
        const { attached } = readAttached(); // the prints take a while, in which the caller can lose their rights
        if (request.raw.socket.destroyed) return; // cancelled meanwhile, or it comes again
        // A repeated request sends nothing but still gets the same empty answer as a first one.
        if (!noteFirstAttempt(request)) return;
        await server.sendMail({ ...mail, attachments: [...attachments, ...attached] });
      });
    } finally {
      // The mail refers to its prints by path, so this must come after `sendMail` has been
      // awaited. It also runs after a refusal or an early return.
      await rm(folder, { recursive: true });
    }
    return {};
  });

  /** Returns false when the mail of this request has gone out before, and only the answer was lost. */
  function noteFirstAttempt(request: FastifyRequest): boolean {
    const { sentMails } = store;
    // Looking up and noting happen without an `await` in between, so two copies of a request can't
    // both pass. Expiry isn't looked at here: a key is known for 24 hours, or 86,400,000 ms, and
    // after that until another mail clears the expired ones away.
    const creationKey = idForNew(request);
    if (sentMails.get(creationKey)) return false;
    for (const old of sentMails.by("all", "", { before: clock.now() })) sentMails.remove(old.creationKey);
    sentMails.put({ creationKey, tenantId: request.caller.tenantId, expiry: clock.now() + MAIL_KNOWN_FOR });
    return true;
  }

  function attachedFiles(ids: string[], forms: Form[], access: FormAccess) {
    const offered = forms.flatMap((form) => attachmentsOf(form, access));
    // Ids are looked up just among the attachments of the documents being mailed, and a deleted
    // one counts as absent. Repeated ids collapse: `["a", "a", "b"]` attaches two files.
    return [...new Set(ids)].map((id) => {
      const attachment = offered.find(({ attachmentId, deletedAt }) => attachmentId === id && !deletedAt);
      if (!attachment) throw new Refusal(404, "This attachment doesn't exist any more.");
      return { name: attachment.name, path: join(files.folder, attachment.fileId) };
    });
  }

  function ownJob({ userId, tenantId }: Caller, exportId: string): ExportJob {
    const job = store.exports.get(exportId);
    // Unknown, foreign and expired jobs get the same answer, so nobody learns that somebody else's
    // export exists. For an unknown job the first comparison already fails, which is why `job`
    // needs no `?.` after it. At the very millisecond of its expiry a job is gone.
    if (job?.userId !== userId || job.tenantId !== tenantId || job.expiry <= clock.now())
      throw new Refusal(404, "This export doesn't exist any more.");
    return job;
  }
}

/** The link works only in a session of the user who has ordered the file. */
function described({ exportId, name, fileId, expiry }: ExportJob) {
  // The link is given out at once, also while `ready` is false; until the file is there, fetching
  // it ends in a 404.
  const url = `/api/export/files/${exportId}`;
  return {
    exportId,
    description: name,
    ready: Boolean(fileId),
    link: { url, expiry: new Date(expiry).toISOString() },
  };
}
