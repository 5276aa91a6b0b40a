import { shownValues } from "../../src/base/calculation/shownValues.ts";
import { presentKey } from "../../src/base/templates/convertedKeys.ts";
import type { MovedKeys } from "../../src/base/templates/movedKeys.ts";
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
  /** The short values that a field's list has by now, by the texts of its items. */
  itemsAt?: (key: string) => ShortValues | undefined;
}

export function judgedContent(
  { templates, lists }: Readings,
  form: Pick<Form, "content" | "attachments">,
): JudgedContent {
  const { content } = form;
  const template = templates.get(content.templateId);
  if (!template) return content;
  const data = shownValues(template)(form);
  return { ...content, data, movedKeys: movedKeysOf(template), itemsAt: itemsOfFields(template, lists) };
}

/** Without the keys that other fields have by now. */
function movedKeysOf({ formerKeys = {}, keyMap }: Template): MovedKeys {
  const moved = Object.entries(formerKeys);
  const keys = new Set(moved.length ? keyMap.map(({ key }) => key) : []);
  return new Map(moved.filter(([former]) => !presentKey(keys, former)));
}

type ShortValues = ReadonlyMap<unknown, string | undefined>;

function itemsOfFields({ keyMap }: Template, lists: Readings["lists"]): JudgedContent["itemsAt"] {
  const listIds = new Map(
    keyMap.flatMap(({ key, listReference: list }) =>
      list?.type === "user" ? [[key, list.listId] as const] : [],
    ),
  );
  return (key) => {
    const list = lists.get(listIds.get(key) ?? "");
    return list?.valueField ? shortValuesIn(list) : undefined;
  };
}

const known = new WeakMap<List, ShortValues>();

function shortValuesIn(list: List): ShortValues {
  const values = known.get(list) ?? new Map(Array.from(itemsOf(list.items), ({ t, v }) => [t, v] as const));
  known.set(list, values);
  return values;
}
