import { Data } from "../reference/Data";
import { needsNoEntry } from "../values/needsNoEntry";

/** What a list field offers. */
export interface Offer {
  items: readonly OfferedItem[];
  /** Documents store the text beside the value, which can be another one. */
  storesTexts: boolean;
}

export interface OfferedItem {
  /** The text shown. */
  t?: unknown;
  /** The text before its translation, when it was translated. */
  ot?: unknown;
  /** Its translations by language. */
  tr?: Readonly<Record<string, unknown>>;
  /** The value, where that isn't the text. */
  v?: unknown;
  /** The value by which fields narrow the list. */
  f?: unknown;
  /** The values of the list's own fields. */
  cf?: unknown;
  items?: readonly OfferedItem[];
}

export function builtInOffer(listId: string): Offer {
  const rows = Object.hasOwn(Data, listId) ? Data[listId] : undefined;
  return { items: (rows ?? []).map(({ t }) => ({ t })), storesTexts: false };
}

/** What stands for an item in documents. They store no blanks at its ends. */
export function itemValue({ t, v = t }: OfferedItem): unknown {
  return trimmed(v);
}

/**
 * What documents store beside an item's value, by the ends of the keys. It is the same whether the item is chosen by hand, by
 * a formula, an import or a set of default data. What is empty is left out.
 */
export function itemDetails(
  { t, ot = t, f, cf }: OfferedItem,
  stored: { text: boolean; customFields: boolean },
): Map<string, unknown> {
  const details: [end: string, value: unknown][] = [
    ["-display", stored.text ? String(ot ?? "") : null],
    ["-filter", f],
  ];
  if (stored.customFields)
    for (const [name, value] of Object.entries(cf ?? {})) details.push([`-${name}`, value]);
  return new Map(details.map(([end, value]) => [end, trimmed(value)] as const).filter(hasEntry));
}

function trimmed(value: unknown): unknown {
  return typeof value === "string" ? value.trim() : value;
}

function hasEntry([, value]: readonly [end: string, value: unknown]): boolean {
  return !needsNoEntry(value);
}
