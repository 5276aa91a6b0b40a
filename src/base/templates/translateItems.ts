import { isEmpty } from "../values/isEmpty";
import type { CustomField } from "./KeyMapRow";
import type { StoredItem } from "./StoredItem";

/** A choice as a field offers it. */
export interface TranslatedItem {
  /** The text shown. */
  t: string | undefined;
  /** The text before its translation, when it was translated. */
  ot?: string;
  /** Its translations by language. */
  tr?: StoredItem["tr"];
  v: string | undefined;
  f: string | undefined;
  cf: Record<string, unknown>;
  items: TranslatedItem[];
}

export interface TranslatedItems {
  items: TranslatedItem[];
  /** At least one text was translated. */
  translated: boolean;
  /** Documents store the text beside the value, which can be another one. */
  storesTexts: boolean;
}

interface Settings {
  /** Items carry a short value. Without one, their text is the value. */
  valueField: boolean;
  customFields: readonly CustomField[];
  language: string | null | undefined;
  /** Of several choices without children that have the same value, the first one only. */
  unique: boolean;
}

/** What a field offers of a list's items: in the user's language, with the custom values handed down by parents. */
export function translateItems(
  items: readonly StoredItem[],
  settings: Settings,
  parent?: TranslatedItem,
): TranslatedItems {
  const seen = new Set<string | undefined>();
  const result: TranslatedItems = { items: [], translated: false, storesTexts: settings.valueField };
  for (const item of items) {
    const value = settings.valueField && !isEmpty(item.v) ? item.v : item.t;
    if (settings.unique && !item.items?.length) {
      if (seen.has(value)) continue;
      seen.add(value);
    }
    const translation = (settings.language && item.tr?.[settings.language]) || undefined;
    const translated: TranslatedItem = {
      t: translation ?? item.t,
      ...(translation && { ot: item.t }),
      ...(item.tr && { tr: item.tr }),
      v: value,
      f: item.f,
      cf: withInherited(item.cf, parent?.cf, settings.customFields),
      items: [],
    };
    const children = translateItems(item.items ?? [], settings, translated);
    translated.items = children.items;
    result.translated ||= Boolean(translation) || children.translated;
    result.items.push(translated);
  }
  result.storesTexts ||= result.translated;
  return result;
}

/** All items of a tree, each before its children. */
export function withNested<Item extends { readonly items?: readonly Item[] }>(
  items: readonly Item[],
): Item[] {
  return items.flatMap((item) => [item, ...withNested(item.items ?? [])]);
}

function withInherited(
  own: Record<string, unknown> = {},
  inherited: Record<string, unknown> | undefined,
  fields: readonly CustomField[],
): Record<string, unknown> {
  const values = { ...own };
  for (const { name, passToChildren } of fields)
    if (passToChildren && isEmpty(values[name]) && !isEmpty(inherited?.[name]))
      values[name] = inherited?.[name];
  return values;
}
