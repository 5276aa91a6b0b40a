import { join } from "node:path";
import { Readable } from "node:stream";
import fastifyStatic from "@fastify/static";
import type { FastifyRequest } from "fastify";
import type { Static } from "typebox";
import { Refusal } from "../base/Refusal.ts";
import { asks, raw, takes, text } from "../base/schemas.ts";
import { pictureLimits, resizePicture } from "../files/resizePicture.ts";
import { sendFile, withFileHeaders } from "../files/sendFile.ts";
import { isSigned } from "../files/signedAddresses.ts";
import { FormAccess } from "../forms/FormAccess.ts";
import { VisibleFiles } from "../forms/VisibleFiles.ts";
import type { Api } from "../http/Api.ts";
import { jsonText } from "../http/jsonText.ts";
import type { Server } from "../http/Server.ts";
import { mostFileBytes } from "../http/storeUploads.ts";
import type { StoredFile } from "../records/StoredFile.ts";
import { presentCaller } from "../session/requireSession.ts";
import { transactAnew } from "../store/findAside.ts";

// The compressor takes a text that begins like packed data ("80", "HK") for packed: nobody could read the answer.
const asStored = { compress: false } as const;

const signed = {
  ...asStored,
  ...asks({ fileId: text, name: text, expiry: text, signature: text, ...pictureLimits }),
  config: { open: true, slow: true },
};

type SignedQuery = Static<typeof signed.schema.querystring>;

/** Photos, videos and drawings: devices send and fetch them apart from the documents that hold them. */
export async function fileRoutes(app: Api, { store, files }: Server): Promise<void> {
  await app.register(fastifyStatic, { serve: false, decorateReply: !app.hasReplyDecorator("sendFile") });

  await app.register(async (upload) => {
    upload.removeAllContentTypeParsers();
    upload.addContentTypeParser("*", async (_: unknown, body: Readable) => body);
    const options = { ...takes(raw), config: { slow: true } };
    upload.post("/file", options, async ({ caller, body, headers }, reply) => {
      const type = headers["content-type"] ?? "application/octet-stream";
      const { fileId } = await files.add(wholeOf(body), type, caller, true);
      return jsonText(reply, fileId);
    });
  });

  app.get("/file/:fileId", asStored, async ({ caller, params }, reply) => {
    const file = store.files.get(params.fileId);
    if (!file || !new VisibleFiles(new FormAccess(store, caller)).has(file))
      throw new Refusal(404, "This file doesn't exist any more.");
    return sendFile(reply, files, file);
  });

  app.get("/download", signed, async (request, reply) =>
    sendFile(reply, files, await addressedFile(request), request.query.name),
  );

  app.get("/imageresizer", signed, async (request, reply) => {
    const { query, url } = request;
    const file = await addressedFile(request);
    const limits = { ...query, crop: /[?&]crop(=true|=)?(&|$)/.test(url) };
    const picture = await resizePicture(join(files.folder, file.fileId), limits, file.tenantId);
    reply.header("cache-control", "private, max-age=3600");
    return picture
      ? withFileHeaders(reply, picture.type, query.name).send(picture.bytes)
      : sendFile(reply, files, file, query.name);
  });

  /** Files go to the disk as they come: ten videos at once would not fit into the memory. */
  async function* wholeOf(body: unknown): AsyncIterable<Uint8Array> {
    let length = 0;
    if (body instanceof Readable)
      // Should the disk be full, the line stays open for the answer.
      for await (const bytes of body.iterator({ destroyOnReturn: false })) {
        length += bytes.length;
        if (length > mostFileBytes) throw new Refusal(413, "This file is too large.");
        yield bytes;
      }
    if (length === 0) throw new Refusal(422, "The file is empty.");
  }

  /** Pages stay open for longer than their addresses hold: then the file is for those who may see it. */
  async function addressedFile(request: FastifyRequest<{ Querystring: SignedQuery }>): Promise<StoredFile> {
    const { query } = request;
    const file = store.files.get(query.fileId ?? "");
    if (!file || !(isSigned(query) || (await transactAnew(store, () => isVisible(request, file)))))
      throw new Refusal(404, "This link is no longer valid.");
    return file;
  }

  function isVisible(request: FastifyRequest, file: StoredFile): boolean {
    const caller = presentCaller(request, store);
    return caller !== undefined && new VisibleFiles(new FormAccess(store, caller)).has(file);
  }
}
