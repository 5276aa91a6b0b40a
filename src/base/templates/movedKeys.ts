import { removeKeyIndices, transferKey } from "../text/strings";
import { addToGroup } from "../values/groupBy";
import { isObject } from "../values/isObject";
import type { PageComponent } from "./PageComponent";
import { type WalkOptions, walkPages } from "./walkPages";

/** What the components of a template were known by, and what they are known by now. */
export type MovedKeys = ReadonlyMap<string, string>;

/** A component that was known by one id, and is known by another. */
export interface Move {
  itemId: string;
  from: string;
  to: string;
}

/** A component with the id that it is known by. */
export interface KnownId {
  itemId: string;
  id: string;
}

/** What the components of some pages are known by. Several share an item id after a copy "with identical key". */
export function idsIn(pages: readonly PageComponent[] = [], ids: WalkOptions["ids"] = "data"): KnownId[] {
  return walkPages(pages, ({ itemId }, _keys, _names, id) => (itemId && id ? { itemId, id } : undefined), {
    ids,
  });
}

/**
 * The ids that components had before a change of the pages, each with those that they have now. Components keep their item
 * ids: that is how one is found that was copied to another page and deleted where it was.
 */
export function movesBetween(before: readonly KnownId[], after: readonly KnownId[]): Move[] {
  const is = groupIds(after, "itemId", "id");
  return Array.from(groupIds(before, "itemId", "id")).flatMap(([itemId, had]) => {
    const has = is.get(itemId) ?? [];
    const isMove = (from: string, to: string) => from !== to && !(has.includes(from) && had.includes(to));
    return had.flatMap((from) =>
      has.filter((to) => isMove(from, to)).map((to): Move => ({ itemId, from, to })),
    );
  });
}

/**
 * Where to look for what the components had before a change; undefined when every one has kept its id. Components can
 * change places. But an old id that a new component has now, or one that has stayed, leads nowhere, and neither does a new
 * id that such a one had before: what names it means the other component.
 */
export function movedKeys(before: readonly KnownId[], after: readonly KnownId[]): MovedKeys | undefined {
  const known = [withoutReplaced(before, after), after];
  const [had, has] = known.map((ids) => groupIds(ids, "id", "itemId"));
  const moves = clearMoves(movesBetween(before, after), had, has);
  if (!moves.length) return undefined;
  const moved = new Map([...had.keys(), ...has.keys()].map((id) => [id, id]));
  for (const { from, to } of moves) moved.set(from, to);
  return moved;
}

/** Without the components that are gone, and whose id another one has now: what names it means that one. */
export function withoutReplaced(before: readonly KnownId[], after: readonly KnownId[]): KnownId[] {
  const [present, taken] = [new Set(after.map(({ itemId }) => itemId)), new Set(after.map(({ id }) => id))];
  return before.filter(({ itemId, id }) => present.has(itemId) || !taken.has(id));
}

/** Without the moves whose ids mean another component, too. One that is left out can take others with it. */
function clearMoves(moves: Move[], had: Grouped, has: Grouped): Move[] {
  const arrived = new Set(moves.map(({ itemId, to }) => `${itemId} ${to}`));
  const left = new Set(moves.map(({ itemId, from }) => `${itemId} ${from}`));
  const clear = moves.filter(({ itemId, from, to }) => {
    const successors = has.get(from) ?? [];
    const predecessors = had.get(to) ?? [];
    return (
      successors.every((other) => other !== itemId && arrived.has(`${other} ${from}`)) &&
      predecessors.every((other) => other === itemId || left.has(`${other} ${to}`))
    );
  });
  return clear.length < moves.length ? clearMoves(clear, had, has) : moves;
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

type Members = Readonly<Record<string, unknown>>;

/**
 * The same data with other texts, at any depth. It is the very same object where none of them is another.
 * @param change gets each text, the name of the setting that it is in, such as "editor_regex", and the record in a list,
 * or else the whole data, that has this setting
 */
export function withOtherTexts<T>(
  data: T,
  change: (text: string, name: string, owner: Members) => string,
): T {
  const walk = (value: unknown, name: string, owner: Members): unknown => {
    if (typeof value === "string") return change(value, name, owner);
    if (Array.isArray(value)) {
      const list = value.map((each) => (isObject(each) ? walk(each, "", each) : walk(each, name, owner)));
      return list.some((each, index) => each !== value[index]) ? list : value;
    }
    if (!isObject(value)) return value;
    const entries = Object.entries(value);
    const changed = entries.map(
      ([member, each]) => [member, walk(each, name ? `${name}_${member}` : member, owner)] as const,
    );
    return changed.some(([, each], index) => each !== entries[index][1])
      ? Object.fromEntries(changed)
      : value;
  };
  return walk(data, "", isObject(data) ? data : {}) as T;
}

/** The total of a table's column c is stored beside the table t: "t-c-sum" belongs to "t.c". */
function followSummary(moved: MovedKeys, start: string): string | undefined {
  const at = start.lastIndexOf("-");
  const next = moved.get(`${start.slice(0, at)}.${start.slice(at + 1)}`);
  return next?.replace(/\.(?=[^.]*$)/, "-");
}

type Grouped = ReadonlyMap<string, readonly string[]>;

/** The ids by their components, or the components by their ids. */
export function groupIds(known: readonly KnownId[], by: keyof KnownId, of: keyof KnownId): Grouped {
  const found = new Map<string, string[]>();
  for (const each of known) addToGroup(found, each[by], each[of]);
  return found;
}

function lastMark(text: string, before: number): number {
  return Math.max(text.lastIndexOf(".", before - 1), text.lastIndexOf("-", before - 1));
}

function depth(key: string): number {
  return key.split(".").length;
}
