/*
 * Keeps uploaded bytes in a folder and their records in the store, in step with each other. Bytes
 * are written before their record and erased after it, so a failure between the two can leave a
 * file without a record, but no record without its file.
 */
import { mkdirSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { Caller } from "../session/Caller.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { type Content, writeSafely } from "../store/writeSafely.ts";

/**
 * Types whose ending can't be taken from the part after the slash.
 */
const extensions: Record<string, string> = {
  "image/jpeg": "jpg",
  "image/svg+xml": "svg",
  "text/plain": "txt",
  "video/quicktime": "mov",
};

export type FileStore = ReturnType<typeof openFileStore>;

/** Keeps the bytes of uploaded files, which are never changed. */
export function openFileStore(folder: string, store: Store) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  // What a crash has left half written.
  for (const name of readdirSync(folder)) if (name.endsWith(".new")) rmSync(join(folder, name));
  const erase = (fileId: string) => rmSync(join(folder, fileId), { force: true });
  return {
    folder,

    /** The bytes are on the disk before the database knows of them. */
    async add(
      content: Exclude<Content, string>,
      type: string,
      { userId, tenantId }: Pick<Caller, "userId" | "tenantId">,
      isLoose?: boolean,
    ) {
      const fileId = `${newId()}.${extensionOf(type)}`;
      await writeSafely(join(folder, fileId), content);
      return store.transaction(() => {
        // If the transaction fails, no record names these bytes, so they go as well.
        store.afterRollback(() => erase(fileId));
        return store.files.put({ fileId, type, userId, tenantId, isLoose });
      });
    },

    remove(fileId: string): void {
      if (!store.files.get(fileId)) return;
      store.files.remove(fileId);
      // Waits for the commit, as a rollback brings the record back, which then still needs its
      // bytes.
      store.afterCommit(() => erase(fileId));
    },
  };
}

function extensionOf(type: string): string {
  const [mime] = type.split(";");
  // "image/png" gives png and "text/plain; charset=utf-8" txt; "application/vnd.ms-excel" has a
  // dot after the slash, so it gives bin.
  return extensions[mime] ?? (/\/([a-z0-9]{1,8})$/i.exec(mime)?.[1].toLowerCase() || "bin");
}
