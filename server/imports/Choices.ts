import { Data } from "../../src/base/reference/Data.ts";
import type { KeyMapRow } from "../../src/base/templates/KeyMapRow.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { type TranslatedItem, translateItems } from "../../src/base/templates/translateItems.ts";
import { searchable } from "../../src/base/text/searchFor.ts";
import { isBlank } from "../../src/base/values/isEmpty.ts";
import type { DataEntry } from "../forms/Form.ts";
import type { List } from "../lists/List.ts";

/** What a field lets its users choose, and what it stores for that. */
export class Choices {
  /** The list only proposes what can be entered. */
  readonly takesAnyText: boolean;
  readonly #byName = new Map<string, TranslatedItem>();
  /** By names without case and accents; nothing where several items have one. */
  readonly #similar = new Map<string, TranslatedItem | undefined>();

  constructor(
    readonly field: KeyMapRow,
    /** One of the company's lists; none for a built-in one. */
    readonly list: List | undefined,
    component: PageComponent | undefined,
  ) {
    this.takesAnyText = component !== undefined && !component.forceSelection;
    const { valueField = false, customFields = [] } = list ?? {};
    const stored = list?.items ?? builtInItems(field.listReference?.listId ?? "");
    const { items } = translateItems(stored, { valueField, customFields, language: null, unique: false });
    const offered = flatten(items).filter((item) => isOffered(item, component));
    for (const nameOf of [textOf, storedBy])
      for (const item of offered) if (!this.#byName.has(nameOf(item))) this.#byName.set(nameOf(item), item);
    for (const item of offered)
      for (const name of new Set([textOf(item), storedBy(item)].map(plain)))
        this.#similar.set(name, this.#similar.has(name) ? undefined : item);
  }

  /** Items are named by their text or their value. Where only they count, case and accents needn't be right. */
  entriesFor(name: string): DataEntry[] | undefined {
    const item = this.#byName.get(name) ?? (this.takesAnyText ? undefined : this.#similar.get(plain(name)));
    if (!item) return undefined;
    const { key, listReference } = this.field;
    const details = {
      ...(this.list?.valueField ? { display: item.t } : {}),
      ...(item.f ? { filter: item.f } : {}),
      ...(listReference?.saveCustomFields ? item.cf : {}),
    };
    const entries = Object.entries(details).map(([end, v]) => ({ k: `${key}-${end}`, v }));
    return [{ k: key, v: storedBy(item) }, ...entries];
  }
}

function isOffered({ f, items }: TranslatedItem, component: PageComponent | undefined): boolean {
  if (!isBlank(component?.filterValue) && f !== component?.filterValue) return false;
  return !items.length || component?.allowParentSelection === true || !component?.xtype.endsWith("treecombo");
}

function builtInItems(listId: string) {
  const rows = Object.hasOwn(Data, listId) ? Data[listId] : undefined;
  return (rows ?? []).map(({ t = "" }) => ({ id: t, t }));
}

function flatten(items: readonly TranslatedItem[]): TranslatedItem[] {
  return items.flatMap((item) => [item, ...flatten(item.items)]);
}

function plain(name: string): string {
  return searchable(name).trim();
}

function textOf({ t = "" }: TranslatedItem): string {
  return t;
}

function storedBy({ v = "" }: TranslatedItem): string {
  return v;
}
