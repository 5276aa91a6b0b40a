import { action, computed, observable } from "mobx";
import { childrenOf, type ListItem } from "./items";
import { type ListRow, OpenList } from "./OpenList";

type Test = (item: ListItem) => boolean;

/** The open list of a field whose items form a tree. It starts with only those branches open that hold the choice. */
export class OpenTree extends OpenList {
  readonly #open = observable.set<ListItem>([], { deep: false });

  @action
  override start(): void {
    if (this.field.chosen?.length === 0) return;
    this.#openAround(this.field.allItems, (item) => this.field.isChosen(item));
    super.start();
  }

  @computed override get allRows(): readonly ListRow[] {
    const rows: ListRow[] = [];
    this.#collect(this.field.allItems, 0, this.matcher, rows);
    return rows;
  }

  /** Shows what matches with everything around it: the branches that hold a match are open. */
  @action
  override search(query: string, highlight = true): void {
    super.search(query, false);
    const matches = this.matcher;
    if (query) this.#openAround(this.field.allItems, matches);
    const isFound = (item: ListItem) => matches(item) && this.field.isChoosable?.(item) !== false;
    if (query && highlight) this.highlighted = this.bestOf(this.rows.map(({ item }) => item).filter(isFound));
  }

  @action
  override toggle(item: ListItem): void {
    if (!this.#open.delete(item)) this.#open.add(item);
  }

  /** A branch is shown when it matches, or anything below it does. */
  #collect(items: readonly ListItem[], depth: number, matches: Test, rows: ListRow[]): void {
    for (const item of items) {
      if (!holdsMatch(item, matches)) continue;
      const children = childrenOf(item);
      const isOpen = children.length > 0 && this.#open.has(item);
      rows.push(children.length ? { item, depth, branch: isOpen ? "open" : "closed" } : { item, depth });
      if (isOpen) this.#collect(children, depth + 1, matches, rows);
    }
  }

  /** Opens the branches that hold a wanted item. Answers whether there is one. */
  #openAround(items: readonly ListItem[], isWanted: (item: ListItem) => boolean): boolean {
    let found = false;
    for (const item of items) {
      const isBelow = this.#openAround(childrenOf(item), isWanted);
      if (isBelow) this.#open.add(item);
      found ||= isBelow || isWanted(item);
    }
    return found;
  }
}

function holdsMatch(item: ListItem, matches: Test): boolean {
  return matches(item) || childrenOf(item).some((child) => holdsMatch(child, matches));
}
