import { action, observable } from "mobx";
import type { Entity } from "../../base/records/Entity";
import type { Column } from "./columns/Column";

export interface CellMark {
  /** What is wrong with the cell, shown as its tip. */
  readonly error?: string;
  readonly readOnly?: boolean;
  /** What was typed, refused, and is still to be mended. */
  readonly refused?: { readonly text: string; readonly error: string };
}

type RowMarks = Readonly<Record<string, CellMark>>;

/** Errors and locks that others set on single cells. They stay with the record, wherever that stands. */
export class CellMarks<R extends Entity> {
  readonly #byRecord = observable.map<string, RowMarks>({}, { deep: false });

  has(record: R): boolean {
    return this.#byRecord.has(record.key);
  }

  of(record: R, column: Column<R>): CellMark | undefined {
    return this.#byRecord.get(record.key)?.[column.id];
  }

  /** What was typed into a record's cells and refused, by the columns' ids. */
  refusedIn(record: R): readonly (readonly [column: string, text: string])[] {
    return Object.entries(this.#byRecord.get(record.key) ?? {}).flatMap(([column, { refused }]) =>
      refused ? [[column, refused.text] as const] : [],
    );
  }

  isReadOnly(record: R, column: Column<R>): boolean {
    return this.of(record, column)?.readOnly ?? false;
  }

  /** Adds to what is marked already; a member set to nothing is taken away. */
  @action
  set(record: R, column: Column<R>, mark: CellMark): void {
    const marks = this.#byRecord.get(record.key);
    this.#byRecord.set(record.key, { ...marks, [column.id]: { ...marks?.[column.id], ...mark } });
  }

  /** Forgets the marks of these records, or of all. */
  @action
  clear(records?: readonly R[]): void {
    if (!records) this.#byRecord.clear();
    else for (const record of records) this.#byRecord.delete(record.key);
  }
}
