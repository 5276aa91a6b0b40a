import type { DataEntry } from "../entries/DataEntry";
import type { KeyMapRow } from "./KeyMapRow";
import { blockNames } from "./nameEntries";

interface Place {
  /** The blocks of one table, whatever its row: "rooms.2.tests.samples." */
  table: string;
  before: string;
  place: number;
  rest: string;
}

/**
 * Gives the samples, sizes and items that come into a document the places that it has for those of the same names, or new ones.
 * @param coming the values with the keys of the document that they come into
 */
export function blocksLike(
  present: readonly DataEntry[],
  coming: readonly DataEntry[],
  keyMap: readonly KeyMapRow[],
): (key: string) => string {
  const parts = blocksIn(keyMap);
  if (!parts.size) return (key) => key;
  const [there, here] = [coming, present].map((data) => namesIn(data, parts));
  return (key) => {
    const found = placeOf(key, parts);
    const name = found && there.get(found.table)?.[found.place];
    if (!found || name === undefined) return key;
    const names = here.get(found.table) ?? [];
    here.set(found.table, names);
    const known = names.indexOf(name);
    const place = known < 0 ? names.push(name) - 1 : known;
    return `${found.before}${place}${found.rest}`;
  };
}

/**
 * Gives the samples, sizes and items of a document's versions, which are read in turn, places that last: others move up when
 * one goes. A new name in the place of one that is gone is the same one, called otherwise.
 */
export function lastingBlocks(keyMap: readonly KeyMapRow[]) {
  const parts = blocksIn(keyMap);
  let version = 0;
  let namesBefore = new Map<string, string[]>();
  let placesBefore = new Map<string, string>();

  return (data: readonly DataEntry[]): ((key: string) => string) => {
    const names = namesIn(data, parts);
    const places = new Map<string, string>();
    for (const [table, list] of names) {
      const present = new Set(Object.values(list));
      for (const [place, name] of Object.entries(list)) {
        const there = namesBefore.get(table)?.[Number(place)] ?? name;
        const former = placesBefore.has(table + name) || present.has(there) ? name : there;
        const ownPlace = version ? `${place}+${version}` : place;
        places.set(table + name, placesBefore.get(table + former) ?? ownPlace);
      }
    }
    [namesBefore, placesBefore, version] = [names, places, version + 1];
    if (!places.size) return (key) => key;
    return (key) => {
      const found = placeOf(key, parts);
      const name = found && names.get(found.table)?.[found.place];
      if (!found || name === undefined) return key;
      return `${found.before}${places.get(found.table + name)}${found.rest}`;
    };
  };
}

/** Where a template has samples, sizes or items: "tests.samples". */
function blocksIn(keyMap: readonly KeyMapRow[]): ReadonlySet<string> {
  return new Set(Array.from(blockNames(keyMap), (key) => key.slice(0, -".name".length)));
}

function namesIn(data: readonly DataEntry[], parts: ReadonlySet<string>): Map<string, string[]> {
  const names = new Map<string, string[]>();
  for (const { k, v } of data) {
    const found = k.endsWith(".name") ? placeOf(k, parts) : undefined;
    if (found?.rest !== ".name") continue;
    const list = names.get(found.table) ?? [];
    names.set(found.table, list);
    list[found.place] ??= String(v);
  }
  return names;
}

function placeOf(key: string, parts: ReadonlySet<string>): Place | undefined {
  let part = "";
  for (const step of key.matchAll(/[^.]+/g)) {
    const [text] = step;
    if (!/^\d+$/.test(text)) part = part ? `${part}.${text}` : text;
    else if (parts.has(part)) {
      const [before, rest] = [key.slice(0, step.index), key.slice(step.index + text.length)];
      return { table: before.replace(/\d+\.(?=[^.]+\.$)/, ""), before, place: Number(text), rest };
    }
  }
  return undefined;
}
