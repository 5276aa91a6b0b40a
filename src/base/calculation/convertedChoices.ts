import type { DataEntry } from "../entries/DataEntry";
import { firstByKey } from "../entries/firstContents";
import { customRowsAt } from "../templates/fieldValues";
import type { KeyMapRow } from "../templates/KeyMapRow";
import { removeKeyIndices } from "../text/strings";
import { groupBy } from "../values/groupBy";
import { isBlank } from "../values/isEmpty";
import { onceFor } from "../values/onceFor";
import { valueOfType } from "../values/valueOfType";

const CHOICE = /\.\d+\._$/;

/** What a template's schema makes of a document's values. */
type Convert = (data: DataEntry[]) => DataEntry[];

/**
 * Returns the values where the template's fields look for them now. A field of several choices has a row for each, and its
 * designer may have made it of one that had a single value, or the other way round. Several choices are too many for a single
 * value: they stay where they are. It is the very same list where nothing has another place.
 */
export const withConvertedChoices = onceFor((keyMap: readonly KeyMapRow[]): Convert => {
  const findMoves = movesOfChoices(keyMap);
  return (data) => {
    const moves = findMoves(data);
    if (!moves.size) return data;
    const taken = new Set(moves.values());
    return data.flatMap((entry) => {
      if (!moves.has(entry.k)) return taken.has(entry.k) ? [] : entry;
      const k = moves.get(entry.k);
      return k === undefined ? [] : { ...entry, k };
    });
  };
});

/** Tells the keys of a document that are others by now, with those; nothing for one whose value is there already. */
function movesOfChoices(keyMap: readonly KeyMapRow[]) {
  const keys = new Set(keyMap.map(({ key }) => key));
  /** What is stored beside a value, by the key that the value had in a field of the other kind. */
  const details = new Map<string, string[]>();
  keyMap.forEach(({ key }, place) => {
    if (!keys.has(`${key}-display`)) return;
    const custom = customRowsAt(keyMap, place).map((row) => row.key.slice(key.length));
    const former = key.endsWith("._") ? key.slice(0, -2) : `${key}._`;
    details.set(former, ["-display", "-filter", ...custom]);
  });
  return (data: readonly DataEntry[]): ReadonlyMap<string, string | undefined> => {
    const moves = new Map<string, string | undefined>();
    const found = data.filter(({ k, v }) => !isBlank(v) && details.has(removeKeyIndices(k)));
    if (!found.length) return moves;
    const stored = firstByKey(data);
    for (const [field, values] of groupBy(found, ({ k }) => k.replace(CHOICE, ""))) {
      const [{ k, v }] = values;
      const isSingle = k === field;
      const hasSeveral = values.some((other) => other.k !== k);
      if (hasSeveral || (!isSingle && !isBlank(stored.get(field)))) continue;
      // Values that somebody has still to choose between need a place where none is.
      const to = isSingle ? placeAmongChoices(stored, field, values.length > 1 ? undefined : v) : field;
      for (const end of ["", ...(details.get(removeKeyIndices(k)) ?? [])])
        if (stored.has(k + end)) moves.set(k + end, isBlank(stored.get(to + end)) ? to + end : undefined);
    }
    return moves;
  };
}

/** Returns the values as the template's fields show them now: also what one of another type has left. */
export const presentValues = onceFor((keyMap: readonly KeyMapRow[]): Convert => {
  const convert = withConvertedChoices(keyMap);
  const fields = new Map(keyMap.map((row) => [row.key, row]));
  return (data) =>
    convert(data).flatMap((entry) => {
      const field = fields.get(removeKeyIndices(entry.k));
      const v = isBlank(entry.v) ? entry.v : valueOfType(entry.v, field?.type, field);
      if (v === entry.v) return entry;
      return v === null ? [] : { ...entry, v };
    });
});

/** Where the value is chosen already, or else behind the others. */
function placeAmongChoices(stored: ReadonlyMap<string, unknown>, field: string, value: unknown): string {
  for (let row = 0; ; row += 1) {
    const key = `${field}.${row}._`;
    const present = stored.get(key);
    if (isBlank(present) || present === value) return key;
  }
}
