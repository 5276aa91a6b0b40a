import { shownValues } from "../../src/base/calculation/shownValues.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { presentKey } from "../../src/base/templates/convertedKeys.ts";
import type { MovedKeys } from "../../src/base/templates/movedKeys.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { FormContent } from "../contents/FormContent.ts";
import { itemsOf, type List } from "../lists/List.ts";
import type { Template } from "../templates/Template.ts";
import type { Form } from "./Form.ts";

/** What says how a document reads. */
export interface Readings {
  templates: { get(templateId: string): Template | undefined };
  lists: { get(listId: string): List | undefined };
}

/** A document as the conditions of roles judge it: by what it shows, which can be more than is stored. */
export interface JudgedContent extends FormContent {
  /** Where fields were before. Conditions can name either place, and documents have their values in either. */
  movedKeys?: MovedKeys;
}

export function judgedContent(
  { templates, lists }: Readings,
  form: Pick<Form, "content" | "attachments">,
): JudgedContent {
  const { content } = form;
  const template = templates.get(content.templateId);
  if (!template) return content;
  const data = withPresentItems(shownValues(template)(form), template, lists);
  return { ...content, data, movedKeys: movedKeysOf(template) };
}

/** Without the keys that other fields have by now. */
function movedKeysOf({ formerKeys = {}, keyMap }: Template): MovedKeys {
  const moved = Object.entries(formerKeys);
  const keys = new Set(moved.length ? keyMap.map(({ key }) => key) : []);
  return new Map(moved.filter(([former]) => !presentKey(keys, former)));
}

/** Items from before their list had short values are stored by their texts, without a name beside them. */
function withPresentItems(data: DataEntry[], { keyMap }: Template, lists: Readings["lists"]): DataEntry[] {
  const listIds = new Map(
    keyMap.flatMap(({ key, listReference: list }) =>
      list?.type === "user" ? [[key, list.listId] as const] : [],
    ),
  );
  if (!listIds.size) return data;
  const stored = new Set(data.map(({ k }) => k));
  return data.map((entry) => {
    const list = lists.get(listIds.get(removeKeyIndices(entry.k)) ?? "");
    if (!list?.valueField || stored.has(`${entry.k}-display`)) return entry;
    const v = valuesIn(list).get(entry.v);
    return v ? { k: entry.k, v } : entry;
  });
}

const known = new WeakMap<List, ReadonlyMap<unknown, string | undefined>>();

/** The short values of a list's items by their texts. */
function valuesIn(list: List): ReadonlyMap<unknown, string | undefined> {
  const values = known.get(list) ?? new Map(Array.from(itemsOf(list.items), ({ t, v }) => [t, v] as const));
  known.set(list, values);
  return values;
}
