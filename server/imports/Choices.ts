import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import type { KeyMapRow } from "../../src/base/templates/KeyMapRow.ts";
import { itemDetails, itemValue, type Offer, type OfferedItem } from "../../src/base/templates/listOffers.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { translateItems, withNested } from "../../src/base/templates/translateItems.ts";
import { searchable } from "../../src/base/text/searchFor.ts";
import { isBlank } from "../../src/base/values/isEmpty.ts";
import type { List } from "../lists/List.ts";

/** What a field lets its users choose, and what it stores for that. */
export class Choices {
  /** The list only proposes what can be entered. */
  readonly takesAnyText: boolean;
  readonly #byName = new Map<string, OfferedItem>();
  /** By names without case and accents; nothing where several choices read alike. */
  readonly #similar = new Map<string, OfferedItem | undefined>();

  constructor(
    readonly field: KeyMapRow,
    component: PageComponent | undefined,
    readonly offer: Offer,
  ) {
    this.takesAnyText = component !== undefined && !component.forceSelection;
    const offered = withNested(offer.items).filter((choice) => isOffered(choice, component));
    for (const nameOf of [textOf, itemValue, translationOf])
      for (const choice of offered) {
        const name = String(nameOf(choice) ?? "").trim(); // as a cell is read
        if (!this.#byName.has(name)) this.#byName.set(name, choice);
      }
    for (const [name, choice] of this.#byName) {
      const isTaken = this.#similar.has(plain(name)) && this.#similar.get(plain(name)) !== choice;
      this.#similar.set(plain(name), isTaken ? undefined : choice);
    }
  }

  /**
   * Choices are named by their text, also in the user's language, or by their value. Where only they count, case and accents
   * needn't be right.
   */
  entriesFor(name: string): DataEntry[] | undefined {
    const choice = this.#byName.get(name) ?? (this.takesAnyText ? undefined : this.#similar.get(plain(name)));
    if (!choice) return undefined;
    const { key, listReference } = this.field;
    const details = itemDetails(choice, {
      text: this.offer.storesTexts,
      customFields: Boolean(listReference?.saveCustomFields),
    });
    return [{ k: key, v: itemValue(choice) }, ...Array.from(details, ([end, v]) => ({ k: key + end, v }))];
  }
}

/** What a list offers to users of a language. */
export function offerOfList({ items, valueField = false, customFields = [] }: List, language: string): Offer {
  return translateItems(items, { valueField, customFields, language, unique: false });
}

function isOffered({ f, items }: OfferedItem, component: PageComponent | undefined): boolean {
  if (!isBlank(component?.filterValue) && f !== component?.filterValue) return false;
  return (
    !items?.length || component?.allowParentSelection === true || !component?.xtype.endsWith("treecombo")
  );
}

function plain(name: string): string {
  return searchable(name).trim();
}

function textOf({ t, ot = t }: OfferedItem): unknown {
  return ot;
}

function translationOf({ t }: OfferedItem): unknown {
  return t;
}
