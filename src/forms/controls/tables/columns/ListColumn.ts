import { compareNaturally } from "../../../../base/text/compareNaturally";
import { isBlank } from "../../../../base/values/isEmpty";
import { isObject } from "../../../../base/values/isObject";
import { registerType, type Settings } from "../../../../ui/Component";
import type { BaseField } from "../../../../ui/fields/BaseField";
import { ComboBox } from "../../../../ui/fields/ComboBox";
import { detailsOf, findItem, findSimilar, type ListItem } from "../../../../ui/fields/lists/items";
import { Tag, type TagRow } from "../../../../ui/fields/Tag";
import type { ColumnSettings } from "../../../../ui/grid/columns/ColumnSettings";
import type { KindSettings } from "../../../../ui/grid/columns/kinds/textColumn";
import type { CellChange } from "../../../../ui/grid/editing/CellChange";
import type { TableRow } from "../TableRow";
import { TableColumn } from "./TableColumn";

/**
 * Values chosen from a list, which the form gives to the column's field as it does to any list field. A row holds
 * the value, and beside it the text that it was chosen or stored with: the list may not have it any more.
 */
class ListColumn extends TableColumn {
  get list(): ComboBox {
    return this.field as ComboBox;
  }

  /** A field for several values reports each one to the form itself, as on a page. */
  override get isSaved(): boolean {
    return super.isSaved && !(this.field instanceof Tag);
  }

  /** What a cell shows for its value. */
  getDisplayValue(value: unknown, row?: TableRow): string {
    if (isBlank(value)) return "";
    if (!Array.isArray(value)) return this.#textOf(value, row?.get(`${this.dataIndex}-display`), row);
    return value.map((tag: TagRow) => this.#textOf(tag._, tag["_-display"], row)).join(", ");
  }

  /** Takes a value, or the item that is meant by it. */
  override changesFor(given: unknown, row: TableRow): Settings {
    const changes = { ...super.changesFor(given, row) };
    for (const name in this.#detailsIn(row)) changes[name] = undefined;
    if (isBlank(given) || Array.isArray(given)) return changes;

    const { list } = this;
    this.#offerFor(row);
    const isEdited = list.get("tableRow") === row;
    const item = isObject(given) ? given : isEdited ? list.itemOf(given) : list.findRecordByValue(given);
    if (!list.get("tableRow")) list.hold(item); // the form asks the field what belongs to the value
    if (!item) return changes;
    const value = isObject(given) ? list.itemValue(item) : given;
    changes[this.dataIndex] = value;
    for (const [end, detail] of detailsOf(item, list.displayField))
      if (detail !== value) changes[this.dataIndex + end] = detail;
    return changes;
  }

  override filterChanged(row: TableRow): void {
    const value = this.read(row);
    if (isBlank(value) || this.list.get("tableRow")) return; // it offers what the edited row does
    if (Array.isArray(value)) this.#dropMissing(row, value);
    else if (!this.list.isInPart(this.#itemIn(row), this.#filterFor(row))) this.#followFilter(row, value);
  }

  /** A field for several values can't read a text while it stands for another cell: those stay refused. */
  override listChanged(): void {
    const { editing, columns } = this.table.grid;
    const column = this.list instanceof Tag ? undefined : columns.find(this.dataIndex);
    const { edit } = editing;
    for (const { record, column: id, text } of editing.openTexts) {
      const isOpen = record === edit?.record && column === edit.column;
      if (column?.id === id && !isOpen) editing.change(record, column, this.#valueFor(text, record));
    }
  }

  override detailsChanged(row: TableRow): void {
    this.table.fire("itemchange", this.list, this.#keyIn(row), this.read(row));
  }

  /** A field for several values reports to the form itself, also what was pasted, filled in or cut. */
  override cellChanged({ by, record, originalValue, value }: CellChange<TableRow>): void {
    const { list } = this;
    if (by === "editor" || !(list instanceof Tag)) return;
    list.silently(() => {
      list.set({ tableRow: record, key: this.key });
      list.setValue(originalValue);
    });
    list.setValue(value);
  }

  protected override get leastWidth(): number {
    return 80;
  }

  protected override describe(common: KindSettings<TableRow>): ColumnSettings<TableRow> {
    const textOf = (row: TableRow) => this.getDisplayValue(this.read(row), row);
    return {
      ...common,
      filter: "list",
      compare: compareNaturally,
      toText: (value, row) => this.getDisplayValue(value, row),
      sortValue: textOf,
      copyValue: (row) => this.#copy(row),
      renderSummary: (summary) => String(summary ?? ""),
      parse: (text, row) => (this.list instanceof Tag ? this.#tagsFor(text, row) : this.#valueFor(text, row)),
      validate: (value, row) => this.#refusalOf(value, row),
      dependsOnRow: true,
      prepareEditor: (field, row) => this.#prepare(field as ComboBox, row),
      // A read-only column needs its list, too, to show texts.
      editor: { xtype: "combo", openOnFocus: true, ...this.editor, itemId: this.itemId },
    };
  }

  #keyIn(row: TableRow): string {
    return `${this.table.pathOf(row)}${this.dataIndex}`;
  }

  #textOf(value: unknown, name: unknown, row?: TableRow): string {
    const { list } = this;
    return list.textOfStored(value, name, [(item) => list.isInPart(item, this.#filterFor(row))]);
  }

  /** The text of a cell. Pasted, it stands for the same items. */
  #copy(row: TableRow): string {
    const value = this.read(row);
    if (isBlank(value)) return "";
    const items = Array.isArray(value)
      ? value.map(({ _, ...details }: TagRow) => this.#itemWith(_, details, "_"))
      : [this.#itemIn(row)];
    for (const item of items) this.list.copied.set(this.list.itemText(item), item);
    return this.getDisplayValue(value, row);
  }

  /** The item of a row's value. */
  #itemIn(row: TableRow): ListItem {
    return this.#itemWith(this.read(row), this.#detailsIn(row), this.dataIndex);
  }

  /** The item of a value, with what is stored beside it under names that begin like the value's own. */
  #itemWith(value: unknown, stored: Settings, name: string): ListItem {
    const details = Object.entries(stored).map(([key, detail]) => [key.slice(name.length + 1), detail]);
    const { display, filter: f, ...cf } = Object.fromEntries(details);
    return this.list.inList(this.list.storedItem(value, display, { f, cf }));
  }

  /** The row holds what the document does: beside the value what tells its item from others. */
  #detailsIn(row: TableRow): Settings {
    if (isBlank(this.read(row))) return {};
    const isDetail = (name: string) => name !== this.dataIndex && this.table.columnOf(name) === this;
    return Object.fromEntries(Object.entries(row.getData()).filter(([name]) => isDetail(name)));
  }

  /** During an edit the field stands for its cell: its list may depend on the row, and on the rules there. */
  #prepare(list: ComboBox, row: TableRow): void {
    const value = this.read(row);
    list.silently(() => {
      list.set({ tableRow: row, key: this.key });
      this.#narrow(row);
      if (!isBlank(value) && !Array.isArray(value)) list.setValue(this.#itemIn(row));
    });
  }

  /** Outside an edit, the field stands for whatever row is read or written. */
  #offerFor(row: TableRow): void {
    if (!this.list.get("tableRow")) this.list.silently(() => this.#narrow(row));
  }

  /**
   * The value stands for the item that the row offers for it now, and what is stored beside it follows. Where only the list
   * counts, the value goes when there is none.
   */
  #followFilter(row: TableRow, value: unknown): void {
    this.#offerFor(row);
    const item = this.list.findRecordByValue(value);
    const isOffered = item !== undefined && this.list.isOffered(item);
    if (!isOffered && !(item && this.list.forceSelection)) return;
    if (!isOffered) this.table.fire("leftout", this.#keyIn(row));
    row.set(this.changesFor(isOffered ? item : null, row));
  }

  /** The same for several values. */
  #dropMissing(row: TableRow, tags: readonly TagRow[]): void {
    const { list, table } = this;
    this.#offerFor(row);
    const kept = tags.filter(({ _ }) => {
      const item = list.findRecordByValue(_);
      return !list.forceSelection || !item || list.isOffered(item);
    });
    const column = kept.length < tags.length && table.grid.columns.find(this.dataIndex);
    if (column) table.grid.editing.change(row, column, kept);
  }

  #narrow(row: TableRow): void {
    this.list.set({ filterValue: this.#filterFor(row) });
  }

  /** Rules can narrow the list in each row. */
  #filterFor(row?: TableRow): unknown {
    return (row && this.table.rules.settingOf(row, this, "filterValue")) ?? this.editor.filterValue;
  }

  /**
   * A pasted text stands for the cell's own item, if it reads like that, else for another. What the row doesn't offer yet
   * counts, too: the cell that narrows the list may be pasted with it.
   */
  #valueFor(text: string, row: TableRow): unknown {
    const { list } = this;
    const value = this.read(row);
    if (!isBlank(value) && !Array.isArray(value) && this.getDisplayValue(value, row) === text)
      return this.#itemIn(row);
    const { allItems, displayField } = list;
    const isChoosable = (item: ListItem) => list.isChoosable(item);
    const isOffered = (item: ListItem) => list.isInPart(item, this.#filterFor(row));
    const same = findItem(allItems, displayField, text, [isChoosable, isOffered]);
    if (same && isChoosable(same)) return same;
    return (
      findSimilar(allItems, displayField, text, isChoosable, [isOffered]) ??
      (list.isLookup && !list.multiSelect ? this.#takeItem(text) : list.copied.get(text)) ??
      text
    );
  }

  /** Several values are read as they are copied: a text for each, with commas between them and maybe also within. */
  #tagsFor(text: string, row: TableRow): readonly TagRow[] {
    const { list } = this;
    const values: unknown[] = [];
    let parts = text.split(",");
    while (parts.length > 0) {
      const ends = parts.map((_, index) => parts.length - index);
      const textTo = (end: number) => parts.slice(0, end).join(",").trim();
      const isItem = (text: string) =>
        list.copied.has(text) || findItem(list.allItems, list.displayField, text) !== undefined;
      const end = ends.find((each) => isItem(textTo(each))) ?? 1;
      if (textTo(end)) values.push(this.#valueFor(textTo(end), row));
      parts = parts.slice(end);
    }
    list.silently(() => {
      list.setValue([]);
      list.setValue(values);
    });
    return (list as Tag).rows;
  }

  /** A list that is filled by searches knows only what was found last, but the rows know what was found before. */
  #takeItem(text: string): ListItem | undefined {
    const { list, table } = this;
    if (!text) return undefined;
    const row = table.source.records.find((each) => this.getDisplayValue(this.read(each), each) === text);
    const item = row ? this.#itemIn(row) : list.copied.get(text);
    if (item) list.set({ items: [...list.items, item] });
    return item;
  }

  /** What the cell held before may stay. */
  #refusalOf(value: unknown, row: TableRow): string | undefined {
    const { list } = this;
    const held = new Set(this.#valuesIn(this.read(row)));
    const added = this.#valuesIn(value).filter((each) => !isBlank(each) && !held.has(each));
    if (added.length === 0) return undefined;
    if (list.forceSelection && !added.every((each) => this.#mayHold(each, row))) return "Not in the list";
    return list.refusalOf(isObject(value) ? list.itemValue(value) : value);
  }

  #mayHold(value: unknown, row: TableRow): boolean {
    const { editor, list, table } = this;
    const isInPart = (item: ListItem) => list.isInPart(item, this.#filterFor(row));
    const item = list.findRecordByValue(value, [isInPart]);
    if (!item || !isInPart(item)) return false;
    const isChosenIn = (other: TableRow) =>
      other !== row && !table.grid.clipboard.awaited.has(other) && this.read(other) === value;
    return !editor.filterUnique || !table.source.records.some(isChosenIn);
  }

  /** The single values in what a cell holds or is given. */
  #valuesIn(value: unknown): readonly unknown[] {
    if (Array.isArray(value)) return value.map((tag: TagRow) => tag._);
    return [isObject(value) ? this.list.itemValue(value) : value];
  }
}

/** After an edit, the field stands for no cell any more. If the edit was cancelled, its changes are taken back. */
export function leaveCell(field: BaseField | undefined, isCancelled = false): void {
  if (!(field instanceof ComboBox) || !field.get("tableRow")) return;
  if (isCancelled && field instanceof Tag) field.reset();
  field.set({ tableRow: undefined, key: undefined });
}

registerType("listcol", ListColumn);

declare module "../../../../ui/components/types" {
  interface ComponentTypes {
    listcol: typeof ListColumn;
  }
}
