import { TreeCollection } from "../../base/records/TreeCollection";
import { ListItem } from "../../data/lists/ListItem";
import type { ItemRow } from "./itemRows";

/** The items of a list while they are edited. A parent stays one when its children go. */
export class ItemTree extends TreeCollection<ListItem> {
  constructor(rows: readonly ItemRow[]) {
    super(ListItem);
    this.loadData(rows);
  }

  override isLeaf(item: ListItem): boolean {
    return !item.get("isParent");
  }

  /** Counts from 1. */
  levelOf(item: ListItem): number {
    return this.ancestorsOf(item).length + 1;
  }

  /** Whether it is the empty row that ends its level. */
  isTrailing(item: ListItem): boolean {
    return !item.t && this.childrenOf(this.parentOf(item)).at(-1) === item;
  }

  /** Ends the level below an item, or the top level, with a row to type a new item into. */
  endWithEmptyRow(parent: ListItem | undefined): void {
    const last = this.childrenOf(parent).at(-1);
    if (!last || last.t || !this.isLeaf(last)) this.place([new ListItem()], { under: parent });
  }

  /** Adds an empty item beside another one, or as its last child. */
  insertAt(item: ListItem, where: "above" | "below" | "nested"): ListItem {
    const added = new ListItem();
    if (where === "nested") {
      item.setByName({ isParent: true });
      this.place([added], { under: item });
      this.expanded.set(item.key, true);
      return added;
    }
    const under = this.parentOf(item);
    const before = where === "above" ? item : this.childrenOf(under)[this.indexOf(item) + 1];
    this.place([added], { under, before });
    return added;
  }

  /** Adds rows after the last item of the top level that has a text. */
  append(rows: readonly ItemRow[]): readonly ListItem[] {
    const { records } = this;
    return this.placeRows(rows, { before: records[records.findLastIndex(({ t }) => t) + 1] });
  }

  toRows(parent?: ListItem): ItemRow[] {
    return this.childrenOf(parent).map((item) => ({
      ...item.toStored(),
      id: item.id,
      items: this.toRows(item),
    }));
  }
}
