import { when } from "mobx";
import { Data } from "../../../base/reference/Data";
import { findPageComponents, firstOf } from "../../../base/templates/findPageComponents";
import { itemsOfRows, type Row } from "../../../base/templates/itemsOfRows";
import type { ListBinding } from "../../../base/templates/KeyMapRow";
import { NAME } from "../../../base/templates/namesOrValues";
import type { StoredItem } from "../../../base/templates/StoredItem";
import type { TranslatedItems } from "../../../base/templates/translateItems";
import { walkPages } from "../../../base/templates/walkPages";
import { html } from "../../../base/text/html";
import { removeKeyIndices, transferKey } from "../../../base/text/strings";
import { isUnanswered, RequestError } from "../../../base/transfer/http";
import { groupBy } from "../../../base/values/groupBy";
import { isBlank } from "../../../base/values/isEmpty";
import { onceFor } from "../../../base/values/onceFor";
import { app } from "../../../core/app";
import { Account } from "../../../core/session/Account";
import { Config } from "../../../core/settings/Config";
import { DataViewLists } from "../../../data/dataViews/DataViewLists";
import type { List } from "../../../data/lists/List";
import { Lists } from "../../../data/lists/Lists";
import { ResourceService } from "../../../data/resources/ResourceService";
import type { Component } from "../../../ui/Component";
import type { BaseField } from "../../../ui/fields/BaseField";
import { ComboBox } from "../../../ui/fields/ComboBox";
import type { ListItem } from "../../../ui/fields/lists/items";
import { UI } from "../../../ui/UI";
import { TableColumn } from "../../controls/tables/columns/TableColumn";
import type { OpenForm } from "../OpenForm";
import { checkDataKeys, dataKeysOf, documentKeysIn, itemsOfDocument } from "./dataListItems";
import { forgetItem, readItem, writeItem } from "./storedItems";

/** A field that chooses from the document's own rows by a value. */
interface Chooser {
  field: string;
  /** The keys that give the names and the values. */
  text: string;
  value: string;
}

/** What fields get of a company's list, and the items that it was made of. */
interface UserItems extends TranslatedItems {
  stored: readonly StoredItem[];
  saveFilterValue: boolean;
}

const referencesOf = onceFor((lists: readonly ListBinding[]) => groupBy(lists, ({ key }) => key));
const builtInLists = new Map<string, readonly ListItem[]>();

/** Gives the list fields of a form their lists: the company's, built-in ones, those of data views and the document's. */
export class ComboLists {
  /** Lists are fetched while a form is open: what comes into them is offered until this is called. */
  readonly stop = Lists.events.on("change", () => this.#offerNews());

  readonly #userItems = new Map<string, UserItems>();
  readonly #dataViewItems = new Map<string, { rows: readonly Row[]; items: readonly ListItem[] }>();
  readonly #documentItems = new Map<string, { readAt: number; items: readonly ListItem[] }>();

  #choosersByName: ReadonlyMap<string, readonly Chooser[]> | undefined;

  constructor(readonly form: OpenForm) {}

  /** Chooses a field's list, before the field gets its value. */
  initCombo(combo: ComboBox): void {
    // A rule can open what only its template locks.
    const isLocked = this.form.isReadOnly || combo.isLocked("readOnly");
    combo.set({ refusesUnlisted: true, ...(isLocked && { forceSelection: false }) });
    const reference = this.#referenceOf(combo);
    if (reference?.type === "user") this.#offerUserList(combo, reference);
    else if (reference?.type === "default") {
      if (!isLocked) combo.set({ items: builtInItems(reference.listId) });
    } else if (reference?.type === "dataview") this.#offerDataView(combo, reference, isLocked);
    else if (dataKeysOf(combo).text) this.#offerDocument(combo);
  }

  /** Notifies the designer of a column whose list is set up wrongly. */
  initListColumn(column: Component): void {
    if (this.form.mode !== "design") return;
    const editor = column.get("editor") as Row | undefined;
    if (this.#referenceOf(column)?.type !== "dataview") return;
    checkDataKeys({ text: editor?.dataListT as string, value: editor?.dataListV as string }, column);
  }

  /** Loads the lists of data views that the form's fields offer. Fields cope with a list that doesn't come. */
  async loadDataViewLists(): Promise<void> {
    const { keyMap, pages } = this.form.template;
    const references = keyMap.filter(({ listReference }) => listReference?.type === "dataview");
    if (references.length === 0 || !Account.isLoggedIn()) return;
    const components = findPageComponents(
      pages,
      references.map(({ key }) => key),
    );
    const listIds = references.flatMap(({ key, listReference }) => {
      const component = firstOf(components.get(key));
      const isLookup = component?.isLookup ?? component?.editor?.isLookup;
      return component && !isLookup && listReference ? [listReference.listId] : [];
    });
    try {
      await DataViewLists.getAvailableLists();
      await DataViewLists.loadLists([...new Set(listIds)]);
    } catch {
      // Each field says itself that it has no list.
    }
  }

  /** Stores what belongs to a chosen item beside its value: the text shown, the filter value, custom fields. */
  writeSubKeys(combo: Component, dataKey: string, value: unknown): void {
    if (!(combo instanceof ComboBox)) forgetItem(this.form, dataKey);
    else if (combo.isLoading && !combo.get("isLookup")) {
      const stop = combo.on("initValueUpdate", () => {
        stop();
        this.form.changes.during(() => writeItem(this.form, combo, dataKey, value));
      });
    } else writeItem(this.form, combo, dataKey, value);
  }

  /** Where one of the document's own rows is chosen by a value, its new name is shown there, too. */
  followNames(changed: readonly string[]): void {
    this.#choosersByName ??= groupBy(choosersIn(this.form), ({ text }) => text);
    if (this.form.isReadOnly || !this.#choosersByName.size) return;
    for (const key of new Set(changed))
      for (const chooser of this.#choosersByName.get(removeKeyIndices(key)) ?? [])
        this.#followName(key, chooser);
  }

  /** Brings a list up to date before the user chooses from it. */
  onComboFocus(combo: ComboBox): void {
    const { type, listId } = this.#referenceOf(combo) ?? {};
    const rows = type === "dataview" && !combo.get("isLookup") && DataViewLists.find(listId)?.items;
    if (rows) combo.set({ items: this.#itemsOf(combo, rows) });
    if (combo.get("refreshDataListOnFocus"))
      combo.set({
        items: itemsOfDocument(
          this.form,
          documentKeysIn(this.form, (name) => combo.get(name)),
        ),
      });
    if (combo.get("filterUnique")) this.#leaveOutChosen(combo);
  }

  /** What a company's list lacks, a colleague may have entered there since the document was opened. */
  onLeave(field: BaseField): void {
    const isRefused = field instanceof ComboBox && field.openText !== undefined;
    if (isRefused && this.#referenceOf(field)?.type === "user") void ResourceService.fetchLists();
  }

  /** The value has stayed, and what is stored beside it follows the item that it stands for now. */
  onItemChange(combo: ComboBox, dataKey = "", value?: unknown): void {
    const isStored = !isBlank(value) && this.form.document.getValue(dataKey) === value;
    if (!isStored || this.form.isReadOnly) return;
    this.form.changes.during(() => {
      this.writeSubKeys(combo, dataKey, value);
      this.form.repeaters.show(dataKey, value);
    });
  }

  /** Lets the user choose from the rows of the data view itself. */
  async onAdvancedSearchClicked(combo: ComboBox): Promise<void> {
    const reference = this.#referenceOf(combo);
    const dataViewList = reference && DataViewLists.find(reference.listId);
    const { text, value: selectionKey = text } = dataKeysOf(combo);
    if (reference?.type !== "dataview" || !dataViewList || !selectionKey) return;

    const before = combo.chosen;
    const answer = await (this.form.panel ?? this.form.host)?.open("vexo-dataview-list", {
      dataViewList,
      isMultiSelect: combo.multiSelect,
      selection: before,
      selectionKey,
    });
    if (!answer || combo.isDestroyed) return;
    const { rows, missing } = answer;
    const items: readonly ListItem[] = itemsOfRows(rows, dataKeysOf(combo), this.customFieldsOf(combo));
    if (combo.get("isLookup"))
      combo.set({ items: [...items, ...missing.flatMap((value) => combo.itemOf(value) ?? [])] });
    const found = new Map(items.map((item) => [String(combo.itemValue(item)), item]));
    const kept = before.filter((value) => missing.includes(value) || found.delete(String(value)));
    combo.setValue(combo.multiSelect ? [...kept, ...found.values()] : (items[0] ?? kept[0]));
    combo.fire("dataViewListValueUpdate", combo.getValue());
  }

  /** The names of the fields that a field's list declares for its items. */
  customFieldsOf(combo: ComboBox): string[] {
    const list = this.form.template.getListByComponentItemId(itemIdOf(combo));
    return (list?.customFields ?? []).map(({ name }) => name);
  }

  /** @param key where the new name stands */
  #followName(key: string, { field, value }: Chooser): void {
    const { document, fields, repeaters, values } = this.form;
    const [name, id] = [document.getValue(key), document.getValue(transferKey(key, value))];
    const isOnlyOne = document.getRecords(value).filter(({ v }) => v === id).length === 1;
    if (isBlank(name) || isBlank(id) || !isOnlyOne) return;
    for (const { k } of document.getRecords(field).filter(({ v }) => v === id)) {
      values.setValue(`${k}-display`, name, true);
      const combo = fields.getField(k);
      combo?.silently(() => combo.set({ value: readItem(this.form, combo, k, id) }));
      repeaters.show(k, id);
    }
  }

  #referenceOf(combo: Component): ListBinding | undefined {
    const itemId = itemIdOf(combo);
    const property = combo.get("listProperty") ?? null;
    const references = referencesOf(this.form.template.lists).get(itemId);
    return references?.find((list) => (list.property ?? null) === property);
  }

  #offerUserList(combo: ComboBox, { listId }: ListBinding): void {
    const list = Lists.findBy("listId", listId);
    if (!list) {
      UI.ghostMsg(html`Cannot find list "${String(combo.get("list") ?? "")}"`);
      combo.set({ valueField: "v" }); // a stored value shows the text that was stored with it
      return;
    }
    const { stored, storesTexts, ...offered } = this.#userItemsOf(
      list,
      Boolean(combo.get("filterUniqueItems")),
    );
    // The list may have had short values when these were chosen.
    const hasNames = storesTexts || Boolean(combo.get("proposedName")) || this.#areNamesStored(combo);
    const settings = { ...offered, ...(hasNames && { valueField: "v" }) };
    if (combo.isReady) combo.replaceList(settings);
    else combo.set(settings);
  }

  /** A list that is open changes only when it closes: a press would hit another item than it was aimed at. */
  #offerNews(): void {
    for (const combo of this.form.componentsOf(ComboBox)) {
      const reference = this.#referenceOf(combo);
      if (reference?.type !== "user" || !Lists.findBy("listId", reference.listId)) continue;
      const offer = () => {
        this.#offerUserList(combo, reference);
        const column = combo.get("column");
        if (column instanceof TableColumn) column.listChanged();
      };
      when(() => !combo.isExpanded, offer, { signal: combo.ended });
    }
  }

  /** All fields share them. */
  #userItemsOf(list: List, isUnique: boolean): UserItems {
    const memory = `${list.listId} ${isUnique}`;
    const known = this.#userItems.get(memory);
    if (known?.stored === list.items) return known;
    const items = {
      ...list.getTranslatedItems(Config.locale, isUnique),
      stored: list.items,
      saveFilterValue: list.hasFilterField(),
    };
    this.#userItems.set(memory, items);
    return items;
  }

  /** Whether the document has the name of what was chosen beside its value, or beside one of several. */
  #areNamesStored({ dataKey = "", multiSelect }: ComboBox): boolean {
    const { document, repeaters } = this.form;
    const key = repeaters.toSource(dataKey);
    if (!multiSelect) return document.getRecords(key + NAME).length > 0;
    return document.getRecords(key).some(({ k }) => k.endsWith(NAME));
  }

  #offerDataView(combo: ComboBox, { listId }: ListBinding, isLocked: boolean): void {
    if (this.form.mode === "design" && !checkDataKeys(dataKeysOf(combo), combo)) return;
    combo.set(this.#dataListSettings(combo));
    const isLookup = Boolean(combo.get("isLookup"));
    combo.set({ hasAdvancedSearch: Boolean(combo.get("showAdvancedSearch")) });
    if (isLocked) return;
    void (isLookup ? this.#checkLookup(combo, listId) : this.#loadDataView(combo, listId));
  }

  #offerDocument(combo: ComboBox): void {
    combo.set({
      ...this.#dataListSettings(combo),
      refreshDataListOnFocus: true,
      items: this.#documentItemsOf(combo),
    });
  }

  /** The fields of all rows begin with the same list. Each reads its own when it gets the focus. */
  #documentItemsOf(combo: ComboBox): readonly ListItem[] {
    const { changes } = this.form;
    const keys = documentKeysIn(this.form, (name) => combo.get(name));
    const memory = JSON.stringify(keys);
    const known = this.#documentItems.get(memory);
    if (known?.readAt === changes.count) return known.items;
    const items = itemsOfDocument(this.form, keys);
    this.#documentItems.set(memory, { readAt: changes.count, items });
    return items;
  }

  #dataListSettings(combo: ComboBox): Row {
    const { value, filter } = dataKeysOf(combo);
    return { saveFilterValue: Boolean(filter), ...(value && { valueField: "v" }) };
  }

  /** A lookup field gets its items only from the search, but needs the data view for it. */
  async #checkLookup(combo: ComboBox, listId: string): Promise<void> {
    if (Account.isLoggedIn()) await DataViewLists.ensureStoreKeepsId(listId).catch(() => undefined);
    if (combo.isDestroyed) return;
    const isKnown = DataViewLists.find(listId) !== undefined;
    combo.set({ lacksList: !isKnown });
    if (!isKnown && !DataViewLists.isLoaded)
      app.once("serverback", () => this.#checkLookup(combo, listId), combo.ended);
  }

  /** A list that is on the device is there at once: a paste into a new cell editor can't wait for it. */
  async #loadDataView(combo: ComboBox, listId: string): Promise<void> {
    const loaded = DataViewLists.find(listId)?.items;
    if (loaded) {
      combo.set({ items: this.#itemsOf(combo, loaded), lacksList: false });
      return;
    }
    combo.set({ isLoading: true });
    let rows: readonly Row[] = [];
    let lacksList = false;
    try {
      rows = await rowsOf(listId);
    } catch (error) {
      lacksList = combo.forceSelection;
      if (mayStillCome(error)) app.once("serverback", () => this.#loadDataView(combo, listId), combo.ended);
    }
    if (combo.isDestroyed) return;
    combo.set({ isLoading: false, items: this.#itemsOf(combo, rows), lacksList });
    combo.fire("initValueUpdate");
  }

  /** The fields of all rows of a repeated part share one list. */
  #itemsOf(combo: ComboBox, rows: readonly Row[]): readonly ListItem[] {
    const known = this.#dataViewItems.get(itemIdOf(combo));
    if (known?.rows === rows) return known.items;
    const items = itemsOfRows(rows, dataKeysOf(combo), this.customFieldsOf(combo));
    if (this.form.mode !== "design") this.#dataViewItems.set(itemIdOf(combo), { rows, items });
    return items;
  }

  /** Leaves out what is chosen in another row under the same parent. */
  #leaveOutChosen(combo: ComboBox): void {
    const { dataKey = "" } = combo;
    const parent = dataKey.split(".").slice(0, -2).join(".");
    const others = this.form.document
      .getRecords(removeKeyIndices(dataKey))
      .filter(({ k }) => k !== dataKey && k.startsWith(parent));
    const chosen = new Set(others.map(({ v }) => v));
    combo.set({ itemFilter: (item: ListItem) => !chosen.has(combo.itemValue(item)) });
  }
}

function choosersIn(form: OpenForm): Chooser[] {
  const { pages, lists } = form.template;
  const bound = new Set(lists.map(({ key }) => key));
  return walkPages(pages, (component, _path, _names, field) => {
    const { text, value } = documentKeysIn(form, (name) => component.editor?.[name] ?? component[name]);
    return field && text && value && !bound.has(component.itemId ?? "") ? { field, text, value } : undefined;
  });
}

/** Who works without a session isn't asked to sign in for a list. */
async function rowsOf(listId: string): Promise<readonly Row[]> {
  if (!DataViewLists.isListLoaded(listId) && !Account.isLoggedIn()) throw new Error("Not signed in.");
  return DataViewLists.getListItems(listId);
}

/** Whether a list is missing for want of an answer: with a connection it may come. */
function mayStillCome(error: unknown): boolean {
  return error instanceof RequestError ? isUnanswered(error) : !DataViewLists.isLoaded;
}

/** The id that the template knows the component by, also in a row that was added. */
function itemIdOf(component: Component): string {
  return String(component.get("initialItemId") ?? component.itemId);
}

/** The items of a built-in list. The first one is empty, to choose nothing. */
function builtInItems(listId: string): readonly ListItem[] {
  const known = builtInLists.get(listId);
  if (known) return known;
  const items = Object.hasOwn(Data, listId) ? [{ t: "" }, ...(Data[listId] as readonly ListItem[])] : [];
  builtInLists.set(listId, items);
  return items;
}
