import { findPageComponents, firstOf } from "./findPageComponents";
import type { PageComponent } from "./PageComponent";

/** Those of some keys of a template whose data are cleared when their field, or a part that it lies in, is hidden. */
export function clearedWhenHidden(
  pages: readonly PageComponent[],
  keys: readonly string[],
): ReadonlySet<string> {
  const found = findPageComponents(pages, [...new Set(keys.flatMap(pathsTo))]);
  const isCleared = (path: string) => Boolean(firstOf(found.get(path))?.clearHiddenData);
  return new Set(keys.filter((key) => pathsTo(key).some(isCleared)));
}

/** A key with those of the parts that it lies in: "rooms", "rooms.walls" and "rooms.walls.colour". */
export function pathsTo(key: string): string[] {
  const parts = key.split(".");
  return parts.map((_, at) => parts.slice(0, at + 1).join("."));
}
