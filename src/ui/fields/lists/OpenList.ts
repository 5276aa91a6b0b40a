import { action, computed, observable, observableRef } from "mobx";
import { clock } from "../../../base/dates/clock";
import { clamp } from "../../../base/numbers/clamp";
import { searchable } from "../../../base/text/searchFor";
import { findByText, type ListItem } from "./items";

/** In milliseconds. Letters that follow one another faster are one text. */
const LETTERS_APART = 1000;

/** One line of an open list. */
export interface ListRow {
  item: ListItem;
  /** How deep the item lies in a tree. */
  depth: number;
  /** In a tree, whether the item has children and whether they are shown. */
  branch?: "open" | "closed";
}

/** What an open list needs to know of its field. */
export interface ListOwner {
  readonly allItems: readonly ListItem[];
  readonly pageSize?: number;
  /** There when the items come from elsewhere, page by page. */
  readonly query?: unknown;
  /** These two spare a list of thousands the calls of `isChosen` and `isOffered` where the result is known. */
  readonly chosen?: readonly unknown[];
  readonly hasFilters?: boolean;
  /** Whether an item passes the field's own filters. */
  isOffered(item: ListItem): boolean;
  readonly itemText: (item: ListItem) => string;
  isChosen(item: ListItem): boolean;
  /** The item that a typed text stands for rather than others that read alike. */
  readonly ownItem?: ListItem;
  /** Whether the list opens at an item when nothing in it is chosen. */
  isStart?(item: ListItem): boolean;
  /** Whether an item of a tree can be chosen, or only opened. */
  isChoosable?(item: ListItem): boolean;
}

/** The list of a field while it is open: what it shows of the items, and which one the keyboard is at. */
export class OpenList {
  @observable accessor query = "";
  @observableRef accessor highlighted: ListItem | undefined;
  /** Counted from 1. */
  @observable accessor page = 1;
  /** How the highlighted item came to be highlighted, or that the user has chosen something since. */
  reachedBy: "opening" | "typing" | "keys" | "pointer" | "choice" | undefined;
  /** What has been typed where only lines can be chosen. */
  #letters = { text: "", at: 0 };

  constructor(
    readonly field: ListOwner,
    readonly anyMatch: boolean,
  ) {}

  /** Goes to what is chosen. */
  @action
  start(): void {
    if (this.field.chosen?.length === 0) return;
    const index = this.allRows.findIndex(({ item }) => this.field.isChosen(item));
    if (!this.field.query && index >= 0) this.page = Math.floor(index / this.pageSize) + 1;
    this.highlighted = this.allRows[index]?.item;
    this.reachedBy = "opening";
  }

  /** The user has typed for it, gone through it by keys or chosen from it. It can open by itself, and where the pointer rests. */
  get isUsed(): boolean {
    return this.reachedBy === "typing" || this.reachedBy === "keys" || this.reachedBy === "choice";
  }

  /** What matches, on all pages. */
  @computed get allRows(): readonly ListRow[] {
    const matches = this.matcher;
    return this.field.allItems.filter(matches).map((item) => ({ item, depth: 0 }));
  }

  /** What is shown now. */
  @computed get rows(): readonly ListRow[] {
    const { page, pageSize, allRows } = this;
    return this.isPaged && !this.field.query
      ? allRows.slice((page - 1) * pageSize, page * pageSize)
      : allRows;
  }

  get isPaged(): boolean {
    return Boolean(this.field.pageSize);
  }

  get pageSize(): number {
    return this.field.pageSize || Number.POSITIVE_INFINITY;
  }

  get hasNextPage(): boolean {
    const seen = this.field.query ? this.pageSize - 1 : this.page * this.pageSize;
    return this.allRows.length > seen;
  }

  @action
  goToPage(page: number): void {
    this.page = page;
    this.highlighted = this.rows[0]?.item;
  }

  @computed get highlightedIndex(): number {
    const { highlighted } = this;
    return highlighted ? this.rows.findIndex(({ item }) => item === highlighted) : -1;
  }

  /** The line that has to be in view. */
  get indexInView(): number {
    const { highlighted, highlightedIndex, field } = this;
    return highlighted || !field.isStart
      ? highlightedIndex
      : this.rows.findIndex(({ item }) => field.isStart?.(item));
  }

  /** Shows what matches a text, and goes to the item of exactly that text, else to the first. */
  @action
  search(query: string, highlight = true): void {
    this.query = query;
    this.page = 1;
    this.reachedBy = "typing";
    this.highlighted = highlight ? this.bestOf(this.rows.map(({ item }) => item)) : undefined;
  }

  /** Shows or hides what lies under an item. A plain list has nothing there. */
  toggle(_item: ListItem): void {}

  /** Goes up or down from where the list is open, and from one end to the other. */
  @action
  move(steps: number): void {
    this.reachedBy = "keys";
    const { length } = this.rows;
    const start = Math.max(this.indexInView, 0);
    const from = this.highlightedIndex >= 0 || steps < 0 ? start : start - 1;
    this.highlighted = this.rows[(from + steps + length) % length]?.item;
  }

  /** Goes to a line without running over the ends. */
  @action
  goTo(index: number): void {
    this.reachedBy = "keys";
    this.highlighted = this.rows[clamp(index, 0, this.rows.length - 1)]?.item;
  }

  /** Goes to the line that the letters typed so far are or begin. The same letter again goes on to the next such line. */
  @action
  goToStart(letter: string): void {
    const before = this.#lettersBefore;
    const text = before + letter;
    const isAgain = this.#letters.text !== "" && !this.#letters.text.replaceAll(letter, "");
    this.#letters = { text, at: clock.now() };
    this.reachedBy = "keys";
    const meant = before || !isAgain ? this.#startingWith(text, before ? 0 : 1) : undefined;
    const next = isAgain ? this.#itemsFrom(1).find((item) => this.#begins(item, letter)) : undefined;
    // A line that begins otherwise is none that was meant.
    this.highlighted = meant ?? next;
  }

  /** Whether a blank goes on with what is being typed. */
  get takesBlank(): boolean {
    const before = this.#lettersBefore;
    return before !== "" && this.rows.some(({ item }) => this.#begins(item, `${before} `));
  }

  /** The pointer is over an item. */
  @action
  pointAt(item: ListItem): void {
    if (this.highlighted === item) return;
    this.highlighted = item;
    this.reachedBy = "pointer";
  }

  get #lettersBefore(): string {
    const { text, at } = this.#letters;
    return clock.now() - at < LETTERS_APART ? text : "";
  }

  /** The item of exactly this text, else the first that begins with it, so many lines from the highlighted one on. */
  #startingWith(text: string, steps: number): ListItem | undefined {
    const items = this.#itemsFrom(steps);
    return findByText(items, text, this.field.itemText) ?? items.find((item) => this.#begins(item, text));
  }

  #itemsFrom(steps: number): ListItem[] {
    const start = Math.max(this.highlightedIndex + steps, 0);
    return [...this.rows.slice(start), ...this.rows.slice(0, start)].map(({ item }) => item);
  }

  #begins(item: ListItem, text: string): boolean {
    return searchable(this.field.itemText(item)).startsWith(searchable(text));
  }

  /** The item whose whole text was typed, else the first that begins with it, else the first. */
  protected bestOf(items: readonly ListItem[]): ListItem | undefined {
    const { query, field } = this;
    const { ownItem, itemText } = field;
    const best =
      (query ? findByText(items, query, itemText) : undefined) ??
      items.find((item) => this.#begins(item, query.trim())) ??
      items[0];
    const isOwn = ownItem && best && itemText(ownItem) === itemText(best) && items.includes(ownItem);
    return isOwn ? ownItem : best;
  }

  protected get matcher(): (item: ListItem) => boolean {
    const { field, anyMatch } = this;
    const isOffered = field.hasFilters === false ? () => true : (item: ListItem) => field.isOffered(item);
    if (!this.query) return isOffered;
    // The field chooses by the same likeness when it is left.
    const query = searchable(this.query.trim());
    const { itemText } = field;
    return (item) => {
      const text = searchable(itemText(item));
      return (anyMatch ? text.includes(query) : text.startsWith(query)) && isOffered(item);
    };
  }
}
