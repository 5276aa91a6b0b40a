/*
 * Builds the list column for one right, shared by the grids of roles and users.
 */
import { type Entity, undeclaredField } from "../../base/records/Entity";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { listColumn } from "../../ui/grid/columns/kinds/listColumn";
import { labelOf, type Right, rightDetails } from "./rights";

/** The level of one right of a role or a user. */
export function levelColumn<R extends Entity>(
  right: Right,
  settings: ColumnSettings<R> = {},
): ColumnSettings<R> {
  const { text, help, levels } = rightDetails[right];
  const column = listColumn<R>({
    dataIndex: undeclaredField<R>(right),
    text,
    help,
    width: 100,
    items: levels,
    valueField: "v",
    toText: labelOf,
    // No value counts as the empty level, which is in every list. "Own" passes for view but not
    // for create, which knows only the empty level and "All".
    validate: (level) => (levels.some(({ v }) => v === (level ?? "")) ? undefined : "Not in the list"),
    // A cleared cell is stored as an empty string, not as null.
    changes: (level) => ({ [right]: level ?? "" }),
    editor: { editable: false, matchFieldWidth: false },
  });
  // The caller's settings come last and win, as with the users' own widths and drawing.
  return { ...column, ...settings };
}
