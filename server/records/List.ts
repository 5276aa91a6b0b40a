import type { CustomField } from "../../src/base/templates/KeyMapRow.ts";
import type { Item } from "./Item.ts";
import type { Owned } from "./records.ts";

/** Choices that the fields of templates offer. */
export interface List extends Owned {
  listId: string;
  name: string;
  lastChange: string;
  /** Which upload was the last one, and the `lastChange` that it was given. Its answer may have been lost. */
  lastUpload?: { uploadId: string; lastChange: string };
  divs: string[];
  visibleToAll: boolean;
  /** "users" or "usernames" for a list that the server fills. */
  autoPopulate?: string;
  /** When the last of these users was deleted for good. */
  userLeftAt?: string;
  items: ListItem[];
  /** The users that it held when it was last uploaded, with what editors have added to them. */
  userItems?: ListItem[];
  /** Items carry a short value, which documents store in place of the text. */
  valueField?: boolean;
  customFields?: readonly (CustomField & Item)[];
}

export interface ListItem extends Item {
  id: string;
  /** The text shown. */
  t: string;
  /** A short value that is stored in place of the text. */
  v?: string;
  /** The text in other languages, by their codes. */
  tr?: Record<string, string>;
  items?: ListItem[];
}

/** With all that lie in others. */
export function* itemsOf(items: readonly ListItem[]): Generator<ListItem> {
  for (const item of items) {
    yield item;
    yield* itemsOf(item.items ?? []);
  }
}

/** What one upload changed in a list. */
export interface ListChange extends Owned {
  changeId: string;
  listId: string;
  timestamp: string;
  userId: string;
  items: { action: string; oldItem?: ListItem; newItem?: ListItem }[];
}
