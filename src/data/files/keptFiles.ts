import type { FileRef } from "./FileRef";

const kept = new Set<readonly FileRef[]>();

/**
 * While the work runs, the stored files of these references are not deleted, though no record on the device
 * names them: they are being fetched, or their record is being made.
 */
export async function keepFiles<T>(files: readonly FileRef[], work: () => Promise<T>): Promise<T> {
  const entry = [...files];
  kept.add(entry);
  try {
    return await work();
  } finally {
    kept.delete(entry);
  }
}

/** The names under which they are stored, or will be. */
export function keptFileNames(): string[] {
  const names = [...kept].flat().flatMap(({ storeId, fileId }) => [storeId, fileId]);
  return names.filter((name) => typeof name === "string");
}
