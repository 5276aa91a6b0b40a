import type { MultipartFile } from "@fastify/multipart";
import type { FastifyInstance, FastifyRequest } from "fastify";
import type { FileStore } from "../files/openFileStore.ts";
import { Refusal } from "./Refusal.ts";
import { mostFileBytes, refuseUnreadable } from "./readUploads.ts";

export interface StoredUpload {
  name: string;
  fileId: string;
}

/** For a route that stores what is uploaded. */
export const storesUploads = { slow: true, streamsFiles: true } as const;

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
      uploads.push({ name: part.filename, fileId });
    }
    return await store.transaction(() => work(uploads));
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
    refuseUnreadable(error);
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
