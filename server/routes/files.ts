import fastifyStatic from "@fastify/static";
import { sendFile } from "../files/sendFile.ts";
import { isSigned } from "../files/signedAddresses.ts";
import { FormAccess } from "../forms/FormAccess.ts";
import type { Api } from "../http/Api.ts";
import { jsonText } from "../http/jsonText.ts";
import { Refusal } from "../http/Refusal.ts";
import { mostFileBytes } from "../http/readUploads.ts";
import { anything, takes } from "../http/schemas.ts";
import type { Server } from "../Server.ts";
import type { Caller } from "../session/Caller.ts";
import { visibleTemplates } from "../templates/visibleTemplates.ts";

/** Photos, videos and drawings: devices send and fetch them apart from the documents that hold them. */
export async function fileRoutes(app: Api, { store, files }: Server): Promise<void> {
  await app.register(fastifyStatic, { serve: false, decorateReply: !app.hasReplyDecorator("sendFile") });

  await app.register(async (upload) => {
    upload.removeAllContentTypeParsers();
    upload.addContentTypeParser("*", { parseAs: "buffer" }, async (_: unknown, bytes: Buffer) => bytes);
    const options = { ...takes(anything, { bytes: mostFileBytes }), config: { slow: true } };
    upload.post("/file", options, async ({ caller, body, headers }, reply) => {
      if (!(body instanceof Uint8Array) || body.length === 0) throw new Refusal(422, "The file is empty.");
      const { fileId } = await files.add(body, headers["content-type"] ?? "application/octet-stream", caller);
      return jsonText(reply, fileId);
    });
  });

  app.get("/file/:fileId", async ({ caller, params }, reply) => {
    const file = store.files.get(params.fileId);
    if (!file || !maySee(caller, file.fileId, file.userId))
      throw new Refusal(404, "This file doesn't exist any more.");
    return sendFile(reply, files, file);
  });

  for (const path of ["/imageresizer", "/download"])
    app.get(path, { config: { open: true } }, async ({ query }, reply) => {
      const file = isSigned(query) && store.files.get(query.fileId);
      if (!file) throw new Refusal(404, "This link is no longer valid.");
      return sendFile(reply, files, file, query.name);
    });

  /** A file belongs to whoever sent it, and to all who may see something that holds it. */
  function maySee(caller: Caller, fileId: string, ownerId: string): boolean {
    if (ownerId === caller.userId) return true;
    const holds = (item: { files: { fileId?: string }[] }) =>
      item.files.some((file) => file.fileId === fileId);
    const access = new FormAccess(store, caller);
    return (
      visibleTemplates(store, caller).some(holds) ||
      [...new Set(Array.from(store.formVersions.each("file", fileId), (version) => version.formId))].some(
        (formId) => {
          const form = store.forms.get(formId);
          return form && access.may("view", form);
        },
      )
    );
  }
}
