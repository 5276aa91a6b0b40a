import type { FastifyInstance, FastifyRequest } from "fastify";
import { signedAddress } from "../files/signedAddresses.ts";
import { Refusal } from "../http/Refusal.ts";
import { readUploads } from "../http/readUploads.ts";
import { serveCollection } from "../http/serveCollection.ts";
import type { Server } from "../Server.ts";
import type { Caller } from "../session/Caller.ts";
import type { Item } from "../store/Collection.ts";
import type { Owned } from "../store/records.ts";

interface OneFile {
  Params: { fileId: string };
  Querystring: { fileName?: string };
}

const administrators = ["InsightsAdmin"];

/** Files of embedded reports, and who may open which report. */
export function reportRoutes(app: FastifyInstance, { store, files }: Server): void {
  serveCollection(app, store.reportAccess, {
    path: "/ebi/access",
    readers: administrators,
    writers: administrators,
    defaults: { userIds: [], userRoleIds: [], divs: [] },
  });

  serveCollection(app, store.reports, {
    path: "/ebi/file/meta",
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
    const uploads = await readUploads(request);
    return Promise.all(uploads.map(async (upload) => shown(await add(request.caller, upload.name, upload))));
  });

  /** The report keeps its name, whatever the new file is called. */
  app.put<{ Querystring: { fileName?: string } }>("/ebi/file", async (request) => {
    const { caller, query } = request;
    caller.mustHave(...administrators);
    const replaced = reportsOf(caller).find((report) => report.fileName === query.fileName);
    const [upload] = await readUploads(request);
    if (!replaced || !upload) throw new Refusal(404, "This file doesn't exist any more.");
    store.reports.remove(String(replaced.fileId));
    await files.remove(String(replaced.fileId));
    return shown(await add(caller, String(replaced.fileName), upload));
  });

  app.get<OneFile>("/ebi/file/:fileId", async (request: FastifyRequest<OneFile>) => {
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
