import type { FileRef } from "./FileRef";

type Release = (files: readonly FileRef[]) => void;

let release: Release = () => {};

/** Reports that these references are dropped. Stored files that no other reference names are deleted. */
export function releaseFiles(files: readonly FileRef[]): void {
  if (files.length) release(files);
}

/** The file store, which knows all references, puts itself in place. */
export function releaseFilesWith(next: Release): void {
  release = next;
}
