import { removeKeyIndices, transferKey } from "../text/strings";
import type { PageComponent } from "./PageComponent";
import { type WalkOptions, walkPages } from "./walkPages";

/** What the components of a template were known by, and what they are known by now. */
export type MovedKeys = ReadonlyMap<string, string>;

/**
 * Compares the pages before and after a change; undefined when every component has kept its id. An old id that another
 * component has now, and a new one that another had before, leads nowhere: what names it means the other component.
 */
export function movedKeys(
  before: readonly PageComponent[],
  after: readonly PageComponent[],
  ids: WalkOptions["ids"] = "data",
): MovedKeys | undefined {
  const was = idsByItem(before, ids);
  const is = idsByItem(after, ids);
  const [hadOne, hasOne] = [new Set(was.values()), new Set(is.values())];
  const moved = new Map(Array.from(hasOne, (id) => [id, id]));
  let hasMoved = false;
  for (const [itemId, id] of was) {
    const next = is.get(itemId) ?? id;
    const hasLeft = next !== id && !hasOne.has(id) && !hadOne.has(next);
    hasMoved ||= hasLeft;
    moved.set(id, hasLeft ? next : id);
  }
  return hasMoved ? moved : undefined;
}

/** The key of a value as it is after the move, also of one that is stored beneath or beside a component's own. */
export function followKey(moved: MovedKeys, key: string): string {
  const bare = removeKeyIndices(key);
  for (let end = bare.length; end > 0; end = lastMark(bare, end)) {
    const start = bare.slice(0, end);
    const next = moved.get(start) ?? followSummary(moved, start);
    if (next === undefined) continue;
    const whole = next + bare.slice(end);
    if (key === bare) return whole;
    return depth(whole) === depth(bare) ? transferKey(key, whole) : key;
  }
  return key;
}

/** The total of a table's column c is stored beside the table t: "t-c-sum" belongs to "t.c". */
function followSummary(moved: MovedKeys, start: string): string | undefined {
  const at = start.lastIndexOf("-");
  const next = moved.get(`${start.slice(0, at)}.${start.slice(at + 1)}`);
  return next?.replace(/\.(?=[^.]*$)/, "-");
}

function idsByItem(pages: readonly PageComponent[], ids: WalkOptions["ids"]): Map<string, string> {
  const pairs = walkPages(
    pages,
    ({ itemId }, _keys, _names, id) => (itemId && id ? ([itemId, id] as const) : undefined),
    { ids },
  );
  return new Map(pairs);
}

function lastMark(text: string, before: number): number {
  return Math.max(text.lastIndexOf(".", before - 1), text.lastIndexOf("-", before - 1));
}

function depth(key: string): number {
  return key.split(".").length;
}
