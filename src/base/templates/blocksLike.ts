import type { DataEntry } from "../entries/DataEntry";
import type { KeyMapRow } from "./KeyMapRow";
import { blockNames } from "./nameEntries";

interface Place {
  /** The table's blocks: "tests.samples". */
  part: string;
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
  const parts = new Set(Array.from(blockNames(keyMap), (key) => key.slice(0, -".name".length)));
  if (!parts.size) return (key) => key;
  const [there, here] = [coming, present].map((data) => namesIn(data, parts));
  return (key) => {
    const found = placeOf(key, parts);
    const name = found && there.get(found.part)?.[found.place];
    if (!found || name === undefined) return key;
    const names = here.get(found.part) ?? [];
    here.set(found.part, names);
    const known = names.indexOf(name);
    const place = known < 0 ? names.push(name) - 1 : known;
    return `${found.before}${place}${found.rest}`;
  };
}

function namesIn(data: readonly DataEntry[], parts: ReadonlySet<string>): Map<string, string[]> {
  const names = new Map<string, string[]>();
  for (const { k, v } of data) {
    const found = k.endsWith(".name") ? placeOf(k, parts) : undefined;
    if (found?.rest !== ".name") continue;
    const list = names.get(found.part) ?? [];
    names.set(found.part, list);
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
      const end = step.index + text.length;
      return { part, before: key.slice(0, step.index), place: Number(text), rest: key.slice(end) };
    }
  }
  return undefined;
}
