import { action, computed, observable } from "mobx";
import type { Entity } from "../../../base/records/Entity";
import { isEmpty } from "../../../base/values/isEmpty";
import { isObject } from "../../../base/values/isObject";
import type { Column } from "../columns/Column";
import type { GridModel } from "../GridModel";
import { BLANK, comparedIn, partsOf } from "./cellParts";
import type { FilterKind, FilterOption } from "./FilterKind";
import { filterKinds } from "./filterKinds";

/** What a column is compared with, by operator: plain data, to be saved or sent to a server. */
export type FilterValues = Readonly<Record<string, unknown>>;

/** What was typed to compare a column with and can't be read. No cell meets it, or all rows would pass for those that were meant. */
export interface UnreadText {
  readonly unread: string;
  /** What its field held before. */
  readonly value: unknown;
}

export function isUnread(wanted: unknown): wanted is UnreadText {
  return isObject(wanted) && typeof wanted.unread === "string";
}

/**
 * What the user filters columns by. Menus and panels show and change the same values.
 * Filters that the program sets on the rows itself are not among them, and stay when these are cleared.
 */
export class ColumnFilters<R extends Entity> {
  readonly #values = observable.map<string, FilterValues>({}, { deep: false });

  constructor(readonly grid: GridModel<R>) {}

  /** By column id. */
  @computed get values(): Readonly<Record<string, FilterValues>> {
    return Object.fromEntries(this.#values);
  }

  of(column: Column<R>): FilterValues | undefined {
    return this.#values.get(column.id);
  }

  kindOf({ settings: { filter } }: Column<R>): FilterKind | undefined {
    return typeof filter === "string" ? filterKinds[filter] : filter || undefined;
  }

  /** Compares a column with a value; an empty one takes the comparison back. */
  set(column: Column<R>, operator: string, wanted: unknown): void {
    const kind = this.kindOf(column) ?? {};
    const goes = (other: string) =>
      other === operator ||
      (!isEmpty(wanted) && (kind[operator]?.excludesOthers || kind[other]?.excludesOthers));
    const kept = Object.entries(this.of(column) ?? {}).filter(([other]) => !goes(other));
    this.replace(column, Object.fromEntries(isEmpty(wanted) ? kept : [...kept, [operator, wanted]]));
  }

  /** Sets all comparisons of a column at once; none clears it. */
  @action
  replace(column: Column<R>, values: FilterValues = {}): void {
    const { rows, events } = this.grid;
    const kind = this.kindOf(column) ?? {};
    const compared = Object.keys(values).filter((operator) => operator in kind);
    const name = `column-${column.id}`;
    if (compared.length) {
      this.#values.set(column.id, values);
      rows.filters.set(name, (record) => {
        const value = column.value(record);
        return compared.every(
          (operator) =>
            !isUnread(values[operator]) &&
            kind[operator].accepts(value, values[operator], () => column.textOf(record) || BLANK),
        );
      });
    } else {
      this.#values.delete(column.id);
      rows.filters.delete(name);
    }
    events.fire("filterchange");
  }

  @action
  clear(): void {
    for (const column of this.grid.columns.every) if (this.of(column)) this.replace(column);
  }

  /** Every value that a column holds in the source, shown or not. */
  optionsOf(column: Column<R>): readonly FilterOption[] {
    const options = new Map<unknown, FilterOption>();
    for (const record of this.grid.rows.source.records) {
      for (const part of partsOf(column.value(record))) {
        const v = comparedIn(part);
        if (!options.has(v)) options.set(v, { v, t: column.textFor(part, record) || BLANK });
      }
    }
    return [...options.values()].sort((a, b) => a.t.localeCompare(b.t));
  }
}
