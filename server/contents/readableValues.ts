import { besideItems } from "../../src/base/templates/fieldValues.ts";
import { storedTexts } from "../../src/base/templates/storedTexts.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import type { Template } from "../records/Template.ts";

/**
 * Gives an item of a list the name that its reader shall see: for the one that is stored, or where none is for the value. The
 * data key without row indices tells the list.
 */
export type NameItem = (plainKey: string, name: unknown, value: unknown) => unknown;

const CHOSEN_ITEM = /^(.+)\.\d+\._$/;

/**
 * Reads the values of a template's documents, by data key, as people do: the text of a list's item in place of what is
 * stored for it and beside it, several chosen items as one text, and the label of a chosen button. What a former list has
 * left beside a field that is none any more says nothing.
 */
export function readableValues(
  template: Pick<Template, "keyMap" | "pages">,
): (stored: ReadonlyMap<string, unknown>, nameItem?: NameItem) => Map<string, unknown> {
  const textOf = storedTexts(template);
  const isBesideItem = besideItems(template.keyMap);
  const named = new Set(template.keyMap.flatMap(({ key }) => (key.endsWith("-display") ? key : [])));
  return (stored, nameItem = (_, name) => name) => {
    const values = new Map<string, unknown>();
    for (const [key, value] of stored) {
      if (isEmpty(value) || isBesideItem(key)) continue;
      const plainKey = removeKeyIndices(key);
      const hasName = named.has(`${plainKey}-display`);
      const shown =
        nameItem(plainKey, hasName ? stored.get(`${key}-display`) : undefined, value) ||
        textOf(plainKey, value);
      if (isEmpty(shown)) continue;
      const [, field] = (key.endsWith("._") && CHOSEN_ITEM.exec(key)) || [];
      if (field && hasName) values.set(field, values.has(field) ? `${values.get(field)}, ${shown}` : shown);
      else values.set(key, shown);
    }
    return values;
  };
}
