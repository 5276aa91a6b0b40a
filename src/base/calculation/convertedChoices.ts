import type { DataEntry } from "../entries/DataEntry";
import { firstByKey } from "../entries/firstContents";
import { customRowsAt } from "../templates/fieldValues";
import type { KeyMapRow } from "../templates/KeyMapRow";
import { removeKeyIndices } from "../text/strings";
import { groupBy } from "../values/groupBy";
import { isBlank } from "../values/isEmpty";
import { valueOfType } from "../values/valueOfType";

const CHOICE = /\.\d+\._$/;

/** What a template's schema makes of a document's values. */
type Convert = (data: readonly DataEntry[]) => DataEntry[];

/**
 * Tells what the lists of a document hold by now, and null where they have held it. A field of several choices has a row for
 * each, and its designer may have made it of one that had a single value, or the other way round. Several choices are too
 * many for a single value: they stay where they are.
 */
export function convertedChoices(keyMap: readonly KeyMapRow[]): Convert {
  const keys = new Set(keyMap.map(({ key }) => key));
  /** What is stored beside a value, by the key that the value had in a field of the other kind. */
  const details = new Map<string, string[]>();
  keyMap.forEach(({ key }, place) => {
    if (!keys.has(`${key}-display`)) return;
    const custom = customRowsAt(keyMap, place).map((row) => row.key.slice(key.length));
    const former = key.endsWith("._") ? key.slice(0, -2) : `${key}._`;
    details.set(former, ["-display", "-filter", ...custom]);
  });
  return (data) => {
    const found = data.filter(({ k, v }) => !isBlank(v) && details.has(removeKeyIndices(k)));
    if (!found.length) return [];
    const stored = firstByKey(data);
    return [...groupBy(found, ({ k }) => k.replace(CHOICE, ""))].flatMap(([field, [{ k, v }, ...others]]) => {
      const isSingle = k === field;
      if (others.length || (!isSingle && !isBlank(stored.get(field)))) return [];
      const to = isSingle ? placeAmongChoices(stored, field, v) : field;
      const ends = ["", ...(details.get(removeKeyIndices(k)) ?? [])];
      return ends.flatMap((end) => {
        const value = stored.get(k + end);
        if (isBlank(value)) return [];
        const moved = isBlank(stored.get(to + end)) ? [{ k: to + end, v: value }] : [];
        return [{ k: k + end, v: null }, ...moved];
      });
    });
  };
}

/** Returns the values where the template's fields look for them now. */
export function withConvertedChoices(keyMap: readonly KeyMapRow[]): Convert {
  const convert = convertedChoices(keyMap);
  return (data) => {
    const converted = convert(data);
    if (!converted.length) return [...data];
    const changed = new Set(converted.map(({ k }) => k));
    return [...data.filter(({ k }) => !changed.has(k)), ...converted.filter(({ v }) => v !== null)];
  };
}

/** Returns the values as the template's fields show them now: also what one of another type has left. */
export function presentValues(keyMap: readonly KeyMapRow[]): Convert {
  const convert = withConvertedChoices(keyMap);
  const types = new Map(keyMap.map(({ key, type }) => [key, type]));
  return (data) =>
    convert(data).flatMap((entry) => {
      const v = isBlank(entry.v) ? entry.v : valueOfType(entry.v, types.get(removeKeyIndices(entry.k)));
      if (v === entry.v) return entry;
      return v === null ? [] : { ...entry, v };
    });
}

/** Where the value is chosen already, or else behind the others. */
function placeAmongChoices(stored: ReadonlyMap<string, unknown>, field: string, value: unknown): string {
  for (let row = 0; ; row += 1) {
    const key = `${field}.${row}._`;
    const present = stored.get(key);
    if (isBlank(present) || present === value) return key;
  }
}
