import { removeKeyIndices, transferKey } from "../../src/base/text/strings.ts";
import type { Item } from "../store/Collection.ts";
import type { StoredDataView } from "../store/records.ts";
import type { Form } from "./Form.ts";
import type { FormAccess } from "./FormAccess.ts";

/** The rows that a data view makes of documents: one for each, with the values under the view's own names. */
export function projectForms(access: FormAccess, forms: Iterable<Form>, { fields }: StoredDataView): Item[] {
  const names = new Map(fields.map(({ key, name }) => [key, name]));
  return Array.from(forms, (form) => {
    const { formId } = form;
    const content = access.shown(form);
    const row: Item = { _id: formId, _formIds: [formId], _formTags: content.tags.flatMap(badge) };
    for (const { k, v } of content.data) {
      const name = names.get(removeKeyIndices(k));
      // A value of a repeated part keeps the number of its row: "items.2.qty".
      if (name) row[transferKey(k, name)] = v;
    }
    return row;
  });

  function badge(tagId: string): Item[] {
    const tag = access.store.tags.get(tagId);
    return tag ? [{ tagId, name: tag.name, color: tag.bgColor }] : [];
  }
}
