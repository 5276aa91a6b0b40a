import { Data } from "../../src/base/reference/Data.ts";
import type { KeyMapRow } from "../../src/base/templates/KeyMapRow.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { translateItems, withNested } from "../../src/base/templates/translateItems.ts";
import { searchable } from "../../src/base/text/searchFor.ts";
import { isBlank } from "../../src/base/values/isEmpty.ts";
import type { DataEntry } from "../forms/Form.ts";
import type { List } from "../lists/List.ts";

interface Choice {
  /** The text. */
  t?: unknown;
  /** What documents store, where that isn't the text. */
  v?: unknown;
  /** What fields narrow their list by. */
  f?: unknown;
  /** The values of the list's own fields. */
  cf?: Readonly<Record<string, unknown>>;
  items?: readonly Choice[];
}

interface Offer {
  items: readonly Choice[];
  /** Documents store the text beside the value. */
  storesTexts: boolean;
}

/** What a field lets its users choose, and what it stores for that. */
export class Choices {
  /** The list only proposes what can be entered. */
  readonly takesAnyText: boolean;
  readonly #byName = new Map<string, Choice>();
  /** By names without case and accents; nothing where several choices read alike. */
  readonly #similar = new Map<string, Choice | undefined>();

  constructor(
    readonly field: KeyMapRow,
    component: PageComponent | undefined,
    readonly offer: Offer,
  ) {
    this.takesAnyText = component !== undefined && !component.forceSelection;
    const offered = withNested(offer.items).filter((choice) => isOffered(choice, component));
    for (const nameOf of [textOf, storedBy])
      for (const choice of offered) {
        const name = String(nameOf(choice));
        if (!this.#byName.has(name)) this.#byName.set(name, choice);
      }
    for (const [name, choice] of this.#byName) {
      const isTaken = this.#similar.has(plain(name)) && this.#similar.get(plain(name)) !== choice;
      this.#similar.set(plain(name), isTaken ? undefined : choice);
    }
  }

  /** Choices are named by their text or their value. Where only they count, case and accents needn't be right. */
  entriesFor(name: string): DataEntry[] | undefined {
    const choice = this.#byName.get(name) ?? (this.takesAnyText ? undefined : this.#similar.get(plain(name)));
    if (!choice) return undefined;
    const { key, listReference } = this.field;
    const details = {
      ...(this.offer.storesTexts ? { display: choice.t } : {}),
      ...(isBlank(choice.f) ? {} : { filter: choice.f }),
      ...(listReference?.saveCustomFields ? choice.cf : {}),
    };
    const entries = Object.entries(details).map(([end, v]) => ({ k: `${key}-${end}`, v }));
    return [{ k: key, v: storedBy(choice) }, ...entries];
  }
}

export function offerOfList({ items, valueField = false, customFields = [] }: List): Offer {
  const settings = { valueField, customFields, language: null, unique: false };
  return { items: translateItems(items, settings).items, storesTexts: valueField };
}

export function builtInOffer(listId: string): Offer {
  const rows = Object.hasOwn(Data, listId) ? Data[listId] : undefined;
  return { items: (rows ?? []).map(({ t }) => ({ t })), storesTexts: false };
}

function isOffered({ f, items }: Choice, component: PageComponent | undefined): boolean {
  if (!isBlank(component?.filterValue) && f !== component?.filterValue) return false;
  return (
    !items?.length || component?.allowParentSelection === true || !component?.xtype.endsWith("treecombo")
  );
}

function plain(name: string): string {
  return searchable(name).trim();
}

function textOf({ t }: Choice): unknown {
  return t ?? "";
}

function storedBy({ t, v = t }: Choice): unknown {
  return v ?? "";
}
