import { action, compareStructural, computed, observableRef, reaction } from "mobx";
import { Delay } from "../../base/dates/Delay";
import { whenPageHides } from "../../base/page/whenPageHides";
import type { StoredItem } from "../../base/templates/StoredItem";
import { html } from "../../base/text/html";
import { isSameData } from "../../base/values/isSameData";
import { type LanguageSelection, localeMenu } from "../../data/languages/localeMenu";
import type { List } from "../../data/lists/List";
import type { ListItem } from "../../data/lists/ListItem";
import { Lists } from "../../data/lists/Lists";
import { copyListToClipboard } from "../../data/lists/listText";
import { customValueIndex } from "../../forms/customFields/customValues";
import type { CellChange } from "../../ui/grid/editing/CellChange";
import { GridModel } from "../../ui/grid/GridModel";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import type { MenuEntry } from "../../ui/menus/MenuEntry";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { ItemTree } from "./ItemTree";
import { type ItemLayout, itemColumns } from "./itemColumns";
import { appliesAt, filledRows, flattenItems, readPastedRows, serializeItems } from "./itemRows";

const SAVE_DELAY = 300;

/** Edits the items of one list as a tree, and writes them back into that list when the changes pause. */
export class ListItemsController extends ViewController<List> {
  /** Distinguishes this editor from the one before, which may have shown the same list. */
  readonly key = crypto.randomUUID();
  readonly list = this.inputs;
  readonly mayEdit = Boolean(this.inherited("userCanEditLists"));
  /** Items can be added, moved, renamed and removed. */
  readonly isArranged = this.mayEdit && !this.list.isPopulated;
  readonly tree: ItemTree;
  readonly grid: GridModel<ListItem>;
  @observableRef accessor trMenuSelection: LanguageSelection;

  /** The list's items as they were loaded or last saved here. */
  #storedItems = this.list.items;
  /** The server's version that the tree started from. */
  readonly #loadedVersion = this.list.lastChange;
  /** What the tree gave when it was loaded or last saved. Stored items can differ from it without any edit: untrimmed texts, no ids. */
  #lastSaved: () => StoredItem[];
  readonly #saving = new Delay();

  constructor(list: List, parent?: AnyController) {
    super(list, parent);
    const { rows, languages } = flattenItems(list.items);
    this.#lastSaved = () => serializeItems(rows, languages, list.customFields).items;
    this.trMenuSelection = Object.fromEntries(languages.map((code) => [code, true]));
    this.tree = new ItemTree(rows);
    this.#endLevel(undefined);
    if (list.itemListId && this.mayEdit) list.set({ valueField: true });
    this.grid = this.#createGrid();

    reaction(
      () => this.#layout,
      (layout) => this.grid.setColumns(itemColumns(layout, this)),
      { signal: this.ended },
    );
    const keepTyped = () => {
      this.grid.editing.flush();
      this.#saveWaiting();
    };
    whenPageHides(keepTyped, { first: true, until: this.ended });
    this.whenEnded(() => this.savePending());
  }

  /** Whether the list has got other items from elsewhere, or is filled in another way now. */
  get isOutdated(): boolean {
    return !this.#holdsStored || this.isArranged !== (this.mayEdit && !this.list.isPopulated);
  }

  /** An upload is answered with the same items. */
  get #holdsStored(): boolean {
    return isSameData(this.list.items, this.#storedItems);
  }

  readonly translationsMenu = localeMenu(
    () => this.trMenuSelection,
    (selection) => {
      this.trMenuSelection = selection;
      this.#saveSoon();
    },
  );

  menuFor = (item: ListItem): MenuEntry[] => {
    const { maxLevels } = this.list;
    const insert = (where: "above" | "below" | "nested") => () => {
      this.#editText(this.tree.insertAt(item, where));
      this.#saveSoon();
    };
    return [
      { text: "Insert Above", glyph: "arrow-up", run: insert("above") },
      { text: "Insert Below", glyph: "arrow-down", run: insert("below") },
      {
        text: "Insert Nested",
        glyph: "arrow-right",
        hidden: maxLevels > 0 && this.tree.levelOf(item) >= maxLevels,
        run: insert("nested"),
      },
      "-",
      { text: "Remove", glyph: "trash-can", run: () => this.remove(item) },
    ];
  };

  remove = (item: ListItem) => {
    const parent = this.tree.parentOf(item);
    this.tree.remove(item);
    this.#endLevel(parent);
    this.#saveSoon();
  };

  copyToClipboard = async () => {
    const text = copyListToClipboard(filledRows(this.tree.toRows()), this.#valueColumns);
    try {
      await navigator.clipboard.writeText(text);
    } catch {
      return UI.ghostMsg("Could not copy.");
    }
    await UI.alert("Copied to Clipboard", "Now paste directly to excel.");
  };

  importFromClipboard = async () => {
    const { button, text } = await UI.messageBox({
      title: "Import Data to List",
      message: "Please paste below.<br>Supports pasting from Excel and CSV.<br><br>",
      buttons: { cancel: "Cancel", ok: "OK" },
      buttonCls: { ok: "primary" },
      input: "",
      multiline: true,
      width: 560,
    });
    if (button === "ok") this.importText(text);
  };

  importText(text: string): void {
    const dataIndexes = this.#valueColumns.map(({ dataIndex }) => dataIndex);
    const rows = readPastedRows(text, dataIndexes, this.list.customFields);
    if (!rows.length) return;
    this.tree.append(rows);
    this.#saveSoon();
  }

  showHistory = () => this.open("vexo-list-history", { listId: this.list.listId ?? "" });

  /** Saves at once what is being typed, and what waits for the pause. */
  savePending(): void {
    this.grid.editing.complete();
    this.#saveWaiting();
  }

  #saveWaiting(): void {
    if (this.#saving.isPending) this.#saveList();
  }

  #createGrid(): GridModel<ListItem> {
    const { tree, isArranged } = this;
    const grid = new GridModel<ListItem>({
      source: tree,
      columns: itemColumns(this.#layout, this),
      selection: new RowSelection<ListItem>({ mode: "multi" }),
      readOnly: !this.mayEdit,
      completesOnPick: true,
      afterEnter: ({ record }) => this.#goToNew(record),
      treeLines: true,
      columnLines: true,
      dragsRows: isArranged,
      takesRows: isArranged,
      holdsRows: (item) => !tree.isLeaf(item),
      emptyText: "No items.",
    });
    grid.events.on("beforeedit", (change) => this.#appliesTo(change));
    grid.events.on("expand", ({ record }) => this.#endLevel(record));
    grid.events.on("edit", ({ record }) => this.#changed([record]));
    grid.events.on("drop", ({ load }) => this.#changed(load.records as ListItem[]));
    return grid;
  }

  @computed({ equals: compareStructural }) get #layout(): ItemLayout {
    const { list } = this;
    return {
      hasValues: list.valueField || Boolean(list.itemListId),
      hasFilters: list.filterField || list.hasFilterField(),
      isArranged: this.isArranged,
      showsRemove: Boolean(this.inherited("isEditItems")),
      itemListId: list.itemListId,
      languages: this.#languages,
      customFields: list.customFields,
    };
  }

  get #languages(): string[] {
    return Object.keys(this.trMenuSelection).filter((code) => this.trMenuSelection[code]);
  }

  /** The columns that are copied and imported. */
  get #valueColumns(): { text: string; dataIndex: string }[] {
    return this.grid.columns.shown.flatMap(({ label, settings: { dataIndex } }) =>
      dataIndex ? [{ text: label, dataIndex }] : [],
    );
  }

  #appliesTo({ record, field }: CellChange<ListItem>): boolean {
    const custom = this.list.customFields.find(({ name }) => customValueIndex(name) === field);
    return !custom || appliesAt(custom, this.tree.levelOf(record));
  }

  #changed(items: readonly ListItem[]): void {
    for (const item of items) this.#endLevel(this.tree.parentOf(item));
    this.#saveSoon();
  }

  /** After a level's last item, Enter opens the row for the next one: a list is typed line by line. */
  #goToNew(item: ListItem): void {
    const { tree } = this;
    const next = tree.childrenOf(tree.parentOf(item))[tree.indexOf(item) + 1];
    if (next && tree.isTrailing(next)) this.#editText(next);
  }

  #editText(item: ListItem): void {
    const texts = this.grid.columns.find("t");
    if (texts) this.grid.editing.start(item, texts);
  }

  #endLevel(parent: ListItem | undefined): void {
    if (this.isArranged) this.tree.endWithEmptyRow(parent);
  }

  #saveSoon(): void {
    this.#saving.cancel();
    if (this.mayEdit) this.#saving.start(() => this.#saveList(), SAVE_DELAY);
  }

  @action
  #saveList(): void {
    this.#saving.cancel();
    const rows = this.tree.toRows();
    const { items, missing } = serializeItems(rows, this.#languages, this.list.customFields);
    if (missing.length) UI.ghostMsg(html`${missing.map((name) => `${name} is required.`)}`);
    if (compareStructural(items, this.#lastSaved())) return;
    this.#lastSaved = () => items;
    this.#store(items, !missing.length);
  }

  /** Until its first edit is stored, a synchronization may replace the list's items or take it off the device. */
  #store(items: StoredItem[], valid: boolean): void {
    const { list } = this;
    // With the newer time, the upload would silently undo what somebody else has changed.
    if (!this.#holdsStored) list.set({ lastChange: this.#loadedVersion });
    list.noteChange({ items: this.#storedItems });
    this.#storedItems = items;
    list.set({ items, valid }, "edit");
    if (list.listId && !Lists.findBy("listId", list.listId)) Lists.add(list.copy());
  }
}
