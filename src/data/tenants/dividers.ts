/*
 * Builds a grid column for dividers, together with the names it shows. The names come from the
 * signed-in user's dividers, flattened from their categories into one list.
 */
import type { Entity } from "../../base/records/Entity";
import { Account } from "../../core/session/Account";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { type IdsColumnSettings, idsColumn } from "../../ui/grid/columns/kinds/idsColumn";
import { Names } from "../../ui/grid/columns/Names";

/** The company's dividers, of all categories. */
export const dividerNames = new Names(() => {
  const dividers = Object.values(Account.getUser()?.dividers ?? {}).flat();
  // Made strings before duplicates go, so that 7 and "7" give one entry.
  return [...new Set(dividers.map(String))].map((divider) => ({ value: divider, name: divider }));
});

/** Hidden at first for a company that has no dividers. */
export function dividersColumn<R extends Entity>(settings: Partial<IdsColumnSettings<R>>): ColumnSettings<R> {
  // The caller's settings come last and so replace any of these defaults, hidden included.
  return idsColumn({
    text: "Dividers",
    names: dividerNames,
    separator: ", ",
    emptyCellText: "Global",
    hidden: !dividerNames.records.length,
    width: 130,
    editor: {},
    ...settings,
  });
}
