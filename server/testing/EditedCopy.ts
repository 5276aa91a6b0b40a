/*
 * Edits table rows of a document in memory and keeps row names, files and attachments in step with
 * its data. Inserting, removing and moving a row each come down to a function from old row to new,
 * which one private method applies everywhere.
 */
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { DataIndex, type RowMove } from "../../src/base/entries/DataIndex.ts";
import { rowUnder } from "../../src/base/entries/dataKeys.ts";
import { moveRowNames, type RowNames } from "../../src/base/entries/rowNames.ts";

export interface Copy {
  data: DataEntry[];
  files: { key: string; fileId: string }[];
  rowNames?: RowNames;
  attachments?: { keys?: string[]; fileId: string }[];
}

/** A document on a device, whose rows take along all that belongs to them. */
export class EditedCopy<Content extends Copy> {
  readonly #index: DataIndex;

  constructor(readonly content: Content) {
    this.#index = new DataIndex(content.data);
  }

  countRows(path: string): number {
    return this.#index.countRows(path) ?? 0;
  }

  set(key: string, v: unknown): void {
    const entry = this.#index.find(key);
    if (entry) entry.v = v;
    else this.#index.add({ k: key, v });
  }

  insertRow(path: string, place: number): void {
    this.#move(path, 1, (row) => (row >= place ? row + 1 : undefined));
  }

  removeRow(path: string, place: number): void {
    this.#move(path, -1, (row) => (row === place ? false : row > place ? row - 1 : undefined));
  }

  /**
   * From 1 to 3 the step is -1: row 1 becomes 3, rows 2 and 3 become 1 and 2.
   */
  moveRow(path: string, from: number, to: number): void {
    const step = from < to ? -1 : 1;
    const isBetween = (row: number) => row >= Math.min(from, to) && row <= Math.max(from, to);
    this.#move(path, 0, (row) => (row === from ? to : isBetween(row) ? row + step : undefined));
  }

  /**
   * The function answers a new row, false for a row that goes, or undefined for one that keeps its
   * place.
   */
  #move(path: string, added: number, move: RowMove): void {
    const { content } = this;
    // Counted before the index moves, since the row names need the old count and the new.
    const count = this.countRows(path);
    const moved = (key: string) => {
      const place = rowUnder(path, key);
      const row = place ? (move(place.row) ?? place.row) : 0;
      if (row === false) return [];
      return place ? `${path}${row}${place.rest}` : key;
    };
    this.#index.moveRows(path, move);
    content.rowNames ??= {};
    moveRowNames(content.rowNames, path, move, [count, count + added]);
    // A file in a removed row drops out, while an attachment stays and only loses that key.
    content.files = content.files.flatMap((file) =>
      [moved(file.key)].flat().map((key) => ({ ...file, key })),
    );
    for (const attachment of content.attachments ?? []) attachment.keys = attachment.keys?.flatMap(moved);
  }
}
