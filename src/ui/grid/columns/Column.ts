import { action, observable, observableRef } from "mobx";
import type { ReactNode } from "react";
import type { Entity } from "../../../base/records/Entity";
import type { Cell, ColumnSettings } from "./ColumnSettings";

const USUAL_WIDTH = 100;

/** A column of a grid, or a header over several. What the user can change of it is observable. */
export class Column<R extends Entity = Entity> {
  readonly id: string;
  readonly columns: readonly Column<R>[] | undefined;
  @observableRef accessor settings: ColumnSettings<R>;
  @observable accessor width: number;
  @observable accessor flex: number;
  @observable accessor hidden: boolean;
  @observable accessor locked: boolean | "right";
  /** What its longest number needs, where `fitsContent` says that none may be cut. */
  @observable accessor contentWidth = 0;
  /** What its header needs beside the arrow of its menu. */
  @observable accessor headerWidth = 0;
  /** What the column may still grow by for that arrow; nothing once the user has chosen its width. */
  #menuRoom: number | undefined;

  constructor(settings: ColumnSettings<R>, place = "0") {
    this.id = settings.id ?? settings.dataIndex ?? `column-${place}`;
    this.settings = settings;
    this.width = settings.width ?? Math.max(settings.minWidth ?? 0, USUAL_WIDTH);
    this.flex = settings.flex ?? 0;
    this.hidden = settings.hidden ?? false;
    this.locked = settings.locked ?? false;
    this.columns = settings.columns?.map((column, index) => new Column(column, `${place}-${index}`));
  }

  /** Its width where there is enough room, or where the grid scrolls. */
  get fullWidth(): number {
    return Math.max(this.width, this.contentWidth, this.headerWidth);
  }

  /** The columns that show something: itself, or those beneath it. */
  get leaves(): readonly Column<R>[] {
    return this.columns?.flatMap((column) => column.leaves) ?? [this];
  }

  get align() {
    return this.settings.align ?? (this.columns ? "center" : "left");
  }

  get isSortable(): boolean {
    const { sortable = true, isRowHeader } = this.settings;
    return sortable && !isRowHeader && !this.columns;
  }

  /** Its header as text, for menus and labels. */
  get label(): string {
    const { text, tooltip } = this.settings;
    return typeof text === "string" && text ? text.replace("\n", " ") : (tooltip ?? this.id);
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

  /** Sets the user's width: the column takes no share of the free room any more. */
  @action
  resize(width: number): void {
    this.headerWidth = 0;
    this.#menuRoom = 0;
    this.width = this.limit(width);
    this.flex = 0;
  }

  /** At its present width, its header lacks some pixels. The column grows by no more than the arrow of its menu takes. */
  @action
  makeMenuRoom(width: number, missing: number, menuWidth: number): void {
    const room = this.#menuRoom ?? menuWidth;
    const more = Math.min(missing, room);
    if (!more) return;
    this.#menuRoom = room - more;
    this.headerWidth = width + more;
  }

  limit(width: number): number {
    const { minWidth = 32, maxWidth = Number.POSITIVE_INFINITY } = this.settings;
    const least = Math.max(this.contentWidth, this.headerWidth);
    return Math.round(Math.max(Math.min(Math.max(width, minWidth), maxWidth), least));
  }

  value(record: R): unknown {
    const { value, dataIndex } = this.settings;
    if (value) return value(record);
    return dataIndex === undefined ? undefined : record.get(dataIndex);
  }

  sortValue(record: R): unknown {
    return this.settings.sortValue ? this.settings.sortValue(record) : this.value(record);
  }

  /** What a cell says in words, where it shows nothing but text. */
  textOf(record: R): string {
    return this.textFor(this.value(record), record);
  }

  draw(value: unknown, cell: Cell<R>): ReactNode {
    const { render } = this.settings;
    return render ? render(value, cell.record, cell) : this.textFor(value, cell.record);
  }

  drawSummary(summary: unknown): ReactNode {
    const { renderSummary, toText } = this.settings;
    return (renderSummary ?? toText ?? asText)(summary);
  }

  /** What a cell would say in words if it held this value. */
  textFor(value: unknown, record: R): string {
    const { toText } = this.settings;
    return toText ? toText(value, record) : asText(value);
  }

  /** The value that a copy of the cell carries. */
  copyValue(record: R): unknown {
    return this.settings.copyValue ? this.settings.copyValue(record) : this.value(record);
  }

  /** Reads a pasted text. An empty one clears the cell. */
  read(text: string, record: R): unknown {
    if (!text.trim()) return this.emptyValue(record);
    return this.settings.parse ? this.settings.parse(text, record) : text;
  }

  /** What the column's field holds while it holds nothing. */
  emptyValue(record: R): unknown {
    const { fields } = record.constructor as typeof Entity;
    const field = fields[this.settings.dataIndex ?? ""];
    return field && "initial" in field ? (field.initial() ?? null) : null;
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
