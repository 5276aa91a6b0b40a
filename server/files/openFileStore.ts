/*
 * Keeps uploaded bytes in a folder and their records in a collection, under one id that is also
 * the name on disk. Bytes are written before the record and deleted after it, so a failure in
 * between leaves a stray file, not a record without bytes.
 */
import { mkdirSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import type { Caller } from "../session/Caller.ts";
import type { Collection } from "../store/Collection.ts";
import { newId } from "../store/newId.ts";
import { writeSafely } from "../store/writeSafely.ts";
import type { StoredFile } from "./StoredFile.ts";

const extensions: Record<string, string> = {
  "image/jpeg": "jpg",
  "image/svg+xml": "svg",
  "text/plain": "txt",
  "video/quicktime": "mov",
};

export type FileStore = ReturnType<typeof openFileStore>;

/** Keeps the bytes of uploaded files, which are never changed. */
export function openFileStore(folder: string, files: Collection<StoredFile>) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  return {
    folder,

    async add(bytes: Uint8Array, type: string, { userId, tenantId }: Pick<Caller, "userId" | "tenantId">) {
      const fileId = `${newId()}.${extensionOf(type)}`;
      await writeSafely(join(folder, fileId), bytes);
      return files.put({ fileId, type, userId, tenantId });
    },

    async remove(fileId: string): Promise<void> {
      // Only an id with a record gets as far as a path to delete.
      if (!files.get(fileId)) return;
      files.remove(fileId);
      await rm(join(folder, fileId), { force: true });
    },
  };
}

function extensionOf(type: string): string {
  const [mime] = type.split(";");
  // "text/plain; charset=utf-8" gives "txt" and "image/png" gives "png", but
  // "application/vnd.ms-excel" gives "bin", as its dot and hyphen don't match.
  return extensions[mime] ?? (/\/([a-z0-9]{1,8})$/i.exec(mime)?.[1].toLowerCase() || "bin");
}
