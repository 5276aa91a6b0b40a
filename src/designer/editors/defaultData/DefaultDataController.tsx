/*
 * Edits the default data sets of a template in two linked grids: one of sets, one of the selected
 * set's entries. Selecting a set changes selectedSet, which the entries grid follows to list other
 * rows. An entry edit goes the opposite way: #saveItems checks and adjusts the rows, writes them
 * into the selected set, and #saveSets then writes the sets into the template. Keys carry row
 * numbers, as in "t.0.c", while the template's fields are known by keys without them, so much of
 * the code converts between the two.
 */
import { action, computed, observableRef } from "mobx";
import { Fragment, type ReactNode } from "react";
import type { DataEntry } from "../../../base/entries/DataEntry";
import { compareDataKeys } from "../../../base/entries/dataKeys";
import { withoutRows } from "../../../base/entries/withoutRows";
import { ownSpelling } from "../../../base/numbers/TableMarks";
import { Collection } from "../../../base/records/Collection";
import { list, text } from "../../../base/records/fields";
import { record } from "../../../base/records/record";
import { findFirstPageComponent } from "../../../base/templates/findPageComponents";
import { nameDataSets } from "../../../base/templates/nameDataSets";
import { radioButtons } from "../../../base/templates/radioButtons";
import { html } from "../../../base/text/html";
import { removeKeyIndices } from "../../../base/text/strings";
import { copyDeep } from "../../../base/values/copyDeep";
import type { DataSet } from "../../../data/templates/AbstractTemplate";
import type { Template } from "../../../data/templates/Template";
import type { ColumnSettings } from "../../../ui/grid/columns/ColumnSettings";
import { checkColumn } from "../../../ui/grid/columns/kinds/checkColumn";
import { textColumn } from "../../../ui/grid/columns/kinds/textColumn";
import { RowSelection } from "../../../ui/grid/selection/RowSelection";
import { type AnyController, ViewController } from "../../../ui/screens";
import { UI } from "../../../ui/UI";
import { EditorGrid } from "../EditorGrid";
import { entryOfText } from "../enteredValue";
import { fieldChoices } from "../fieldList";
import { EntryRow, firstKeyOf, keyInRow, nextKeyOf, rowOf, rowsOf, valueToStore } from "./entries";
import { followingDetails } from "./followingDetails";

class SetRow extends record({ name: text(""), data: list<DataEntry>() }) {}

/** The blank puts this group before all others. */
const TOP_LEVEL = " Top-Level";

/** The sets of values that new documents of a template can start with. */
export class DefaultDataController extends ViewController<{ template: Template }> {
  readonly template = this.inputs.template;
  /**
   * The combo box for new items shows `description`, so the labelled name is passed on under that
   * name.
   */
  readonly #fields = fieldChoices(this.template).map(({ key, labelled }) => ({ key, description: labelled }));
  @observableRef accessor selectedSet: SetRow | undefined;

  /**
   * These settings override the defaults of EditorGrid, which spreads them last: this grid gets a
   * plain RowSelection and no clipboard. A second click is needed to edit, as the first one
   * selects the set.
   */
  readonly sets = new EditorGrid<SetRow>({
    source: new Collection(SetRow),
    store: () => this.#saveSets(),
    selection: new RowSelection(),
    hasClipboard: false,
    clicksToEdit: 2,
    dragsRows: true,
    takesRows: true,
    emptyText: "No sets yet",
    columns: [
      textColumn({
        dataIndex: "name",
        text: "Name (double-click to edit)",
        tooltip: "Drag & drop to reorganize.",
        emptyCellText: "Enter Name...",
        flex: 1,
        editor: { allowBlank: false, ariaLabel: "Name" },
        validate: (name, set) => this.#nameError(name, set),
      }),
    ],
  });

  readonly entries = new EditorGrid<EntryRow>({
    source: new Collection(EntryRow),
    store: () => this.#saveItems(),
    emptyText: "No values yet",
    columns: entryColumns(this.template),
  });

  constructor(inputs: { template: Template }, parent?: AnyController) {
    super(inputs, parent);
    const { template, sets, entries } = this;
    const read = () => nameDataSets(template.defaultData).map(({ name, data }) => new SetRow({ name, data }));
    sets.show({ stored: () => template.defaultData, read, written: () => this.#written() }, this.ended);
    sets.events.on("selectionchange", ([set]) => this.#onSelectSet(set));
    const itemsOf = (set?: SetRow) =>
      set?.data.map((entry) => rowOf(entry, this.#isNumberField(entry.k))) ?? [];
    entries.show(
      {
        // Reading selectedSet here makes the grid follow the choice of a set as well as changes of
        // its data. Without a set there is nothing stored, and itemsOf gives no rows.
        stored: () => this.selectedSet?.data,
        read: () => itemsOf(this.selectedSet),
        written: () => this.#writtenItems(),
      },
      this.ended,
    );
    entries.rows.sorters = [
      { id: "order", value: ({ k }) => k, compare: (a, b) => compareDataKeys(String(a), String(b)) },
    ];
    entries.rows.grouping = {
      id: "field",
      // Rows of one repeating field share a group, because the row numbers are dropped first:
      // "t.0.c" and "t.1.c" both count as "t.c".
      value: ({ k }) => (k.includes(".") ? this.#nameOfRepeated(removeKeyIndices(k)) : TOP_LEVEL),
      compare: (a, b) => String(a).localeCompare(String(b)),
    };
  }

  /** The fields that the selected set has no value for. */
  @computed get missingFields(): { key: string; description: string }[] {
    // One row is enough for a field to be present, whatever its number. More rows of it come from
    // insertItem.
    const present = new Set(this.entries.source.records.map(({ k }) => removeKeyIndices(k)));
    return this.#fields.filter(({ key }) => !present.has(key));
  }

  /** The one selected row, if its field repeats. */
  get repeatedItem(): EntryRow | undefined {
    const [row, ...more] = this.entries.selection.records;
    return row?.k.includes(".") && more.length === 0 ? row : undefined;
  }

  /** Adds a set, and lets the user name it at once. */
  async addSet(): Promise<void> {
    const set = new SetRow({ name: this.#freeName() });
    const added = this.sets.add(set);
    this.#saveSets();
    await added;
    this.sets.editing.start(set, this.sets.columns.shown[0]);
  }

  copySet(): void {
    if (!this.selectedSet) return;
    const { name, data } = this.selectedSet;
    // The entries are copied deeply, so that the two sets share no objects.
    void this.sets.add(new SetRow({ name: this.#freeName(`${name} - Copy`), data: copyDeep(data) }));
    this.#saveSets();
  }

  async removeSet(): Promise<void> {
    // The set is kept in a constant, since the selection may be another one by the time the
    // question is answered.
    const set = this.selectedSet;
    if (!set) return UI.ghostMsg("Select set to delete.");
    if (!(await UI.confirmWarning("Confirm Delete", html`Delete Set "${set.name}" ?`))) return;
    this.sets.selection.clear();
    this.sets.source.remove(set);
    this.#saveSets();
  }

  addItem(schemaKey: string): void {
    void this.entries.add(new EntryRow({ k: firstKeyOf(schemaKey) }));
    this.#saveItems();
  }

  /** Adds one more row of the selected field. */
  insertItem(): void {
    if (!this.repeatedItem) {
      UI.ghostMsg("Select single row.");
      return;
    }
    const { source } = this.entries;
    const keys = source.records.map(({ k }) => k);
    // The new number follows the highest one and fills no gaps: beside "t.0.c" and "t.3.c" it
    // gives "t.4.c".
    source.add(new EntryRow({ k: nextKeyOf(this.repeatedItem.k, keys) }));
    this.#saveItems();
  }

  removeItem(): void {
    const { selection, source } = this.entries;
    // Copied, because the list is still needed after the removal, when #saveItems closes the gaps.
    const removed = [...selection.records];
    if (removed.length === 0) {
      UI.ghostMsg("Select items to delete.");
      return;
    }
    source.remove(removed);
    this.#saveItems(removed);
  }

  /**
   * As one action, both the new set and the reset rows are in place before the entries grid's
   * reaction compares them. Otherwise it could turn rows of the previous set into those of the
   * next.
   */
  @action
  #onSelectSet(set: SetRow | undefined): void {
    const { source, editing } = this.entries;
    editing.reset(); // what is being typed belongs to the set before
    this.selectedSet = set;
    source.reset();
  }

  #saveItems(removed: readonly EntryRow[] = []): void {
    const rows = this.entries.source.records.filter(({ k }) => k);
    // A later row replaces an earlier one in the map, so a row that is not the one found under its
    // own key has a duplicate behind it. Nothing is stored in that case. Rows without a key don't
    // count.
    const lastByKey = new Map(rows.map((row) => [row.k, row]));
    const repeated = rows.find((row) => lastByKey.get(row.k) !== row);
    if (repeated) {
      UI.ghostMsg(html`Duplicate keys found:<br>${repeated.k}`);
      return;
    }
    if (!this.selectedSet) return;
    // The order matters. The first two steps compare the rows with the set's old data, so that
    // must not be overwritten yet. Closing gaps changes keys, so it comes after the steps that
    // look rows up by key.
    this.#readAsFieldsDo(this.selectedSet);
    this.#bringDetails(this.selectedSet);
    this.#closeRows(removed);
    this.selectedSet.set({ data: this.#writtenItems() });
    this.#saveSets();
  }

  /** What was entered counts as when it is typed into its field. A text that the field's list has stays one. */
  #readAsFieldsDo({ data }: SetRow): void {
    // Old values are compared as texts, with null as "". A row whose text equals the stored value
    // was not entered now and is left alone.
    const before = new Map(data.map(({ k, v }) => [k, String(v ?? "")]));
    const entered = this.entries.source.records.filter(
      ({ k, v }) => typeof v === "string" && v !== before.get(k),
    );
    const spell = ownSpelling(entered.flatMap(({ k, v }) => (this.#isNumberField(k) ? String(v) : [])));
    for (const row of entered) {
      const entry = entryOfText(row.k, String(row.v), this.template, spell);
      if (!entry) continue;
      const { k, v } = entry;
      if (k !== row.k) this.#chooseButton(row, entry);
      else if (typeof v !== "number" || !row.forceString)
        row.set({ v, forceString: rowOf(entry, this.#isNumberField(k)).forceString });
    }
  }

  /** The row becomes that of the button, in the place of any other one of its group. */
  #chooseButton(row: EntryRow, { k, v }: DataEntry): void {
    const { source } = this.entries;
    const group = findFirstPageComponent(this.template.pages, removeKeyIndices(row.k));
    // Limits the removal to the same row of a list: "t.2.b" gives "t.2.", and a key without a dot
    // gives an empty prefix.
    const place = k.slice(0, k.lastIndexOf(".") + 1);
    const buttons = group && radioButtons(group)?.map(({ key }) => place + key);
    source.remove(source.records.filter((other) => buttons?.includes(other.k)));
    row.set({ k, v });
  }

  #bringDetails({ data }: SetRow): void {
    const { source } = this.entries;
    const rows = new Map(source.records.map((row) => [row.k, row]));
    source.batch(() => {
      // The written items are computed once, before the loop changes rows. A null means that the
      // detail goes; other values update the row with that key or add one.
      for (const [k, v] of followingDetails(data, this.#writtenItems(), this.template)) {
        const row = rows.get(k);
        const next = rowOf({ k, v }, this.#isNumberField(k));
        if (v === null) source.remove(row ?? []);
        else if (row) row.set({ v, forceString: next.forceString });
        else source.add(next);
      }
    });
  }

  /** A row is gone with its last value, and those behind it move up: new documents would have an empty one there. */
  #closeRows(removed: readonly EntryRow[]): void {
    const { source } = this.entries;
    const isLeft = (row: string) => source.records.some(({ k }) => k.startsWith(row));
    // With "t.1.c" removed, the row "t.1." is gone only if no key starts with it any more; a
    // remaining "t.1.d" keeps it. Once it is gone, "t.2.c" becomes "t.1.c".
    const gone = new Set(removed.flatMap(({ k }) => rowsOf(k)).filter((row) => !isLeft(row)));
    const { data } = withoutRows({ data: source.records.map(({ k }) => ({ k })), files: [] }, [...gone]);
    // New keys are matched to records by position. This relies on withoutRows keeping number and
    // order of the entries, and rows that are gone have none left to drop.
    source.batch(() => data.forEach(({ k }, at) => void source.records[at].set({ k })));
  }

  #writtenItems(): DataEntry[] {
    // filter() makes a new array, so sorting leaves the source's own order untouched.
    const rows = this.entries.source.records.filter(({ k }) => k).sort((a, b) => compareDataKeys(a.k, b.k));
    return rows.map((row) => ({ k: row.k, v: valueToStore(row, this.#isNumberField(row.k)) }));
  }

  #freeName(wanted?: string): string {
    const names = this.sets.source.records.map(({ name }) => ({ name }));
    // The wanted name goes last, behind the existing ones, so its result is at index names.length:
    // with three sets, at 3.
    return nameDataSets([...names, { name: wanted }])[names.length].name;
  }

  #nameError(name: unknown, set: SetRow): string | undefined {
    // The set itself is left out, so that confirming an unchanged name is no error.
    const isTaken = this.sets.source.records.some((other) => other !== set && other.name === name);
    return isTaken ? "Another set has this name." : undefined;
  }

  #nameOfRepeated(schemaKey: string): string {
    const name = this.template.translateKeyToName(schemaKey);
    const offered = this.#fields.find(({ key }) => key === schemaKey);
    // A translation equal to the key means that no name was found; the label from the field list
    // then stands in, if there is one.
    return name === schemaKey && offered ? offered.description : name;
  }

  #isNumberField(dataKey: string): boolean {
    const schemaKey = removeKeyIndices(dataKey);
    // The type is looked up without row numbers, so all rows of a field agree. An unknown key
    // counts as no number field.
    return this.template.keyMap.find(({ key }) => key === schemaKey)?.type === "number";
  }

  #saveSets(): void {
    this.template.set({ defaultData: this.#written(), dirty: true });
  }

  #written(): DataSet[] {
    return this.sets.source.records.map(({ name, data }) => ({ name, data }));
  }
}

function entryColumns(template: Template): ColumnSettings<EntryRow>[] {
  return [
    textColumn({
      dataIndex: "k",
      text: "Field",
      width: 150,
      editor: { allowBlank: false, ariaLabel: "Field" },
      render: (_, { k }) => (k.includes(".") ? drawRows(k) : template.nameOfField(k)),
      // Typing 4 for "t.0.s.1.c" gives "t.0.s.4.c": only the innermost row changes. In a key
      // without rows a number changes nothing, and other text becomes the key itself.
      changes: (typed, { k }) => ({ k: keyInRow(String(typed), k) }),
      cellTip: (_, { k }) => k,
    }),
    textColumn({
      dataIndex: "v",
      text: "Value",
      flex: 1,
      minWidth: 120,
      cellWrap: true,
      emptyCellText: "Input default value",
      editor: { ariaLabel: "Value" },
    }),
    checkColumn({ dataIndex: "forceString", text: "Save as Text", width: 110 }),
  ];
}

/** The rows that a key lies in: its group names the field. */
function drawRows(key: string): ReactNode {
  // Row numbers stand at the odd places: "t.0.s.1.c" is drawn as "0 - 1". Anything but digits
  // there shows as "Bad Index".
  const rows = key.split(".").filter((_, place) => place % 2 === 1);
  return rows.map((row, level) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a level is known by nothing but its depth
    <Fragment key={level}>
      {level > 0 && " - "}
      {/^\d+$/.test(row) ? Number(row) : <span className="formula-wrong">Bad Index</span>}
    </Fragment>
  ));
}
