import { derived, list, map, text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import type { StoredItem } from "../../base/templates/StoredItem";

/** A choice as a row of a tree. */
export class ListItem extends record(
  {
    id: text(() => crypto.randomUUID()),
    parentId: text(undefined, { readOnly: true }),
    t: text(""),
    v: text(""),
    f: text(""),
    tr: map<string>(),
    cf: map(),
    items: list<StoredItem>(),
    leaf: derived(({ items }: { items: unknown }) => !Array.isArray(items) || !items.length),
  },
  { children: "items", undeclared: "keep" },
) {}
