import { createWriteStream } from "node:fs";
import { pipeline } from "node:stream/promises";
import { deserialize } from "node:v8";
import type { PlannedFile } from "./Export.ts";
import { readArchive } from "./photoArchive.ts";
import type { PackedFile } from "./planFile.ts";
import { drawPrint } from "./printForm.ts";
import { buildWorkbook } from "./workbook.ts";

/** Runs in a process of its own. */
export async function run({ content, path }: Pick<PackedFile, "content"> & { path: string }): Promise<void> {
  await pipeline(await bytesOf(deserialize(content)), createWriteStream(path));
}

function bytesOf(content: PlannedFile["content"]) {
  if ("blocks" in content) return drawPrint(content);
  return "entries" in content ? readArchive(content) : buildWorkbook(content);
}
