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
    const values = document
      .getRecords(field)
      .filter(({ k }) => [field, `${field}._`].includes(removeKeyIndices(k)));
    const fields = groupBy(values, ({ k }) => k.replace(CHOICE, ""));
    return [...fields].flatMap(([owner, entries]) => {
      const single = entries.filter(({ k }) => k === owner);
      const choices = entries.filter(({ k }) => k !== owner);
      if (key === field) return !single.length && choices.length === 1 ? move(choices[0].k, owner) : [];
      if (single.length !== 1) return [];
      const isChosen = choices.some(({ v }) => v === single[0].v);
      return move(owner, isChosen ? undefined : `${owner}.${document.countData(owner)}._`);
    });
  });
}
