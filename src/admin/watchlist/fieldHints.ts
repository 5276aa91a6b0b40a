import { fieldsIn } from "../../base/templates/fieldValues";
import type { KeyMapRow } from "../../base/templates/KeyMapRow";
import { Lists } from "../../data/lists/Lists";

/** The names that a filter's editor suggests. Where a list stores codes, people search for the shown text. */
export function fieldHints(keyMap: readonly KeyMapRow[]): { t: string }[] {
  const byKey = new Map(keyMap.map((row) => [row.key, row]));
  const displayOf = ({ key, listReference }: KeyMapRow) =>
    listReference && Lists.findBy("listId", listReference.listId)?.valueField
      ? byKey.get(`${key}-display`)
      : undefined;
  const plain = fieldsIn(keyMap).filter((row) => !displayOf(row) && row.indexed);
  return [...plain, ...keyMap.map(displayOf)].flatMap((row) => (row?.name ? { t: row.name } : []));
}
