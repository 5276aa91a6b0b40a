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
  /** The first that have a name count. */
  readonly #names: readonly Names[];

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
    this.#names = [
      new Names(choices, textOf, itemValue, translationOf),
      new Names(choices, ...languagesOf(choices)),
    ];
  }

  /**
   * Choices are named by their text, also in the user's language, by their value, or else in another language. Where only they
   * count, case and accents needn't be right. Where the document's rules narrow the list, they give the filter value.
   */
  entriesFor(text: string, filterValue = this.component?.filterValue): DataEntry[] | undefined {
    const isOffered = ({ f }: OfferedItem) => isBlank(filterValue) || f === filterValue;
    const names = this.#names.find((each) => each.include(text));
    const choice = names?.find(text, isOffered, this.takesAnyText);
    if (!choice) return undefined;
    const { key, listReference } = this.field;
    const details = itemDetails(choice, {
      text: this.offer.storesTexts,
      customFields: Boolean(listReference?.saveCustomFields),
    });
    return [{ k: key, v: itemValue(choice) }, ...Array.from(details, ([end, v]) => ({ k: key + end, v }))];
  }
}

/** Finds choices by what people call them. */
class Names {
  readonly #byName: ReadonlyMap<string, readonly OfferedItem[]>;
  /** Names that read alike without case and accents. */
  readonly #similar: ReadonlyMap<string, readonly string[]>;

  constructor(choices: readonly OfferedItem[], ...namings: ((choice: OfferedItem) => unknown)[]) {
    const named = namings.flatMap((nameOf) =>
      choices.map((choice) => ({ choice, name: withSingleBlanks(String(nameOf(choice) ?? "")) })),
    );
    const byName = groupBy(named, ({ name }) => name);
    this.#byName = new Map([...byName].map(([name, all]) => [name, all.map(({ choice }) => choice)]));
    this.#similar = groupBy([...byName.keys()], plain);
  }

  include(text: string): boolean {
    return this.#similar.has(plain(text));
  }

  /** @param isExact whether case and accents must be right; if not, it finds nothing where several choices read alike */
  find(text: string, isOffered: (choice: OfferedItem) => boolean, isExact: boolean): OfferedItem | undefined {
    const name = withSingleBlanks(text);
    const find = (each: string) => this.#byName.get(each)?.find(isOffered);
    const choice = find(name);
    if (choice || isExact) return choice;
    const similar = new Set(this.#similar.get(plain(name))?.flatMap((each) => find(each) ?? []));
    return similar.size === 1 ? [...similar][0] : undefined;
  }
}

/** A branch of a tree may only be there to be opened. */
function isChoosable({ items }: OfferedItem, component: PageComponent | undefined): boolean {
  return (
    !items?.length || component?.allowParentSelection === true || !component?.xtype.endsWith("treecombo")
  );
}

function plain(name: string): string {
  return searchable(withSingleBlanks(name)).trim();
}

function textOf({ t, ot = t }: OfferedItem): unknown {
  return ot;
}

function translationOf({ t }: OfferedItem): unknown {
  return t;
}

/** What gives the choices' names in each language that some of them are translated to. */
function languagesOf(choices: readonly OfferedItem[]): ((choice: OfferedItem) => unknown)[] {
  const languages = new Set(choices.flatMap(({ tr }) => Object.keys(tr ?? {})));
  return Array.from(
    languages,
    (language) =>
      ({ tr }) =>
        tr?.[language],
  );
}
