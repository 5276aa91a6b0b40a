/*
 * Turns the column descriptions of a template into column components, and registers "gridcolumn",
 * the header that groups others. A header calls makeColumns for its own descriptions with itself
 * as the owner, so headers can nest. The imports without names are there for the column types they
 * register.
 */
import {
  type Component,
  createStored,
  registerType,
  type Settings,
  settings,
} from "../../../../ui/Component";
import type { ColumnSettings } from "../../../../ui/grid/columns/ColumnSettings";
import type { TableRow } from "../TableRow";
import { TableColumn } from "./TableColumn";
import "./buttonColumns";
import "./CounterColumn";
import "./ListColumn";
import "./NumberColumn";
import "./plainColumns";

/** The columns that a template describes. Those of an unknown kind aren't shown; their data stays. */
export function makeColumns(described: readonly Settings[], owner: Component): TableColumn[] {
  // A description without an xtype becomes a header, and whatever isn't a TableColumn is left out.
  return described
    .map(({ xtype = "gridcolumn", ...settings }) => createStored(String(xtype), settings, owner))
    .filter((column) => column instanceof TableColumn);
}

/** A header over several columns. */
class ColumnGroup extends settings({ columns: [] as readonly Settings[] }, TableColumn) {
  #below: readonly TableColumn[] = [];

  override init(): void {
    super.init();
    this.#below = makeColumns(this.columns, this);
  }

  override get leaves(): readonly TableColumn[] {
    // Nested headers are resolved down to the columns with cells; an empty header yields none.
    return this.#below.flatMap((column) => column.leaves);
  }

  override get gridColumn(): ColumnSettings<TableRow> {
    const { text, tooltip, align, locked, hidden } = this;
    return {
      id: this.dataIndex,
      text,
      tooltip,
      align,
      locked,
      hidden,
      columns: this.#below.map((column) => column.gridColumn),
    };
  }

  override destroy(): void {
    // The columns beneath go first, with the fields and buttons they hold.
    for (const column of this.#below) column.destroy();
    super.destroy();
  }
}

registerType("gridcolumn", ColumnGroup);
