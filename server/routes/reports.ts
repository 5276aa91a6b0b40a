import { signedAddress } from "../files/signedAddresses.ts";
import type { Api } from "../http/Api.ts";
import { Refusal } from "../http/Refusal.ts";
import { readUploads } from "../http/readUploads.ts";
import { some, text, texts } from "../http/schemas.ts";
import { serveCollection } from "../http/serveCollection.ts";
import type { Server } from "../Server.ts";
import type { Caller } from "../session/Caller.ts";
import type { Item } from "../store/Collection.ts";
import type { Owned } from "../store/records.ts";

const administrators = ["InsightsAdmin"];

/** Files of embedded reports, and who may open which report. */
export function reportRoutes(app: Api, { store, files }: Server): void {
  serveCollection(app, store.reportAccess, {
    path: "/ebi/access",
    body: some({ userIds: texts, userRoleIds: texts, divs: texts }),
    readers: administrators,
    writers: administrators,
    defaults: { userIds: [], userRoleIds: [], divs: [] },
  });

  serveCollection(app, store.reports, {
    path: "/ebi/file/meta",
    body: some({ fileName: text }),
    readers: administrators,
    writers: administrators,
  });

  app.get("/ebi/resource", async ({ caller }) => {
    caller.mustHave(...administrators);
    return reportsOf(caller).map(({ fileId, fileName }) => ({
      resourceId: fileId,
      resourceType: "report",
      name: String(fileName).replace(/\.pbix$/i, ""),
    }));
  });

  app.post("/ebi/file", async (request) => {
    request.caller.mustHave(...administrators);
    const uploads = readUploads(request);
    return Promise.all(uploads.map(async (upload) => shown(await add(request.caller, upload.name, upload))));
  });

  /** The report keeps its name, whatever the new file is called. */
  app.put("/ebi/file", async (request) => {
    const { caller, query } = request;
    caller.mustHave(...administrators);
    const replaced = reportsOf(caller).find((report) => report.fileName === query.fileName);
    const [upload] = readUploads(request);
    if (!replaced || !upload) throw new Refusal(404, "This file doesn't exist any more.");
    store.reports.remove(String(replaced.fileId));
    files.remove(String(replaced.fileId));
    return shown(await add(caller, String(replaced.fileName), upload));
  });

  app.get("/ebi/file/:fileId", async (request) => {
    request.caller.mustHave(...administrators);
    const report = reportsOf(request.caller).find((each) => each.fileId === request.params.fileId);
    if (!report) throw new Refusal(404, "This file doesn't exist any more.");
    return { url: signedAddress(request, { fileId: String(report.fileId), name: String(report.fileName) }) };
  });

  function reportsOf({ tenantId }: Caller): Owned[] {
    return store.reports.where((report) => report.tenantId === tenantId);
  }

  async function add(caller: Caller, fileName: string, { bytes, type }: { bytes: Buffer; type: string }) {
    const { fileId } = await files.add(bytes, type, caller);
    return store.reports.put({ fileId, fileName, tenantId: caller.tenantId });
  }
}

function shown({ tenantId, ...report }: Owned): Item {
  return report;
}
