import { open } from "node:fs/promises";
import { deserialize } from "node:v8";
import { writeSteadily } from "../store/writeSafely.ts";
import type { PlannedFile } from "./PlannedFile.ts";
import type { PackedFile } from "./planFile.ts";

/** Runs in another process. */
export async function run({ content, path }: Pick<PackedFile, "content"> & { path: string }): Promise<void> {
  const file = await open(path, "w");
  try {
    await writeSteadily(file, await bytesOf(deserialize(content)));
  } finally {
    await file.close();
  }
}

/** What draws and builds takes a second to load, and most of the processor: only what is needed. */
async function bytesOf(
  content: PlannedFile["content"],
): Promise<Iterable<Uint8Array> | AsyncIterable<Uint8Array>> {
  if ("entries" in content) return (await import("./readArchive.ts")).readArchive(content);
  if ("blocks" in content) return (await import("./drawPrint.ts")).drawPrint(content);
  return (await import("./buildWorkbook.ts")).buildWorkbook(content);
}
