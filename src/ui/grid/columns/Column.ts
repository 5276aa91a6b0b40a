import { action, observable, observableRef } from "mobx";
import type { ReactNode } from "react";
import type { Entity } from "../../../base/records/Entity";
import type { Cell, ColumnSettings } from "./ColumnSettings";

const usualWidth = 100;

/** A column of a grid, or a header over several. What the user can change of it is observable. */
export class Column<R extends Entity = Entity> {
  readonly id: string;
  readonly columns: readonly Column<R>[] | undefined;
  @observableRef accessor settings: ColumnSettings<R>;
  @observable accessor width: number;
  @observable accessor flex: number;
  @observable accessor hidden: boolean;
  @observable accessor locked: boolean | "right";

  constructor(settings: ColumnSettings<R>, place = "0") {
    this.id = settings.id ?? settings.dataIndex ?? `column-${place}`;
    this.settings = settings;
    this.width = settings.width ?? Math.max(settings.minWidth ?? 0, usualWidth);
    this.flex = settings.flex ?? 0;
    this.hidden = settings.hidden ?? false;
    this.locked = settings.locked ?? false;
    this.columns = settings.columns?.map((column, index) => new Column(column, `${place}-${index}`));
  }

  /** The columns that show something: itself, or those beneath it. */
  get leaves(): readonly Column<R>[] {
    return this.columns?.flatMap((column) => column.leaves) ?? [this];
  }

  get align() {
    return this.settings.align ?? (this.columns ? "center" : "left");
  }

  /** Its header as text, for menus and labels. */
  get label(): string {
    const { text, tooltip } = this.settings;
    return typeof text === "string" && text ? text : (tooltip ?? this.id);
  }

  /** Changes settings while the grid is shown. */
  @action
  change(settings: Partial<ColumnSettings<R>>): void {
    this.settings = { ...this.settings, ...settings };
    this.width = settings.width ?? this.width;
    this.flex = settings.flex ?? this.flex;
    this.hidden = settings.hidden ?? this.hidden;
    this.locked = settings.locked ?? this.locked;
  }

  /** The user's width: it takes no share of the free room any more. */
  @action
  resize(width: number): void {
    this.width = this.limit(width);
    this.flex = 0;
  }

  limit(width: number): number {
    const { minWidth = 32, maxWidth = Number.POSITIVE_INFINITY } = this.settings;
    return Math.round(Math.min(Math.max(width, minWidth), maxWidth));
  }

  value(record: R): unknown {
    const { value, dataIndex } = this.settings;
    if (value) return value(record);
    return dataIndex === undefined ? undefined : record.get(dataIndex);
  }

  sortValue(record: R): unknown {
    return this.settings.sortValue ? this.settings.sortValue(record) : this.value(record);
  }

  draw(value: unknown, cell: Cell<R>): ReactNode {
    const { render } = this.settings;
    return render ? render(value, cell.record, cell) : asText(value);
  }

  changes(value: unknown, record: R): Record<string, unknown> {
    const { changes, dataIndex } = this.settings;
    if (changes) return changes(value, record);
    return dataIndex === undefined ? {} : { [dataIndex]: value };
  }
}

function asText(value: unknown): string {
  return value === undefined || value === null ? "" : String(value);
}
