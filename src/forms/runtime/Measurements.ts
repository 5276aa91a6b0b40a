import { lastingKeys, moveRowNames, placedPath, withShownAgain } from "../../base/entries/rowNames";
import { raise } from "../../base/events/raise";
import { needsNoEntry } from "../../base/values/needsNoEntry";
import type { BlockRow } from "../controls/measurements/BlockRow";
import { BlockTable } from "../controls/measurements/BlockTable";
import { MatrixTable } from "../controls/measurements/MatrixTable";
import { BlockNames, type NamesOfRows } from "./BlockNames";
import { documentKeysIn } from "./lists/dataListItems";
import type { OpenForm } from "./OpenForm";

/** A block's name in braces, within the name of a field. It may hold braces itself. */
const BLOCK = /\{(.*)\}/s;

/** Takes over what changes in the measurement tables of a form. */
export class Measurements {
  /** What the blocks of tables are called after that take them from rows of the document. */
  readonly #names = new WeakMap<BlockTable, BlockNames>();

  constructor(readonly form: OpenForm) {}

  /** Notes the rows that a table takes its blocks from, before anybody changes them. */
  take(table: BlockTable): void {
    // A size chart knows the samples of its matrix by the names of the items.
    const hasChart =
      table instanceof MatrixTable && this.form.repeaters.targetsOf(table.dataKey ?? "").length > 0;
    if (table.blockDataListT && !hasChart) this.#names.set(table, new BlockNames(this.#namesFor(table)));
  }

  /** A field was left: names count as they are now, and what was measured under a former one goes along. */
  followNames({ isOtherList = false } = {}): void {
    if (this.form.isReadOnly) return;
    const { document, template } = this.form;
    const isDeleted = (row: string) =>
      placedPath(withShownAgain(document.rowNames, template.repeaters), row) === undefined;
    for (const table of this.form.componentsOf(BlockTable)) {
      const names = this.#names.get(table);
      if (!names) continue;
      this.form.values.flush(); // what was typed last counts
      const rows = this.#namesFor(table);
      if (isOtherList) names.relist(rows);
      this.form.changes.during(() => table.renameBlocks(names.follow(rows, table.blocks, isDeleted)));
    }
  }

  /** One of the table's settings has changed, such as "-format". */
  onSettingChange(table: BlockTable, suffix: string, value: unknown): void {
    if (table.dataKey && !this.form.isReadOnly) this.form.values.setValue(table.dataKey + suffix, value);
  }

  /** Fields of a row have changed. A field that names a block stands for the block's place in the table. */
  onChange(table: BlockTable, record: { get(field: string): unknown }, fields: readonly string[]): void {
    const { dataKey } = table;
    if (!dataKey || this.form.isReadOnly) return;
    const row = table.indexOf(record);
    this.form.changes.during(() => {
      for (const field of fields) {
        for (const place of placesOf(field, table)) {
          this.form.values.setValue(`${dataKey}.${row}.${place}`, record.get(field));
        }
      }
      this.form.repeaters.show(dataKey, table);
    });
  }

  /** Everything in the table may have changed. Only what differs is written. */
  onUpdate(table: BlockTable, before: readonly BlockRow[]): void {
    const { dataKey } = table;
    if (!dataKey || this.form.isReadOnly) return;
    this.form.changes.during(() => {
      this.#followRows(`${dataKey}.`, table, before);
      const values = new Map<string, unknown>();
      collectValues(dataKey, table.getValue(), values);
      this.#replaceRows(`${dataKey}.`, values);
      table.saveMetaData?.();
      this.#moveBeside(`${dataKey}.`, before, table.source.records);
      this.form.repeaters.show(dataKey, table);
    });
  }

  /** The names that the table offers for its blocks, by the keys under which they stand for good. */
  #namesFor({ blockDataListT }: BlockTable): NamesOfRows {
    const { document, template } = this.form;
    const { text = "" } = documentKeysIn(this.form, (name) => name === "dataListT" && blockDataListT);
    const lastingKey = lastingKeys(document, template);
    return new Map(document.getRecords(text).map(({ k, v }) => [lastingKey(k), String(v)]));
  }

  /** What other parts have beside the rows that they show goes where these go. */
  #moveBeside(path: string, before: readonly BlockRow[], after: readonly BlockRow[]): void {
    const { repeaters } = this.form;
    const rows = [...before];
    for (let place = rows.length - 1; place >= 0; place -= 1)
      if (!after.includes(rows[place])) {
        rows.splice(place, 1);
        repeaters.deleteRows(`${path}${place}.`, 1);
      }
    for (const [place, row] of after.entries()) {
      const from = rows.indexOf(row);
      if (from === place) continue;
      if (from < 0) repeaters.insertRow(`${path}${place}.`, place === rows.length);
      else repeaters.moveRow(`${path}${from}.`, place - from);
      if (from >= 0) rows.splice(from, 1);
      rows.splice(place, 0, row);
    }
  }

  #followRows(path: string, table: BlockTable, before: readonly BlockRow[]): void {
    const { records } = table.source;
    if (before.length === records.length && before.every((row, place) => row === records[place])) return;
    const places = new Map(records.map((row, place) => [row, place]));
    const move = (place: number) => places.get(before[place]) ?? false;
    const counts = [before.length, records.length] as const;
    this.form.document.changeRowNames((names) => moveRowNames(names, path, move, counts));
  }

  #replaceRows(path: string, values: Map<string, unknown>): void {
    const { document, repeaters, changes } = this.form;
    const changed = document.replaceValues(path, values);
    for (const key of changed) repeaters.show(key, values.get(key) ?? null);
    if (changed.length > 0) changes.note(path);
  }
}

function placesOf(field: string, table: BlockTable): string[] {
  const name = BLOCK.exec(field)?.[1];
  if (name === undefined) return [field];

  const isShared = field.endsWith(".spec");
  const nameOf = (block: string) => (isShared ? table.specNameOf(block) : block);
  const places = table.getBlocks().flatMap((block, at) => (nameOf(block) === name ? [at] : []));
  if (places.length === 0)
    raise({ msg: "Invalid measurement table change operation.", sourceClass: "Measurements" });
  return places.map((place) => field.replace(BLOCK, String(place)));
}

/** Rows hold values and further lists of rows; each value has a key of its own. */
function collectValues(key: string, value: unknown, values: Map<string, unknown>): void {
  if (!Array.isArray(value)) {
    if (!needsNoEntry(value)) values.set(key, value);
    return;
  }
  value.forEach((row, position) => {
    for (const name in row) collectValues(`${key}.${position}.${name}`, row[name], values);
  });
}
