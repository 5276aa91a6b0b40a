/*
 * Makes the settings of a column that keeps its text in the tip and shows only a sign.
 */
import type { Entity } from "../../../../base/records/Entity";
import { Sign } from "../../view/Sign";
import type { ColumnSettings } from "../ColumnSettings";

/** A question mark whose tip says what the cell holds. */
export function infoColumn<R extends Entity>(settings: ColumnSettings<R> = {}): ColumnSettings<R> {
  // Spread first, unlike in the other kinds: a caller can't replace what is set below, except
  // `align`.
  return {
    ...settings,
    align: settings.align ?? "center",
    filter: false,
    readOnly: true,
    render: (value) => (value ? <Sign code="circle-question" /> : ""),
    cellClass: (value) => (value ? "infocol" : undefined),
    cellTip: (value) => (value ? String(value) : undefined),
  };
}
