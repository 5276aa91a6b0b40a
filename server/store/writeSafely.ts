import { type FileHandle, open, rename, rm, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import { Turns } from "../../src/base/transfer/Turns.ts";

/** In bytes. */
const MOST_UNSYNCED = 4 * 2 ** 20;
/** Each keeps one of the few threads that read files and compress answers, too. */
const syncs = new Turns(1);

/** What a file shall hold, or what writes that to a path. */
export type Content = string | Uint8Array | AsyncIterable<Uint8Array> | ((path: string) => Promise<void>);

/** Replaces a file as a whole: after a crash it holds either all of the old content or all of the new. */
export async function writeSafely(path: string, content: Content): Promise<void> {
  const temporary = `${path}.new`;
  const file = await open(temporary, "w", 0o600);
  try {
    if (content instanceof Function) await content(temporary);
    else if (typeof content === "string") await writeFile(file, content);
    else await writeSteadily(file, content instanceof Uint8Array ? [content] : content);
    await file.sync();
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  } finally {
    await file.close();
  }
  await rename(temporary, path);
  await syncFolder(dirname(path));
}

/**
 * Writes a large file to the disk bit by bit. Who stores a document meanwhile waits until the disk has taken all that was
 * written before, so there must never be much of it.
 */
export async function writeSteadily(
  file: FileHandle,
  content: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
): Promise<void> {
  let unsynced = 0;
  for await (const bytes of content) {
    await writeFile(file, bytes);
    unsynced += bytes.length;
    if (unsynced < MOST_UNSYNCED) continue;
    await syncs.take(() => file.datasync());
    unsynced = 0;
  }
}

/** Without this the file's new name could be lost with the power. */
async function syncFolder(path: string): Promise<void> {
  const folder = await open(path, "r");
  try {
    await folder.sync();
  } finally {
    await folder.close();
  }
}
