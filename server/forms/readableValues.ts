import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { storedTexts } from "../../src/base/templates/storedTexts.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { isEmpty } from "../../src/base/values/isEmpty.ts";
import { plainText } from "../exports/plainText.ts";
import type { Template } from "../templates/Template.ts";

/** Puts the text of a list's item into another language, by the data key that holds it. */
export type Translate = (plainKey: string, text: unknown) => unknown;

const CHOSEN_ITEM = /^(.+)\.\d+\._$/;

/**
 * Reads the values of a template's documents, by data key, as people do: the text of a list's item in place of what is
 * stored for it and beside it, several chosen items as one text, and the label of a chosen button.
 */
export function readableValues(
  template: Pick<Template, "keyMap" | "pages">,
): (stored: ReadonlyMap<string, unknown>, translate?: Translate) => Map<string, unknown> {
  const textOf = storedTexts(template);
  const buttons = new Map(walkPages(template.pages ?? [], labelsOfButtons));
  const chosen = new Set(template.keyMap.flatMap(({ key }) => (key.endsWith("._-display") ? key : [])));
  return (stored, translate = (_, text) => text) => {
    const values = new Map<string, unknown>();
    for (const [key, value] of stored) {
      if (isEmpty(value) || /-(display|filter)$/.test(key)) continue;
      const plainKey = removeKeyIndices(key);
      const shown = translate(
        plainKey,
        stored.get(`${key}-display`) || buttons.get(plainKey)?.get(value) || textOf(plainKey, value),
      );
      if (isEmpty(shown)) continue;
      const [, field] = CHOSEN_ITEM.exec(key) ?? [];
      const isChosenItem = field && chosen.has(`${plainKey}-display`);
      if (isChosenItem) values.set(field, values.has(field) ? `${values.get(field)}, ${shown}` : shown);
      else values.set(key, shown);
    }
    return values;
  };
}

/** By what a group of buttons stores for them. */
function labelsOfButtons(
  { xtype, items = [] }: PageComponent,
  _path: string,
  _names: string | null,
  key?: string,
): [string, ReadonlyMap<unknown, string>] | undefined {
  if (xtype !== "radiogroup" || !key) return;
  return [
    key,
    new Map(items.map(({ keyName, inputValue, boxLabel }) => [keyName ?? inputValue, plainText(boxLabel)])),
  ];
}
