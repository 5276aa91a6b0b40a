import { action, observable } from "mobx";
import type { Collection } from "../../base/records/Collection";
import type { Entity } from "../../base/records/Entity";
import { errorsOf } from "../../base/records/fieldTable";
import { html } from "../../base/text/html";
import { searchFor } from "../../base/text/searchFor";
import { isSameData } from "../../base/values/isSameData";
import { painted } from "../painted";
import { UI } from "../UI";
import type { CellChange } from "./editing/CellChange";
import { GridModel, type GridSettings } from "./GridModel";

export interface RecordGridSettings<R extends Entity> extends GridSettings<R> {
  source: Collection<R>;
  /** The texts of a record that a search looks through. */
  searchIn?(record: R): readonly (string | null | undefined)[];
  /** A search of three characters or more looks at the record's id, too. */
  searchesIds?: boolean;
  /** A record that belongs to somebody else is grayed and refuses every change, pasted and ticked ones too. */
  isForeign?(record: R): unknown;
}

/** For `newRow`: the blank row stays the only one until its record is valid, and can be sent. */
export function blankRowOf<R extends Entity>(source: Collection<R>): GridSettings<R>["newRow"] {
  return {
    create: () => new source.Class(),
    isReady: (record) => record.isValid,
    add: (record) => source.add(record),
  };
}

/** A grid of records that save themselves: it searches, adds and deletes, and marks what isn't saved yet. */
export class RecordGrid<R extends Entity> extends GridModel<R> {
  declare readonly settings: RecordGridSettings<R>;
  /** Rows that were added or edited during a search stay in view, whether they match or not. */
  readonly #touched = observable.map<string, true>();
  /** The rows that were added empty, with what they held then. */
  readonly #addedEmpty = new Map<R, object>();

  constructor(settings: RecordGridSettings<R>) {
    const rowClass = (record: R) => (settings.isForeign?.(record) ? "grid-row-disabled" : undefined);
    const usual = { markDirty: true, completesOnPick: true, hideableColumns: true, columnLines: true };
    super({ ...usual, rowClass, ...settings });
    this.events.on("beforeedit", ({ record }) => !settings.isForeign?.(record));
    this.events.on("validateedit", (change) => this.#accepts(change));
  }

  /** The selected record; the first one when there are several. */
  get selected(): R | undefined {
    return this.selection.records[0];
  }

  /** Shows only the records in which the term is found, whatever its case and accents. */
  @action
  search(term: string): void {
    const { searchIn, searchesIds } = this.settings;
    const { length } = term.trim();
    const contains = searchFor(term);
    const matches = (record: R) =>
      searchIn?.(record).some(contains) || (searchesIds && length > 2 && contains(record.getId()));
    this.#touched.clear();
    if (length) this.rows.filters.set("search", (record) => matches(record) || this.#touched.has(record.key));
    else this.rows.filters.delete("search");
  }

  /**
   * Appends an empty row, unless the one that was appended before is still empty, and opens its first cell. Left empty,
   * the row goes when the grid does.
   */
  async addEmpty(record: R = new this.settings.source.Class()): Promise<void> {
    const { selected } = this;
    const row = selected && this.#isLeftEmpty(selected) ? selected : record;
    if (row === record) {
      this.#addedEmpty.set(record, record.getData());
      await this.add(record);
    }
    this.columns.shown.some((column) => this.editing.start(row, column));
  }

  /** Appends a record, selects it and brings it into view. It is sent as soon as it is valid. */
  async add(record: R = new this.settings.source.Class()): Promise<void> {
    this.#touched.set(record.key, true);
    this.settings.source.add(record);
    this.selection.select(record);
    this.focus.set({ row: record });
    await painted(); // only a row that the grid knows can be scrolled to
    this.reveal(record);
  }

  /**
   * Deletes the selected records if the user agrees; those that were never saved need no question.
   * A record whose deletion fails comes back to its place.
   */
  async deleteSelected(confirm: (...records: R[]) => Promise<boolean>): Promise<void> {
    const records = [...this.selection.records];
    if (records.every((record) => record.isNew) || (await confirm(...records)))
      this.settings.source.remove(records);
  }

  override follow(): () => void {
    const end = super.follow();
    return () => {
      end();
      this.#dropEmpty();
    };
  }

  #dropEmpty(): void {
    this.settings.source.remove([...this.#addedEmpty.keys()].filter((record) => this.#isLeftEmpty(record)));
    this.#addedEmpty.clear();
  }

  #isLeftEmpty(record: R): boolean {
    return !record.isValid && isSameData(record.getData(), this.#addedEmpty.get(record));
  }

  /** A cell refuses what its record's field refuses: such a value would never be sent. */
  #accepts({ record, column, field = "", value }: CellChange<R>): boolean {
    const changed = { ...record.getData(), ...column.changes(value, record) };
    const error = errorsOf(this.settings.source.Class.fields, changed)[field];
    if (error) {
      this.editing.edit?.field.showErrors([error]);
      UI.ghostMsg(html`${error}`);
    } else if (this.rows.filters.has("search")) this.#touched.set(record.key, true);
    return !error;
  }
}
