import { action, computed, observableRef } from "mobx";
import { childrenOf, type ListItem } from "./items";
import { type ListRow, OpenList } from "./OpenList";

type Test = (item: ListItem) => boolean;

/** What a test finds in a tree. */
interface Found {
  /** The items that pass, from top to bottom. */
  passing: ListItem[];
  /** The branches that hold one of them. */
  around: ListItem[];
}

/** The open list of a field whose items form a tree. It starts with only those branches open that hold the choice. */
export class OpenTree extends OpenList {
  @observableRef accessor #open: ReadonlySet<ListItem> = new Set();

  @action
  override start(): void {
    if (this.field.chosen?.length === 0) return;
    this.#open = new Set(find(this.field.allItems, (item) => this.field.isChosen(item)).around);
    super.start();
  }

  /** A branch is shown when it matches, or anything below it does. */
  @computed override get allRows(): readonly ListRow[] {
    const { allItems, hasFilters } = this.field;
    const found = this.query || hasFilters !== false ? this.#matching : undefined;
    const shown = found && new Set(found.passing.concat(found.around));
    const open = this.#open;
    const rows: ListRow[] = [];
    const collect = (items: readonly ListItem[], depth: number) => {
      for (const item of items) {
        if (shown && !shown.has(item)) continue;
        const children = childrenOf(item);
        const branch = children.length === 0 ? undefined : open.has(item) ? "open" : "closed";
        rows.push({ item, depth, branch });
        if (branch === "open") collect(children, depth + 1);
      }
    };
    collect(allItems, 0);
    return rows;
  }

  /** Shows what matches with everything around it: the branches that hold a match are open. */
  @action
  override search(query: string, highlight = true): void {
    super.search(query, false);
    if (!query) return;
    const { passing, around } = this.#matching;
    this.#open = new Set([...this.#open, ...around]);
    if (highlight)
      this.highlighted = this.bestOf(passing.filter((item) => this.field.isChoosable?.(item) !== false));
  }

  @action
  override toggle(item: ListItem): void {
    const open = new Set(this.#open);
    if (!open.delete(item)) open.add(item);
    this.#open = open;
  }

  @computed get #matching(): Found {
    return find(this.field.allItems, this.matcher);
  }
}

/** Looks through a tree once. */
function find(items: readonly ListItem[], passes: Test, found: Found = { passing: [], around: [] }): Found {
  for (const item of items) {
    if (passes(item)) found.passing.push(item);
    const children = childrenOf(item);
    if (children.length === 0) continue;
    const before = found.passing.length;
    find(children, passes, found);
    if (found.passing.length > before) found.around.push(item);
  }
  return found;
}
