import { removeKeyIndices, transferKey } from "../../src/base/text/strings.ts";
import type { Item } from "../store/Collection.ts";
import type { StoredDataView, Tag } from "../store/records.ts";
import type { Form } from "./Form.ts";

/** The rows that a data view makes of documents: one for each, with the values under the view's own names. */
export function projectForms(
  forms: Iterable<Form>,
  { fields }: StoredDataView,
  tagOf: (tagId: string) => Tag | undefined,
): Item[] {
  const names = new Map(fields.map(({ key, name }) => [key, name]));
  return Array.from(forms, ({ formId, content }) => {
    const row: Item = { _id: formId, _formIds: [formId], _formTags: content.tags.flatMap(badge) };
    for (const { k, v } of content.data) {
      const name = names.get(removeKeyIndices(k));
      // A value of a repeated part keeps the number of its row: "items.2.qty".
      if (name) row[transferKey(k, name)] = v;
    }
    return row;
  });

  function badge(tagId: string): Item[] {
    const tag = tagOf(tagId);
    return tag ? [{ tagId, name: tag.name, color: tag.bgColor }] : [];
  }
}
