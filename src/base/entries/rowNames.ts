import type { Repeater } from "../templates/KeyMapRow";
import { shortId } from "../values/ids";
import type { RowMove } from "./DataIndex";

/**
 * What the rows of a document are called. Their keys say where they stand, which changes; their names stay, also in other
 * versions of the document and in those that are made from it.
 *
 * Names are listed in the order of the rows, by the path of their part: "items", or "rooms.k3f9a2x.walls" for the walls of
 * one room. Rows that aren't listed are called after their places: nobody has rearranged them.
 */
export type RowNames = Record<string, string[]>;

/** The same as it is stored and sent: of names that count up, such as "k3f9a2x#7", the first, and how many follow it. */
export type PackedRowNames = Record<string, (string | number)[]>;

const PLACE = /^\d+$/;
/** Stands in the name of a row that somebody has added: it is there, whatever it holds. */
const ADDED = "~";
/** In all parts together: whoever sends packed names could speak of any number of rows. */
const MOST_UNPACKED = 200_000;

/** Rows that come one after another have names that count up. */
let latest = `${shortId()}#0`;

/** What a row is called that isn't listed. */
export function nameOfPlace(place: number): string {
  return `#${place}`;
}

export function packRowNames(names: RowNames): PackedRowNames {
  return mapParts(names, (rows) => {
    const packed: PackedRowNames[string] = [];
    let next: string | undefined;
    for (const name of rows) {
      const last = packed.length - 1;
      if (name !== next) packed.push(name);
      else if (typeof packed[last] === "number") packed[last] += 1;
      else packed.push(1);
      next = nameAfter(name);
    }
    return packed;
  });
}

export function unpackRowNames(packed: PackedRowNames): RowNames {
  let left = MOST_UNPACKED;
  return mapParts(packed, (list) => {
    const rows: string[] = [];
    for (const each of list) {
      if (typeof each === "string") rows.push(each);
      else
        for (let count = each; count > 0 && left > 0; count -= 1, left -= 1)
          rows.push(nameAfter(rows.at(-1)));
    }
    return rows;
  });
}

/** The same with the names of rows that other tables show again: they are those of the part that the rows lie in. */
export function withShownAgain(names: RowNames = {}, repeaters: readonly Repeater[] = []): RowNames {
  const shown = repeaters.flatMap(({ from, to = [] }) =>
    names[from] ? to.map((table) => [table, names[from]]) : [],
  );
  return shown.length ? { ...Object.fromEntries(shown), ...names } : names;
}

/** The path of a row, such as "rooms.3.walls.0.", with names in the place of numbers. Names that it has already stay. */
export function namedPath(names: RowNames, path: string): string {
  let named = "";
  let part = "";
  for (const step of path.split(".").slice(0, -1)) {
    const row = PLACE.test(step) && part ? (names[part]?.[Number(step)] ?? nameOfPlace(Number(step))) : step;
    part = part ? `${part}.${row}` : row;
    named += `${row}.`;
  }
  return named;
}

/** Gives data keys the names of their rows in place of the numbers. */
export function lastingKeys(
  { rowNames }: { readonly rowNames?: RowNames },
  { repeaters }: { readonly repeaters?: readonly Repeater[] },
): (dataKey: string) => string {
  const names = withShownAgain(rowNames, repeaters);
  return (dataKey) => namedPath(names, dataKey) + dataKey.slice(dataKey.lastIndexOf(".") + 1);
}

/** Where a row with such a path stands now: "rooms.2.walls.0." Nothing when it is gone. */
export function placedPath(names: RowNames, path: string): string | undefined {
  let part = "";
  let placed = "";
  let isRow = false;
  for (const step of path.split(".").slice(0, -1)) {
    const rows = Object.hasOwn(names, part) ? names[part] : undefined;
    const place = rows ? rows.indexOf(step) : Number(/^#(\d+)$/.exec(step)?.[1] ?? -1);
    isRow = place >= 0;
    if (rows && !isRow) return undefined;
    placed += `${isRow ? place : step}.`;
    part = part ? `${part}.${step}` : step;
  }
  return isRow ? placed : undefined;
}

/** The data key of a part: "rooms.walls" for "rooms.k3f9a2x.walls". */
export function keyOfPart(names: RowNames, path: string): string {
  const keys: string[] = [];
  let part = "";
  for (const step of path.split(".")) {
    const isRow = Object.hasOwn(names, part) || /^#\d+$/.test(step);
    if (!isRow) keys.push(step);
    part = part ? `${part}.${step}` : step;
  }
  return keys.join(".");
}

/** How many rows of a part are there, whatever they hold: all up to the last one that somebody has added. */
export function countAdded(names: readonly string[]): number {
  return names.findLastIndex((name) => name.includes(ADDED)) + 1;
}

/** The paths of all such rows: "rooms.3.walls.0." */
export function addedRows(names: RowNames): string[] {
  return Object.entries(names).flatMap(([part, rows]) => {
    const count = countAdded(rows);
    const first = count ? placedPath(names, `${part}.${rows[0]}.`) : undefined;
    return first ? Array.from({ length: count }, (_, place) => first.replace(/0\.$/, `${place}.`)) : [];
  });
}

/**
 * Lets the names of a part's rows follow the rows. Places that none comes to get new names, also those behind the last row:
 * whoever fills one next has not entered the row that was there.
 * @param path that of the part: "rooms.3.walls."
 * @param counts how many rows it had before, and how many it has now
 */
export function moveRowNames(
  names: RowNames,
  path: string,
  move: RowMove,
  [before, now]: readonly [before: number, now: number],
): void {
  const part = namedPath(names, path).slice(0, -1);
  const rows: string[] = [];
  const known = names[part] ?? [];
  const count = Math.max(before, now, known.length);
  for (let place = 0; place < count; place += 1) {
    const name = known[place] ?? nameOfPlace(place);
    const next = move(place) ?? place;
    if (next === false) forgetWithin(names, `${part}.${name}.`);
    else rows[next] = name;
  }
  names[part] = Array.from({ length: count }, (_, place) => rows[place] ?? newName());
}

/**
 * Names a row that has come in.
 * @param before how many rows there were
 * @param isAdded whether somebody wants it; otherwise, it is there only once it holds something
 */
export function addRowName(
  names: RowNames,
  path: string,
  place: number,
  before: number,
  isAdded = false,
): void {
  const part = namedPath(names, path).slice(0, -1);
  names[part] ??= [];
  const rows = names[part];
  while (rows.length < before) rows.push(nameOfPlace(rows.length));
  rows.splice(place, 0, (isAdded ? ADDED : "") + newName());
}

/** The same rows with other names, also in the paths of what lies in them. @param nameOf by ids such as "rooms.k3f9a2x" */
export function renameRows(names: RowNames, nameOf: ReadonlyMap<string, string>): RowNames {
  const renamed = Object.entries(names).map(([part, rows]) => {
    return [renamedPath(part, nameOf), rows.map((name) => nameOf.get(`${part}.${name}`) ?? name)] as const;
  });
  return Object.fromEntries(renamed);
}

/** A path with names of rows in it, once these have other ones. */
export function renamedPath(path: string, nameOf: ReadonlyMap<string, string>): string {
  return path.replace(/[^.]+/g, (step, at: number) => nameOf.get(path.slice(0, at) + step) ?? step);
}

function forgetWithin(names: RowNames, row: string): void {
  for (const part of Object.keys(names)) if (part.startsWith(row)) delete names[part];
}

function newName(): string {
  latest = nameAfter(latest);
  return latest;
}

function nameAfter(name = ""): string {
  const end = name.lastIndexOf("#") + 1;
  return name.slice(0, end) + (Number(name.slice(end)) + 1);
}

function mapParts<Rows, Other>(
  parts: Record<string, Rows>,
  change: (rows: Rows) => Other,
): Record<string, Other> {
  return Object.fromEntries(Object.entries(parts).map(([part, rows]) => [part, change(rows)]));
}
