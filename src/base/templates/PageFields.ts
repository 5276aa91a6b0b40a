import { removeKeyIndices } from "../text/strings";
import { onceFor } from "../values/onceFor";
import { OPEN } from "./AccessRestriction";
import { controlType } from "./controlTypes";
import { fieldOf, isIn } from "./fieldOf";
import type { PageComponent } from "./PageComponent";
import { walkPages } from "./walkPages";

/** A template, as far as it says what its documents' values are for. */
interface Design {
  readonly pages?: readonly PageComponent[];
  readonly keyMap?: readonly { readonly key: string }[];
  readonly calculations?: readonly object[];
  readonly conditionalStyles?: readonly { readonly config?: object; readonly fields?: readonly string[] }[];
  readonly repeaters?: readonly { readonly from?: string; readonly to?: readonly string[] }[];
  readonly titleTpl?: string;
  readonly sortByTpl?: string;
  readonly sortDatesKey?: string;
}

const TOTAL = /^-(.+)-(?:sum|average|min|max|count)$/s;

/** What a component does with the keys that begin with its own. */
interface Kind {
  /** All of them are its own, such as those of chosen items. */
  isField: boolean;
  /** They are those of other components, in rows. */
  isRepeated: boolean;
  hasTotals: boolean;
}

/** Tells what on a template's pages the values of its documents belong to. Plain keys are those without row indices. */
export class PageFields {
  readonly #kinds: ReadonlyMap<string, Kind>;
  /** What formulas, texts and other places read. */
  readonly #read: ReadonlySet<string>;
  /** The fields whose values a device can't do without. */
  readonly #needed: readonly string[];

  constructor(template: Design) {
    const { keyMap = [], conditionalStyles = [], repeaters = [] } = template;
    // The pages can be too long to be held in memory.
    this.#kinds = new Map(
      walkPages(template.pages ?? [], (component, _path, _names, key) =>
        key ? ([key, kindOf(component)] as const) : undefined,
      ),
    );
    this.#read = new Set(keysRead(template));
    const inRows = keyMap.map(({ key }) => this.holderOf(key)).filter((key) => key.includes("."));
    this.#needed = [
      // What a table stores beside its rows, such as sums, follows from them.
      ...inRows.map((key) => key.slice(0, key.lastIndexOf("."))),
      ...this.#read,
      ...conditionalStyles.flatMap(({ config = {}, fields = [] }) =>
        Object.keys(config).length ? fields : [],
      ),
      ...repeaters.flatMap(({ to = [] }) => to),
    ].map((key) => this.holderOf(key));
  }

  /** For a template that doesn't change any more. */
  static readonly of = onceFor((template: Design) => new PageFields(template));

  /**
   * The field under whose name a restriction speaks of a value: the items that were chosen in a field are the field's, and
   * a table's total belongs to its column.
   */
  fieldFor(plainKey: string): string {
    if (this.#kinds.has(plainKey)) return plainKey;
    const owner = fieldOf(plainKey, this.#kinds, ["-", "."]);
    const kind = this.#kinds.get(owner);
    const rest = plainKey.slice(owner.length);
    if (kind?.isField && rest.startsWith(".")) return owner;
    const [, column] = TOTAL.exec(rest) ?? [];
    return kind?.hasTotals && column ? `${owner}.${column}` : plainKey;
  }

  /** The field outside of all rows that a key such as "colours.0._" belongs to; any other key itself. */
  holderOf(key: string): string {
    if (!key.includes(".")) return key;
    const field = this.fieldFor(removeKeyIndices(key));
    return field.includes(".") ? key : field;
  }

  /**
   * Whether a value lies in rows, but in no field that is there any more, and nothing reads it.
   * @param named the fields that a restriction names, also those that are gone: "price-net" is more than "price"
   */
  isLeftOver(plainKey: string, named: ReadonlyMap<string, unknown>): boolean {
    const key = this.fieldFor(plainKey);
    if (!key.includes(".") || this.#read.has(plainKey) || isIn(this.#read, key)) return false;
    const owner = fieldOf(key, this.#kinds, ["-", "."]);
    const kind = this.#kinds.get(owner);
    if (!kind || (kind.isRepeated && key[owner.length] === ".")) return true;
    const field = fieldOf(key, named);
    return named.has(field) && field.length > owner.length;
  }

  /** Whether a value that seems to be stored beside a component is another one's: "hours-paid" can be a field next to "hours". */
  isOfOther(plainKey: string, component: string): boolean {
    return fieldOf(plainKey, this.#kinds, ["-", "."]).startsWith(`${component}-`);
  }

  /** The levels of the fields with those open whose values a device can't do without. */
  withNeededOpen(shownLevels: ReadonlyMap<string, number>): Map<string, number> {
    const levels = new Map(shownLevels);
    for (const key of this.#needed) levels.set(fieldOf(key, shownLevels), OPEN);
    return levels;
  }

  /** Whether a component with the key is there. */
  has(plainKey: string): boolean {
    return this.#kinds.has(plainKey);
  }

  /** Whether a component is there that holds others in rows. */
  isRepeated(plainKey: string): boolean {
    return this.#kinds.get(plainKey)?.isRepeated === true;
  }
}

/** The data keys that a template reads to work something out or to show it elsewhere. */
function keysRead(template: Design): string[] {
  const {
    calculations,
    conditionalStyles,
    repeaters = [],
    titleTpl,
    sortByTpl,
    sortDatesKey,
    pages,
  } = template;
  const patterns = JSON.stringify([calculations, conditionalStyles, titleTpl, sortByTpl, pages]);
  return [
    ...Array.from(patterns.matchAll(/\{([^{}"]+)\}/g), ([, key]) => removeKeyIndices(key.trim())),
    ...repeaters.map(({ from = "" }) => from),
    sortDatesKey ?? "",
  ];
}

function kindOf({ xtype, shallow }: PageComponent): Kind {
  const { isFormField: isField = false, isMeasurementTable } = controlType(xtype);
  return { isField, isRepeated: !isField && !isMeasurementTable && !shallow, hasTotals: xtype === "table" };
}
