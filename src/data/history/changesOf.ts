import { isEmpty } from "../../base/values/isEmpty";
import type { FileRef } from "../files/FileRef";
import type { FormVersion } from "./FormVersion";

/** One changed value, ready to be shown. */
export interface Change {
  /** The data key, or "Tag". */
  key: string;
  /** The data key with the names of its rows, which stay wherever these go. */
  lasting?: string;
  before: unknown;
  after: unknown;
}

/** What changed with a version. `versions` are all of the document, the oldest first and the present state last. */
export function changesOf(version: FormVersion, versions: readonly FormVersion[]): Change[] {
  const later = versions.slice(versions.indexOf(version) + 1);
  const laterValues = firstOf(later.flatMap(({ data }) => data.map(({ k, v, lasting = k }) => [lasting, v])));
  const laterFiles = firstOf(
    later.flatMap(({ files }) => files.map((file) => [placeOf(file), labelOf(file)])),
  );
  const changes = [
    ...Object.entries(version.tags).map(([tag, wasSet]) => ({
      key: "Tag",
      before: wasSet ? tag : undefined,
      after: wasSet ? undefined : tag,
    })),
    ...version.data.map(({ k, v, lasting = k }) => {
      return { key: k, lasting, before: v, after: laterValues.get(lasting) };
    }),
    ...version.files.map((file) => ({
      key: file.key,
      before: labelOf(file),
      after: laterFiles.get(placeOf(file)),
    })),
  ];
  return changes.map((change) => ({ ...change, before: shown(change.before), after: shown(change.after) }));
}

/** Of several values for one key, the first counts. */
function firstOf(entries: readonly (readonly unknown[])[]): ReadonlyMap<unknown, unknown> {
  return new Map([...entries].reverse().map(([key, value]) => [key, value]));
}

function placeOf({ key, property, lasting = key }: FormVersion["files"][number]): string {
  return `${lasting} ${property ?? "src"}`;
}

/** "JPEG File" */
function labelOf({ fileId }: FileRef): string {
  return fileId ? `${fileId.slice(fileId.lastIndexOf(".") + 1).toUpperCase()} File` : "";
}

function shown(value: unknown): unknown {
  return isEmpty(value) ? "—" : value;
}
