import { type Owner, runApart } from "../apart/runApart.ts";
import { ARCHIVE_TYPE } from "./photoArchive.ts";
import type { PackedFile } from "./planFile.ts";

/** Milliseconds for an archive: to copy gigabytes takes long, but never endlessly. */
const ARCHIVE_TIME = 30 * 60_000;

/** Writes a planned file to a path. A large one holds up nobody, and one that can't be written fails alone. */
export function writeFile({ type, content }: PackedFile, path: string, owner: Owner): Promise<void> {
  const mostTime = type === ARCHIVE_TYPE ? ARCHIVE_TIME : undefined;
  return runApart({
    module: new URL("./writeContent.ts", import.meta.url),
    input: { content, path },
    owner,
    mostTime,
  });
}
