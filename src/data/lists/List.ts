import { flag, int, list, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import type { StoredItem } from "../../base/templates/StoredItem";
import { type TranslatedItems, translateItems } from "../../base/templates/translateItems";
import type { ChangedFrom } from "../../base/values/applyChange";
import { heldFor } from "../heldFor";
import type { CustomField } from "./CustomField";

/** Choices that a company offers in the fields of its templates. */
export class List extends record({
  /** The device's id, also of a list that the server doesn't have yet. */
  id: text(),
  heldFor,
  /** The server's id. */
  listId: text(),
  /** The dividers that the list is restricted to; all when empty. */
  divs: list<string>(),
  name: text(undefined, { checks: [(name) => (name ? undefined : "A list needs a name.")] }),
  /** Items carry a short value that fields store in place of the text. */
  valueField: flag(false),
  /** Items carry a value by which fields narrow the list. */
  filterField: flag(false),
  visibleToAll: flag(false),
  lastChange: text(),
  /** "users" or "usernames" for a list that the server fills. */
  autoPopulate: text(),
  /** The deepest level of items; 0 for no limit. */
  maxLevels: int(0),
  /** The reference table that all items are taken from. */
  itemListId: text(),
  customFields: list<CustomField>(),
  items: list<StoredItem>(),
  /** Every required custom value is there. */
  valid: flag(true),
  /** Made on this device; the server doesn't have it yet. */
  phantom: flag(false),
  /** Changed on this device since the last upload. */
  dirty: flag(false),
  /** By the members that were changed since then, what the server's version held. */
  changedFrom: value<ChangedFrom>(),
  /** Names an upload that hasn't been answered yet: the server may have carried it out. */
  uploadId: text(),
  /** The server keeps it from this user; templates go on using it. */
  hidden: flag(false),
  unchanged: flag(undefined, { readOnly: true }),
}) {
  /** Marks it as changed on this device, and notes what the changed members held before. */
  noteChange(before: ChangedFrom): void {
    const isKnown = !this.dirty || this.changedFrom;
    this.set({ dirty: true, changedFrom: isKnown && { ...before, ...this.changedFrom } });
  }

  /** Whether the server fills it. Set to be filled by hand again, it gets its own items back when it is uploaded. */
  get isPopulated(): boolean {
    return [this.autoPopulate, this.changedFrom?.autoPopulate].some(
      (source) => source && source !== "manual",
    );
  }

  /** Whether any item has a filter value. */
  hasFilterField(): boolean {
    return someItem(this.items, ({ f }) => Boolean(f));
  }

  getTranslatedItems(language: string | null | undefined, unique = false): TranslatedItems {
    const { items, valueField, customFields } = this;
    return translateItems(items, { valueField, customFields, language, unique });
  }
}

function someItem(items: readonly StoredItem[], test: (item: StoredItem) => boolean): boolean {
  return items.some((item) => test(item) || someItem(item.items ?? [], test));
}
