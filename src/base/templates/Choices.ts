import type { DataEntry } from "../entries/DataEntry";
import { searchable } from "../text/searchFor";
import { withSingleBlanks } from "../text/strings";
import { groupBy } from "../values/groupBy";
import { isBlank } from "../values/isEmpty";
import { takesSeveral } from "./controlTypes";
import type { KeyMapRow } from "./KeyMapRow";
import { itemDetails, itemValue, type Offer, type OfferedItem } from "./listOffers";
import type { PageComponent } from "./PageComponent";
import { withNested } from "./translateItems";

/** What a field lets its users choose, and what it stores for that. */
export class Choices {
  /** The list only proposes what can be entered. */
  readonly takesAnyText: boolean;
  readonly #byName: ReadonlyMap<string, readonly OfferedItem[]>;
  /** Names that read alike without case and accents. */
  readonly #similar: ReadonlyMap<string, readonly string[]>;

  constructor(
    readonly field: KeyMapRow,
    readonly component: PageComponent | undefined,
    readonly offer: Offer,
  ) {
    this.takesAnyText =
      component !== undefined &&
      !component.forceSelection &&
      component.xtype !== "radiogroup" &&
      !takesSeveral(component);
    const choices = withNested(offer.items).filter((choice) => isChoosable(choice, component));
    const named = [textOf, itemValue, translationOf].flatMap((nameOf) =>
      choices.map((choice) => ({ choice, name: withSingleBlanks(String(nameOf(choice) ?? "")) })),
    );
    const byName = groupBy(named, ({ name }) => name);
    this.#byName = new Map([...byName].map(([name, all]) => [name, all.map(({ choice }) => choice)]));
    this.#similar = groupBy([...byName.keys()], plain);
  }

  /**
   * Choices are named by their text, also in the user's language, or by their value. Where only they count, case and accents
   * needn't be right. Where the document's rules narrow the list, they give the filter value.
   */
  entriesFor(text: string, filterValue = this.component?.filterValue): DataEntry[] | undefined {
    const name = withSingleBlanks(text);
    const find = (each: string) =>
      this.#byName.get(each)?.find(({ f }) => isBlank(filterValue) || f === filterValue);
    const choice = find(name) ?? (this.takesAnyText ? undefined : this.#onlyOne(name, find));
    if (!choice) return undefined;
    const { key, listReference } = this.field;
    const details = itemDetails(choice, {
      text: this.offer.storesTexts,
      customFields: Boolean(listReference?.saveCustomFields),
    });
    return [{ k: key, v: itemValue(choice) }, ...Array.from(details, ([end, v]) => ({ k: key + end, v }))];
  }

  /** Nothing where several choices read alike. */
  #onlyOne(name: string, find: (name: string) => OfferedItem | undefined): OfferedItem | undefined {
    const found = new Set(this.#similar.get(plain(name))?.flatMap((each) => find(each) ?? []));
    return found.size === 1 ? [...found][0] : undefined;
  }
}

/** A branch of a tree may only be there to be opened. */
function isChoosable({ items }: OfferedItem, component: PageComponent | undefined): boolean {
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
