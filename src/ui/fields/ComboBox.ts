import { observable, runInAction, when } from "mobx";
import { Delay } from "../../base/dates/Delay";
import { shownText } from "../../base/numbers/numberFormat";
import { isBlank } from "../../base/values/isEmpty";
import { registerType, type Settings, settings } from "../Component";
import { isMobile, KEYBOARD_TIME } from "./device";
import { type LookupEvents, LookupField } from "./LookupField";
import { comboSettings } from "./lists/comboSettings";
import {
  allOf,
  childrenOf,
  detailsOf,
  findItem,
  findOnlyWith,
  findSimilar,
  type ItemTest,
  type ListItem,
  likenessTo,
  nameOf,
  valueIn,
} from "./lists/items";
import { OpenList } from "./lists/OpenList";
import { OpenTree } from "./lists/OpenTree";

interface ComboEvents extends LookupEvents {
  /** False leaves the choice as it is. */
  beforeselect: [item: ListItem];
  select: [item: ListItem];
  /** The value has stayed, and stands for another item. */
  itemchange: [];
  /** A new filter leaves the choice out: it is about to go. */
  leftout: [];
  /** Among several choices, the user has taken one back. */
  deselect: [item: ListItem];
  /** False offers nothing for the text. */
  beforequery: [text: string];
  /** The list that the field was waiting for has come. */
  initValueUpdate: [];
  /** The user has chosen among the rows of a data view. */
  dataViewListValueUpdate: [value: unknown];
}

interface Choice {
  value: unknown;
  item?: ListItem;
}

/**
 * Picks from a list. It has no decorators: they would have each of its #private members turned into a WeakMap, and a form can have
 * a thousand such fields.
 */
export class ComboBox extends settings(comboSettings, LookupField) {
  declare readonly emits: ComboEvents;

  /** What is shown while the list is open. */
  list: OpenList | undefined;
  /** The items that values were chosen or given as: others in the list can have the same values. */
  readonly #items = observable.map<unknown, ListItem>({}, { deep: false });
  /** What was copied from cells, by its text. The list can have given it another name since. */
  readonly copied = new Map<string, ListItem>();
  readonly #typing = new Delay();
  /** What was looked up last. */
  #question: { text: string } | undefined;
  /** What was typed where only the list counts, before the list was there. */
  #earlyText: string | undefined;
  /** What the field held when typing began, by its texts: a letter too many and its removal change nothing. */
  #typedOver: ReadonlyMap<string, Choice> | undefined;
  /** What filters have taken out of the field, until something else is chosen. */
  #lostItem: ListItem | undefined;
  /** The items that the value stood for when it was loaded or saved. */
  #originalItems: readonly ListItem[] = [];
  #isTyping = false;
  /** On phones, the field has just got the focus, and its list is about to open. */
  readonly #arrival = new Delay();

  override init(): void {
    super.init();
    this.#selectOnlyItem(true);
  }

  /** What an empty field shows. */
  get placeholder(): string | undefined {
    return this.isTypedInCell || (this.isLookup && this.isReadOnly) ? undefined : this.emptyText;
  }

  /** All items, before any filter. */
  get allItems(): readonly ListItem[] {
    return this.store ? (this.store.shown ?? this.store.records) : this.items;
  }

  /** The items that can be chosen now, in a tree those of its first level. */
  get offeredItems(): readonly ListItem[] {
    return this.allItems.filter((item) => this.isOffered(item));
  }

  get hasFilters(): boolean {
    return this.multiSelect || !isBlank(this.filterValue) || this.itemFilter !== undefined;
  }

  isOffered(item: ListItem): boolean {
    // The empty item stands for no choice. Among several choices it would be one.
    if (this.multiSelect && !this.itemText(item)) return false;
    return this.isInPart(item, this.filterValue) && (this.itemFilter?.(item) ?? true);
  }

  /** Whether an item is in the part of the list that a filter value leaves. */
  isInPart(item: ListItem, filterValue: unknown): boolean {
    // Formulas give numbers where lists have texts.
    return isBlank(filterValue) || String(valueIn(item, this.filterField)) === String(filterValue);
  }

  override get takesNames(): boolean {
    return true;
  }

  override get isDisabled(): boolean {
    return this.lacksList || super.isDisabled;
  }

  get isListLoading(): boolean {
    return this.isLoading || (this.store?.isLoading ?? false);
  }

  /** The chosen values: one at most, unless several can be chosen. */
  get chosen(): readonly unknown[] {
    return this.chosenIn(this.value);
  }

  /** The item that a value of this field stands for: the one that was chosen, else one that is offered. */
  itemOf(value: unknown): ListItem | undefined {
    const item = this.#items.get(value);
    return item ? this.inList(item) : this.findRecordByValue(value);
  }

  /** From now on, the item's value stands for this item. Without one, the list says what a value stands for. */
  hold(item: ListItem | undefined): void {
    runInAction(() => {
      if (!item || !this.multiSelect) this.#items.clear();
      if (item) this.#items.set(this.itemValue(item), item);
    });
  }

  /** Whether a value stands for an item of which documents store all this beside it. */
  protected holds(value: unknown, details: ReadonlyMap<string, unknown>): boolean {
    const item = this.#items.get(value);
    const own = item && detailsOf(item, this.displayField);
    return own !== undefined && [...details].every(([end, detail]) => own.get(end) === detail);
  }

  /**
   * The list's own item for one that was given or chosen, also after the list has been loaded anew. Where the list has
   * renamed it, it stays what it was: documents keep the name that was chosen, until somebody chooses the new one.
   */
  inList(item: ListItem): ListItem {
    const own = this.findRecordByValue(this.itemValue(item), likenessTo(item, this.displayField));
    const name = nameOf(item, this.displayField);
    return own && (name === undefined || name === nameOf(own, this.displayField)) ? own : item;
  }

  /** Takes a newer state of the list. What was chosen keeps its name, and a text that was refused can be in the list by now. */
  replaceList(settings: Readonly<Settings>): void {
    if (settings.items === this.items) return;
    const items = this.chosen.map((value) => this.itemOf(value));
    this.set(settings);
    for (const item of items) if (item) this.hold(item);
    if (this.typedText) this.#checkAgain(this.typedText);
  }

  /** Where several items have the value, the wishes decide, and then what is offered. */
  findRecordByValue(value: unknown, wishes: Iterable<ItemTest> = []): ListItem | undefined {
    if (isBlank(value)) return undefined;
    const name = this.valueField || this.displayField;
    const find = (one: unknown) => findItem(this.allItems, name, one, this.#orOffered(wishes));
    // Formulas give numbers where lists have texts.
    return find(value) ?? (typeof value === "number" ? find(String(value)) : undefined);
  }

  /** The item of exactly this text, if it can be chosen now. */
  findRecordByDisplay(text: string): ListItem | undefined {
    const item =
      findItem(this.allItems, this.displayField, text, this.#textWishes()) ?? this.copied.get(text);
    return item && this.#isWanted(item) ? item : undefined;
  }

  /** The item that a text means although it isn't written quite so. A text that can be a value means itself. */
  findSimilar(text: string): ListItem | undefined {
    if (this.canBeValue(text)) return undefined;
    return findSimilar(this.allItems, this.displayField, text, this.#isWanted, this.#textWishes());
  }

  /** Reads an item's text. A search keeps the function, which reads no settings for thousands of items. */
  get itemText(): (item: ListItem) => string {
    const { displayField } = this;
    return (item) => String(valueIn(item, displayField) ?? "");
  }

  itemValue(item: ListItem): unknown {
    return valueIn(item, this.valueField || this.displayField);
  }

  /** The text for a value: its item's, else the value itself. */
  textOf(value: unknown): string {
    const item = this.itemOf(value);
    return (item && this.itemText(item)) || shownText(value);
  }

  /**
   * The text for a value that a document holds, and for the name that it has beside that. Documents have names in the language
   * that their template was made in. Where there is none, and several items have the value, the wishes decide.
   */
  textOfStored(value: unknown, name: unknown, wishes?: Iterable<ItemTest>): string {
    if (!isBlank(name) && !this.get("translated")) return String(name);
    const item = isBlank(name)
      ? this.findRecordByValue(value, wishes)
      : this.inList(this.storedItem(value, name));
    return item ? this.itemText(item) : shownText(value);
  }

  /** A value with what a document has beside it, as an item. */
  storedItem(value: unknown, name: unknown, details?: object): ListItem {
    const { displayField, valueField = displayField } = this;
    return { [displayField]: name ?? undefined, ...details, [valueField]: value };
  }

  isChosen(item: ListItem): boolean {
    const value = this.itemValue(item);
    return this.chosen.includes(value) && (this.itemOf(value) ?? item) === item;
  }

  /** The item that a typed text stands for rather than others that read alike: the one that the text replaces. */
  get ownItem(): ListItem | undefined {
    if (this.multiSelect) return undefined;
    return this.#typedOver ? [...this.#typedOver.values()][0]?.item : this.itemOf(this.value);
  }

  /** Whether the user can choose an item, or only look at what lies under it. */
  isChoosable(item: ListItem): boolean {
    return !this.isTreeCombo || this.allowParentSelection || !childrenOf(item).length;
  }

  /** The user chooses an item; where several can be chosen, a second time takes it back. */
  pick(item: ListItem): void {
    if (!this.isChoosable(item)) this.list?.toggle(item);
    else if (!this.isReadOnly && !this.isDisabled && this.fire("beforeselect", item)) this.#choose(item);
  }

  /** Chooses everything that the open list shows, on all its pages. */
  pickAll(): void {
    if (!this.multiSelect || this.isReadOnly || this.isDisabled) return;
    const items = (this.list?.allRows ?? []).map(({ item }) => item);
    const picked = items.filter(
      (item) => this.isChoosable(item) && !this.isChosen(item) && this.fire("beforeselect", item),
    );
    if (!picked.length) return;
    this.forgetText();
    const values = picked.map((item) => this.itemValue(item));
    this.setValue(this.valueWith([...new Set([...this.chosen, ...values])]));
  }

  override get isDirty(): boolean {
    const [item] = this.multiSelect ? [] : this.#originalItems;
    const original = item && this.inList(item);
    const isOther = original !== undefined && (this.itemOf(this.value) ?? original) !== original;
    return super.isDirty || (!this.isDisabled && isOther);
  }

  override commit(): void {
    super.commit();
    this.#originalItems = this.chosen.map((value) => this.itemOf(value)).filter((item) => item !== undefined);
  }

  override reset(): void {
    const items = this.#originalItems;
    if (this.multiSelect) for (const item of items) this.hold(item); // before the choices come back, which stand for them
    super.reset();
    if (!this.multiSelect && items[0]) this.#take(items[0]);
  }

  /** Shows another page of the list. What is looked up elsewhere comes page by page. */
  showPage(page: number): void {
    if (this.query) void this.#lookUp(this.#question?.text ?? "", page);
    else this.list?.goToPage(page);
  }

  /** The widest text that the field may have to show, as far as that is known without drawing. */
  override get widestText(): string {
    if (!this.growToLongestValue) return super.widestText;
    return allOf(this.allItems)
      .map((item) => this.itemText(item))
      .reduce((longest, text) => (text.length > longest.length ? text : longest), this.text);
  }

  /**
   * On phones, the list opens with the focus, once nothing moves any more: the tap ends where it began, and a window makes room
   * for the keyboard.
   */
  override enter(): void {
    if (isMobile && this.editable && this.opensWithKeyboard && !this.hasFocus) {
      const isInWindow = this.element?.closest("[role=dialog]");
      this.#arrival.start(() => this.hasFocus && this.#openAgain(), isInWindow ? KEYBOARD_TIME : 1);
    }
    super.enter();
  }

  /** Where only the list counts, nobody edits a part of a name. What is being typed, or to be mended, is no name yet. */
  override get holdsName(): boolean {
    return this.forceSelection && !this.multiSelect && this.isTypable && this.typedText === undefined;
  }

  /** A press on the input. On phones, where entering the field opens the list, it opens also when pressed again. */
  press(): void {
    const opens = this.triggerOnClick || (isMobile && this.opensWithKeyboard);
    const opensList = opens && !this.isExpanded && !this.isTypedInCell;
    // Where nothing can be typed, the whole field opens the list or the search.
    if (opensList || !this.editable || (this.isLookup && !this.isTypedInCell)) this.onTriggerClick();
  }

  /** One change: the open list would be searched for the old text, too. */
  override enterText(text: string): void {
    runInAction(() => {
      this.#typedOver ??= new Map(
        this.chosen.map((value) => [this.#shownText(value), { value, item: this.itemOf(value) }]),
      );
      this.#isTyping = true;
      super.enterText(text);
      if (this.typedText === text) this.#follow(text);
    });
  }

  #follow(text: string): void {
    if (this.forceSelection && this.isListLoading && !this.query) this.#checkLater(text);
    this.#typing.cancel();
    const delay = this.queryDelay ?? (this.query ? 500 : 0);
    if (delay) this.#typing.start(() => this.doQuery(this.queryIn(text)), delay);
    else this.doQuery(this.queryIn(text));
  }

  /** Offers what matches a text, or closes the list when nothing does. */
  doQuery(text: string): void {
    if (this.isDestroyed || !this.fire("beforequery", text)) return;
    const isEnough = text.trim() && text.length >= (this.minChars ?? (this.query ? 4 : 0));
    if (isEnough) {
      if (this.query) this.#lookUp(text);
      if (this.canExpand) this.#startList();
      this.list?.search(this.query ? "" : text, this.#highlightsBest);
    }
    if (!isEnough || !(this.list?.rows.length || this.isListLoading)) this.collapse();
    else if (this.canExpand) this.#showList();
  }

  override expand(): void {
    if (!this.canExpand) return;
    this.#startList();
    this.#showList();
  }

  #startList(): void {
    this.list = this.isTreeCombo ? new OpenTree(this, this.anyMatch) : new OpenList(this, this.anyMatch);
    this.list.start();
  }

  #showList(): void {
    this.makeRoom();
    super.expand();
  }

  override collapse(): void {
    this.#typing.cancel();
    super.collapse();
    this.list = undefined;
  }

  override get isPickerUsed(): boolean {
    return this.list?.isUsed ?? false;
  }

  protected override pickerKey(event: KeyboardEvent): boolean {
    const { list } = this;
    const steps = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    const isSpace = event.key === " " && !this.editable;
    if (steps) list?.move(steps);
    else if (event.key === "PageDown") list?.goTo(list.indexInView + 10);
    else if (event.key === "PageUp") list?.goTo(list.indexInView - 10);
    else if (this.isTreeCombo && event.key === "Home" && !event.shiftKey) list?.goTo(0);
    else if (this.isTreeCombo && event.key === "End" && !event.shiftKey) list?.goTo(list.rows.length);
    else if (event.key === "Enter" || (isSpace && !list?.takesBlank)) this.#pickHighlighted();
    else if (isSpace || this.isSearchKey(event)) list?.goToStart(event.key);
    else if (event.key === "a" && (event.ctrlKey || event.metaKey) && this.multiSelect && !this.typedText)
      this.pickAll();
    else if (event.key === "Tab") {
      const isMeant = list?.reachedBy === "keys" || (this.typedText && !this.takesAnyText);
      const item = this.selectOnTab && isMeant ? list?.highlighted : undefined;
      if (item && this.isChosen(item)) this.forgetText();
      else if (item) this.pick(item);
      this.collapse();
      return true;
    } else return super.pickerKey(event);
    return false;
  }

  protected override get canExpand(): boolean {
    return !this.#arrival.isPending && super.canExpand;
  }

  /** Whether the list opens when a phone shows its keyboard for the field. */
  protected get opensWithKeyboard(): boolean {
    return true;
  }

  /** Whether a typed text that the list doesn't have becomes a value when the field is left. */
  protected get takesAnyText(): boolean {
    return !this.forceSelection;
  }

  protected override get isTaken(): boolean {
    const isMeant = (text: string) => !this.findRecordByDisplay(text) && this.findSimilar(text);
    return super.isTaken && !(this.#isTyping && this.#textsIn(this.typedText ?? "").some(isMeant));
  }

  /** A text that is typed to its end may differ a little from that of the item which it means. */
  protected override finishTyping(): void {
    const wasTyping = this.#isTyping;
    this.#isTyping = false;
    if (wasTyping && this.typedText && this.forceSelection && !this.typedError)
      this.setValue(this.rawToValue(this.typedText));
    super.finishTyping();
  }

  /** Whether a text can be a value of its own, which the list doesn't have. */
  protected canBeValue(_text: string): boolean {
    return !this.forceSelection;
  }

  /** Whoever has typed enough of an item need not type it to its end. */
  protected itemMeantBy(text: string): ListItem | undefined {
    if (this.canBeValue(text)) return undefined;
    const { allItems, displayField, anyMatch } = this;
    return this.findSimilar(text) ?? findOnlyWith(allItems, displayField, text, this.#isWanted, anyMatch);
  }

  /** The part of a typed text that is looked for. */
  protected queryIn(text: string): string {
    return this.multiSelect ? (text.split(this.delimiter.trim()).at(-1) ?? "").trim() : text;
  }

  /** The chosen values in a value of this field, and the value that holds them. */
  protected chosenIn(value: unknown): readonly unknown[] {
    if (this.multiSelect) return Array.isArray(value) ? value : [];
    return isBlank(value) ? [] : [value];
  }

  protected valueWith(chosen: readonly unknown[]): unknown {
    return this.multiSelect ? chosen : (chosen[0] ?? null);
  }

  /** Values come plain, or as an item with their text: that is kept for lists that don't have it. */
  protected override readValue(given: unknown): unknown {
    if (!this.multiSelect) return isBlank(given) ? null : this.readChoice(given);
    const list = Array.isArray(given) ? given : isBlank(given) ? [] : [given];
    return list.map((choice) => this.readChoice(choice));
  }

  protected readChoice(given: unknown): unknown {
    if (typeof given !== "object" || given === null) return given;
    return this.#take(given as ListItem);
  }

  protected override valueToRaw(value: unknown): string {
    return this.textsToCheck(value).join(this.delimiter);
  }

  protected override textsToCheck(value: unknown): readonly string[] {
    return this.chosenIn(value).map((one) => this.#shownText(one));
  }

  /** Each part of what was typed back stands for the item that it stood for. */
  protected override readTyped(): unknown {
    return this.rawToValue(this.typedText ?? "");
  }

  /** A text of the list stands for its item. Another one is a value of its own, or leaves the choice as it is. */
  protected override rawToValue(text: string): unknown {
    if (!text.trim()) return this.valueWith([]);
    const choices = this.#textsIn(text).flatMap((part) => this.#choiceFor(part) ?? []);
    if (!this.multiSelect && !choices.length) return this.value;
    for (const { item } of choices) if (item) this.#take(item);
    return this.valueWith([...new Set(choices.map(({ value }) => value))]);
  }

  /** Where items have values of their own, only the texts of items stand for any, and the one that the field shows. */
  protected override readPasted(text: string): unknown {
    if (text && text === this.valueToRaw(this.value)) return this.value;
    const item = this.findRecordByDisplay(text) ?? this.findSimilar(text);
    if (item) return this.#take(item);
    const storesTexts = !this.valueField || this.valueField === this.displayField;
    return storesTexts && !this.forceSelection ? text : undefined;
  }

  protected override textError(text: string): string | undefined {
    const isRefused = this.refusesUnlisted || text === this.#earlyText;
    if (!isRefused || !text.trim() || this.#choiceFor(text)) return undefined;
    return this.isListLoading ? "The list is still loading." : "Not in the list";
  }

  protected override write(name: string, value: unknown): void {
    if (!this.isReady || name !== "filterValue") {
      super.write(name, value);
      return;
    }
    const isAtStart = value === this.filterValue || Boolean(this.inherited("isOpening"));
    const item = isAtStart ? undefined : this.itemOf(this.value);
    if (item) this.hold(item); // until a filter offers another one in its place
    super.write(name, value);
    this.#selectOnlyItem(isAtStart);
    const lost = this.#lostItem;
    if (lost && !isBlank(this.filterValue) && this.isOffered(lost)) this.setValue(this.#take(lost));
    if (item) this.whenListed(() => this.#followFilter(item));
  }

  /** Does work at once, or as soon as the list is there. */
  protected whenListed(work: () => void): void {
    if (this.isListLoading) when(() => !this.isListLoading, work, { signal: this.ended });
    else work();
  }

  /** A value that is given later stands for what the list offers then. */
  protected override valueChanged(): void {
    const chosen = new Set(this.chosen);
    runInAction(() => {
      for (const value of [...this.#items.keys()]) if (!chosen.has(value)) this.#items.delete(value);
    });
    this.#lostItem = undefined;
  }

  protected override forgetText(): void {
    super.forgetText();
    this.#typedOver = undefined;
  }

  readonly #isWanted = (item: ListItem) => this.isOffered(item) && this.isChoosable(item);

  /** Where several items read alike: one that can be chosen, and rather the one that the field holds. */
  *#textWishes(): Generator<ItemTest> {
    yield this.#isWanted;
    const { ownItem } = this;
    yield (item) => item === ownItem;
  }

  *#orOffered(wishes: Iterable<ItemTest>): Generator<ItemTest> {
    yield* wishes;
    yield (item) => this.isOffered(item);
  }

  /** Returns the value of an item, which stands for this item from now on. */
  #take(item: ListItem): unknown {
    const value = this.itemValue(item);
    const former = value === this.value ? this.itemOf(value) : undefined;
    this.hold(item);
    if (former && this.isReady && this.itemOf(value) !== former) this.fire("itemchange");
    return value;
  }

  #shownText(value: unknown): string {
    return super.valueToRaw(this.textOf(value));
  }

  /**
   * Enter and Tab take the best match, unless nothing is typed any more that could be meant by it. Where any text can be typed,
   * only Enter does: whoever types the beginning of an item once more wants the item now.
   */
  get #highlightsBest(): boolean {
    return this.autoSelect && (this.takesAnyText || !this.isTypedBack);
  }

  /** What has been typed meanwhile goes on narrowing the list. */
  #openAgain(): void {
    if (this.#isTyping && this.typedText) this.doQuery(this.queryIn(this.typedText));
    else this.expand();
  }

  #choose(item: ListItem): void {
    const isTakenBack = this.multiSelect && this.isChosen(item);
    const others = this.multiSelect ? this.chosen.filter((other) => other !== this.itemValue(item)) : [];
    if (this.list) this.list.reachedBy = "choice";
    this.forgetText();
    if (this.multiSelect) this.setValue(this.valueWith(others));
    if (!isTakenBack) this.setValue(this.valueWith([...others, this.#take(item)]));
    if (!this.multiSelect || this.collapseOnSelect) this.collapse();
    this.fire(isTakenBack ? "deselect" : "select", item);
  }

  #textsIn(text: string): readonly string[] {
    const texts = this.multiSelect ? text.split(this.delimiter.trim()).map((part) => part.trim()) : [text];
    return texts.filter(Boolean);
  }

  /** What a text stands for: what it replaces, if that reads the same, else an item that is offered, else itself. */
  #choiceFor(text: string): Choice | undefined {
    const former = this.#typedOver?.get(text);
    if (former) return former;
    const item = this.findRecordByDisplay(text) ?? (this.#isTyping ? undefined : this.itemMeantBy(text));
    if (item) return { value: this.itemValue(item), item };
    return this.forceSelection ? undefined : { value: text };
  }

  /** The text stays in the field, and becomes a value only if the list turns out to have it. */
  #checkLater(text: string): void {
    this.#earlyText = text;
    this.whenListed(() => {
      if (this.typedText === text) this.#checkAgain(text);
    });
  }

  #checkAgain(text: string): void {
    if (!this.textError(text)) this.setValue(this.rawToValue(text));
    if (!this.hasFocus) this.validate();
    else if (this.#isTyping) this.doQuery(this.queryIn(text));
  }

  /**
   * A branch that can't be chosen opens instead, and the list stays. Of several choices, the list has opened at one:
   * it isn't taken back by whoever has only looked.
   */
  #pickHighlighted(): void {
    const isLookedAt = this.multiSelect && this.list?.reachedBy === "opening";
    const item = isLookedAt ? undefined : this.list?.highlighted;
    if (item) this.pick(item);
    if (!item || (!this.multiSelect && this.isChoosable(item))) this.collapse();
  }

  /**
   * A required field takes the only item that its filter leaves, as soon as the list is there. The filter that a form
   * opens with is nobody's change: what the document holds stays.
   */
  #selectOnlyItem(isAtStart: boolean): void {
    const { filterValue } = this;
    const keepsValue = isAtStart && !this.isEmpty;
    if (isBlank(filterValue) || this.allowBlank || keepsValue) return;
    const select = () => {
      const [item, ...more] = this.offeredItems;
      if (this.filterValue === filterValue && item && !more.length) this.#replace(() => this.#take(item));
    };
    this.whenListed(select);
  }

  /**
   * With another filter, a value stands for the item that is offered now. Where only the list counts, the value goes when
   * there is none, and comes back with its filter: that may be a text in which somebody is typing. What the list has lost
   * stays.
   */
  #followFilter(former: ListItem): void {
    if (this.itemOf(this.value) !== former || this.isOffered(former)) return;
    const item = this.findRecordByValue(this.value);
    if (item && this.isOffered(item)) this.#take(item);
    else if (item && this.forceSelection && !this.isLookup && !this.isReadOnly) {
      this.fire("leftout");
      this.#replace(() => null);
    }
  }

  /** A filter gives the field another value. What somebody has chosen comes back with its own filter. */
  #replace(value: () => unknown): void {
    const lost = this.#lostItem ?? this.itemOf(this.value);
    this.setValue(value());
    this.#lostItem = lost;
  }

  /** Only the answer for what was typed last counts. */
  async #lookUp(text: string, page = 1): Promise<void> {
    const question = { text };
    this.#question = question;
    this.set({ isLoading: true });
    try {
      const items = await this.query?.(text, page);
      if (this.#question !== question || this.isDestroyed) return;
      this.set({ items });
      this.list?.search("", this.#highlightsBest);
      this.list?.goToPage(page);
    } finally {
      if (this.#question === question) this.set({ isLoading: false });
    }
  }
}

registerType("combo", ComboBox);

declare module "../components/types" {
  interface ComponentTypes {
    combo: typeof ComboBox;
  }
}
