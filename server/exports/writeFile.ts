import { runApart } from "../apart/runApart.ts";
import type { PackedFile } from "./planFile.ts";

/** Writes a planned file to a path. A large one holds up nobody, and one that can't be written fails alone. */
export function writeFile({ content }: PackedFile, path: string): Promise<void> {
  return runApart(new URL("./writeContent.ts", import.meta.url), { content, path });
}
