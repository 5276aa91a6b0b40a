import { type Component, createStored, type Settings } from "../../../../ui/Component";
import { TableColumn } from "./TableColumn";

/** The columns that a template describes. Those of an unknown kind aren't shown; their data stays. */
export function makeColumns(described: readonly Settings[], owner: Component): TableColumn[] {
  return described
    .map(({ xtype = "gridcolumn", ...settings }) => createStored(String(xtype), settings, owner))
    .filter((column) => column instanceof TableColumn);
}
