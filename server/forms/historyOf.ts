import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import type { FormVersion } from "../records/Form.ts";
import type { FileRef, FormContent } from "../records/FormContent.ts";
import type { Item } from "../records/Item.ts";

/** A version as its reader sees it. */
interface ShownVersion {
  tags: string[];
  /** By data key. */
  values: ReadonlyMap<string, unknown>;
  files: FileRef[];
  /** A data key with the names of its rows, which stay wherever these go. */
  lastingKey(key: string): string;
}

/** In a row that has a name, what the place is called in all versions. */
interface Lasting {
  lasting?: string;
}

/** A change as devices read it: what was there before it. What came after they find in the changes that follow. */
interface Change extends Item {
  timestamp: string;
  /** By name: true for a tag that went, false for one that came. */
  tags: Record<string, boolean>;
  data: (DataEntry & Lasting)[];
  files: (FileRef & Lasting)[];
}

/**
 * The changes of a document, oldest first, and last of all its present state. A version is read when its turn comes:
 * there can be hundreds, each with thousands of values.
 */
export function* historyOf(
  versions: Iterable<FormVersion>,
  shown: (content: FormContent) => ShownVersion,
  nameOfUser: (userId: string) => string,
  nameOfTag: (tagId: string) => string,
): Generator<Change> {
  let before: ShownVersion | undefined;
  let last: Pick<FormContent, "tags" | "lastChange"> | undefined;
  let head = { user: "", timestamp: "" };
  for (const { userId, timestamp, content } of versions) {
    const present = shown(content);
    const change = changedSince(before, present, nameOfTag);
    // A partner's own tag, or other names for rows that came from an origin.
    const isUnseen = content.lastChange === last?.lastChange || !isSameData(content.tags, last?.tags);
    last = content;
    if (before && isEmpty(change) && isUnseen) continue;
    head = { user: nameOfUser(userId), timestamp };
    yield { ...head, latest: false, ...change };
    before = present;
  }
  if (!before) return;
  const { lastingKey } = before;
  const data = Array.from(before.values, ([k, v]) => ({ k, v, ...placeOf(k, lastingKey(k)) }));
  const files = before.files.map((file) => ({ ...file, ...placeOf(file.key, lastingKey(file.key)) }));
  yield { ...head, latest: true, tags: {}, data, files };
}

function changedSince(
  before: ShownVersion | undefined,
  present: ShownVersion,
  nameOfTag: (tagId: string) => string,
): Pick<Change, "tags" | "data" | "files"> {
  if (!before) return { tags: {}, data: [], files: [] };
  return {
    tags: Object.fromEntries([
      ...missingFrom(present.tags, before.tags).map((tagId) => [nameOfTag(tagId), true]),
      ...missingFrom(before.tags, present.tags).map((tagId) => [nameOfTag(tagId), false]),
    ]),
    data: changedEntries(before, present),
    files: changedFiles(before, present),
  };
}

function isEmpty({ tags, data, files }: Pick<Change, "tags" | "data" | "files">): boolean {
  return !data.length && !files.length && !Object.keys(tags).length;
}

function missingFrom(present: string[], wanted: string[]): string[] {
  return wanted.filter((tagId) => !present.includes(tagId));
}

function changedEntries(before: ShownVersion, after: ShownVersion): Change["data"] {
  const [old, now] = [before, after].map(({ values, lastingKey }) => {
    return new Map(Array.from(values, ([k, v]) => [lastingKey(k), { k, v }]));
  });
  const changed = [...new Map([...now, ...old])]
    .filter(([lasting]) => !isSameData(old.get(lasting)?.v, now.get(lasting)?.v))
    .map(([lasting, { k }]) => ({ k, v: old.get(lasting)?.v ?? null, ...placeOf(k, lasting) }));
  // A row that was entered again alike looks as before.
  const looksAlike =
    old.size === now.size && changed.every(({ k }) => isSameData(before.values.get(k), after.values.get(k)));
  return looksAlike ? [] : changed;
}

function changedFiles(before: ShownVersion, after: ShownVersion): Change["files"] {
  const [old, now] = [before, after].map(({ files, lastingKey }) => {
    return new Map(files.map((file) => [`${file.property ?? "src"} ${lastingKey(file.key)}`, file]));
  });
  return [...new Map([...now, ...old])]
    .filter(([place]) => old.get(place)?.fileId !== now.get(place)?.fileId)
    .map(([place, { key, property }]) => ({
      ...{ key, property, fileId: old.get(place)?.fileId ?? "" },
      ...placeOf(key, place.slice(place.indexOf(" ") + 1)),
    }));
}

function placeOf(key: string, lastingKey: string): Lasting {
  const lasting = lastingKey.replace(/\.#(?=\d+\.)/g, "."); // a row that is called after its place
  return lasting === key ? {} : { lasting };
}
