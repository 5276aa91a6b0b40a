import type { MultipartFile } from "@fastify/multipart";
import type { FastifyInstance, FastifyRequest } from "fastify";
import { Refusal } from "../base/Refusal.ts";
import { MEGABYTE } from "../base/schemas.ts";
import { renewCaller } from "../session/requireSession.ts";
import type { FileStore } from "./openFileStore.ts";

/** Devices send files of up to this size. */
export const mostFileBytes = 100 * MEGABYTE;

export interface StoredUpload {
  name: string;
  fileId: string;
}

/**
 * Writes the files of a multipart request to the disk as they come, then does the rest of the work in a transaction. If
 * that fails, the files go again.
 */
export async function storeUploads<Result>(
  { store }: FastifyInstance,
  files: FileStore,
  request: FastifyRequest,
  work: (uploads: StoredUpload[]) => Result | Promise<Result>,
): Promise<Result> {
  const uploads: StoredUpload[] = [];
  try {
    for await (const part of partsOf(request, mostFileBytes)) {
      const { fileId } = await files.add(wholeOf(part), part.mimetype, request.caller);
      const name = part.filename.replaceAll("%22", '"'); // as browsers write it
      uploads.push({ name, fileId });
    }
    return await store.transaction(() => {
      renewCaller(request);
      return work(uploads);
    });
  } catch (error) {
    await store.transaction(() => {
      for (const { fileId } of uploads) files.remove(fileId);
    });
    throw error;
  }
}

/** The files of a multipart request, of up to so many bytes each. */
export async function* partsOf(request: FastifyRequest, fileSize: number): AsyncGenerator<MultipartFile> {
  if (!request.isMultipart()) throw new Refusal(400, "The request holds no files.");
  try {
    yield* request.files({ limits: { fileSize, fields: 50, files: 100 } });
  } catch (error) {
    // For what the multipart parser throws: without a status, it would pass for a fault of the server.
    throw Object(error).statusCode ? error : new Refusal(400, "The files didn't arrive whole.");
  }
}

/** A file that is too large just ends at the limit; it must not be taken for whole. */
export async function* wholeOf({ file }: MultipartFile): AsyncIterable<Uint8Array> {
  try {
    yield* file;
  } catch {
    throw new Refusal(400, "The file didn't arrive whole.");
  }
  if (file.truncated) throw new Refusal(413, "This file is too large.");
}
