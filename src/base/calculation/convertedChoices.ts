import type { DataEntry } from "../entries/DataEntry";
import type { DocumentData } from "../entries/DocumentData";
import { customRowsAt } from "../templates/fieldValues";
import type { KeyMapRow } from "../templates/KeyMapRow";
import { removeKeyIndices } from "../text/strings";
import { groupBy } from "../values/groupBy";

type Values = Pick<DocumentData, "getRecords" | "getValue" | "countData">;

const CHOICE = /\.\d+\._$/;

/**
 * What the lists of a document hold by now. A field of several choices has a row for each, and its designer may have made it
 * of one that had a single value, or the other way round. Several choices are too many for a single value: they stay where
 * they are.
 */
export function convertedChoices(document: Values, keyMap: readonly KeyMapRow[]): DataEntry[] {
  const keys = new Set(keyMap.map(({ key }) => key));
  return keyMap.flatMap(({ key }, place) => {
    if (!keys.has(`${key}-display`)) return [];
    const custom = customRowsAt(keyMap, place).map((row) => row.key.slice(key.length));
    /** Takes a value along with all that is stored beside it. */
    const move = (from: string, to?: string) =>
      ["", "-display", "-filter", ...custom].flatMap((end) => {
        const v = document.getValue(from + end);
        if (v === null) return [];
        return [...(to ? [{ k: to + end, v }] : []), { k: from + end, v: null }];
      });

    const field = key.replace(/\._$/, "");
    const choices = groupBy(document.getRecords(`${field}._`), ({ k }) => k.replace(CHOICE, ""));
    if (key === field)
      return [...choices].flatMap(([owner, { 0: first, length }]) =>
        length === 1 && document.getValue(owner) === null ? move(first.k, owner) : [],
      );

    const values = document.getRecords(field).filter(({ k }) => removeKeyIndices(k) === field);
    return [...groupBy(values, ({ k }) => k)].flatMap(([owner, { 0: single, length }]) => {
      if (length > 1) return []; // somebody has still to choose between them
      const isChosen = choices.get(owner)?.some(({ v }) => v === single.v);
      return move(owner, isChosen ? undefined : `${owner}.${document.countData(owner)}._`);
    });
  });
}
