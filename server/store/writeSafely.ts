import { open, rename, rm, writeFile } from "node:fs/promises";
import { dirname } from "node:path";

/** What a file shall hold, or what writes that to a path. */
export type Content = string | Uint8Array | AsyncIterable<Uint8Array> | ((path: string) => Promise<void>);

/** Replaces a file as a whole: after a crash it holds either all of the old content or all of the new. */
export async function writeSafely(path: string, content: Content): Promise<void> {
  const temporary = `${path}.new`;
  const file = await open(temporary, "w", 0o600);
  try {
    if (content instanceof Function) await content(temporary);
    else await writeFile(file, content);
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

/** Without this the file's new name could be lost with the power. */
async function syncFolder(path: string): Promise<void> {
  const folder = await open(path, "r");
  try {
    await folder.sync();
  } finally {
    await folder.close();
  }
}
