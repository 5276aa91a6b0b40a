import { flag, list, text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import type { StoredItem } from "../../base/templates/StoredItem";

export interface ItemChange {
  /** Holds "Added", "Removed", "Updated", "Moved", or the last two. */
  action: string;
  oldItem?: StoredItem;
  newItem?: StoredItem;
}

/** What one upload changed in a list. */
export class History extends record({
  timestamp: text(),
  user: text(),
  items: list<ItemChange>(),
  /** Stands for the making of the list. */
  isCreatePlaceholder: flag(false),
}) {}
