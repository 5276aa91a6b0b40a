import { action, computed, observable } from "mobx";
import { childrenOf, type ListItem } from "./items";
import { type ListRow, OpenList } from "./OpenList";

/** The open list of a field whose items form a tree. It starts with only those branches open that hold the choice. */
export class OpenTree extends OpenList {
  readonly #open = observable.set<ListItem>([], { deep: false });

  @action
  override start(): void {
    this.#openAround(this.field.allItems, (item) => this.field.isChosen(item));
    super.start();
  }

  @computed override get allRows(): readonly ListRow[] {
    return this.#rowsOf(this.field.allItems, 0, this.matcher);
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

  #rowsOf(items: readonly ListItem[], depth: number, matches: (item: ListItem) => boolean): ListRow[] {
    return items.flatMap((item) => {
      const children = childrenOf(item);
      if (!children.length) return matches(item) ? [{ item, depth }] : [];
      const below = this.#rowsOf(children, depth + 1, matches);
      if (!below.length && !matches(item)) return [];
      const isOpen = this.#open.has(item);
      return [{ item, depth, branch: isOpen ? "open" : "closed" } as const, ...(isOpen ? below : [])];
    });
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
