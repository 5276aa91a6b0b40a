import { isInRow, partOf } from "../../src/base/entries/dataKeys.ts";
import { firstContents } from "../../src/base/entries/firstContents.ts";
import { keyOfPart, type RowNames } from "../../src/base/entries/rowNames.ts";
import { HIDDEN, OPEN, restrictionType } from "../../src/base/templates/AccessRestriction.ts";
import { fieldOf } from "../../src/base/templates/fieldOf.ts";
import { levelsShown } from "../../src/base/templates/levelsShown.ts";
import { PageFields } from "../../src/base/templates/PageFields.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { memoize } from "../../src/base/values/memoize.ts";
import { onceFor } from "../../src/base/values/onceFor.ts";
import { DocumentRows, RowSchema } from "../contents/DocumentRows.ts";
import { fieldsOfMarkers, markersOf, mixedMarkers } from "../contents/locationOf.ts";
import { without } from "../contents/without.ts";
import type { Attachment } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { AccessRestriction, Template } from "../records/Template.ts";

/** Of each restriction, so many keys are remembered. */
const MOST_KEYS = 500;
const noTemplate = {};

/**
 * The values that an access restriction hides or locks, as far as a device can do without them: never those of the fields
 * inside repeated parts, nor those that a formula, rule, repeater or title reads or writes.
 */
export class RestrictedValues {
  static readonly #open = onceFor((template: Partial<Template>) => new RestrictedValues(template));
  /** A stored restriction belongs to one state of one template. */
  static readonly #under = onceFor((template: Template) =>
    onceFor((restriction: AccessRestriction) => RestrictedValues.#make(template, restriction)),
  );

  /** Devices need what lies in rows, but for what was taken out. Chosen items go with their field. */
  readonly #inRows = memoize((plainKey) => {
    const holder = this.fields.holderOf(plainKey);
    const isNeeded = holder.includes(".") && !this.#isLeftOver(plainKey);
    return { level: isNeeded ? OPEN : this.#levelOfField(holder) };
  }, MOST_KEYS);

  private constructor(
    private readonly template: Partial<Template>,
    readonly levels: ReadonlyMap<string, number> = new Map(),
    /** As the form shows its fields, whatever the device needs. */
    private readonly shownLevels: ReadonlyMap<string, number> = levels,
    /** Whether what no field stores is hidden, too: the values of fields that were taken out of the template. */
    readonly hidesTheRest = false,
  ) {}

  static of(
    template: Template | undefined,
    restriction: AccessRestriction | null | undefined,
  ): RestrictedValues {
    return template && restriction
      ? RestrictedValues.#under(template)(restriction)
      : RestrictedValues.#open(template ?? noTemplate);
  }

  static #make(template: Template, restriction: AccessRestriction): RestrictedValues {
    const shownLevels = new Map(levelsShown(template, restriction));
    for (const [former, present] of Object.entries(template.formerKeys ?? {})) {
      const level = shownLevels.get(present);
      if (level !== undefined && !shownLevels.has(former)) shownLevels.set(former, level);
    }
    const hidesTheRest = restrictionType(restriction, "") === HIDDEN;
    const levels = PageFields.of(template).withNeededOpen(shownLevels);
    return new RestrictedValues(template, levels, shownLevels, hidesTheRest);
  }

  private get fields(): PageFields {
    return PageFields.of(this.template);
  }

  /** Whether it does more than lock fields. */
  get hidesAny(): boolean {
    return this.hidesTheRest || [...this.shownLevels.values()].includes(HIDDEN);
  }

  /** Whether the form keeps a value out of sight, even one that the device is given. No table may show it either. */
  isOutOfSight(key: string): boolean {
    if (this.shownLevels.size === 0) return false;
    const plainKey = this.fields.fieldFor(removeKeyIndices(key));
    const level = this.shownLevels.get(fieldOf(plainKey, this.shownLevels, ["-", "."]));
    return level === undefined ? this.hidesTheRest && !this.hasField(plainKey) : level === HIDDEN;
  }

  /** An attachment is out of sight with all of its fields; one that belongs to none never is. */
  coversAttachment({ keys }: Pick<Attachment, "keys">): boolean {
    return keys.length > 0 && keys.every((key) => this.isOutOfSight(key));
  }

  /** Whether a device isn't given a value: only what nothing there has to work with. */
  isWithheld(key: string): boolean {
    return this.#levelOf(key) === HIDDEN;
  }

  isOpen(key: string): boolean {
    return this.#levelOf(key) === OPEN;
  }

  /** Whether a field or a formula stores the key, or a field did when the restriction was made. */
  hasField(key: string): boolean {
    return this.levels.has(fieldOf(key, this.levels));
  }

  withheldKeysOf(content: FormContent): string[] {
    if (this.levels.size === 0) return [];
    const keys = [...keysIn(content), ...fieldsOfMarkers(markersOf(content))];
    return keys.filter((key) => this.isWithheld(key));
  }

  /** The values that people may read, where nothing has to work with the others. */
  readable(content: FormContent): FormContent {
    const read = firstContents(content);
    return this.shownLevels.size === 0 ? read : without(read, (key) => this.isOutOfSight(key));
  }

  /** What a device gets. Where values in rows are kept back, it learns the names of the rows, to send them back with. */
  conceal(content: FormContent): FormContent {
    if (this.levels.size === 0) return content;
    const isWithheld = (key: string) => this.isWithheld(key);
    const shown = without(content, isWithheld);
    const { rowNames = {} } = content;
    const isWhole =
      !keysIn(content).some((key) => isInRow(key) && isWithheld(key)) &&
      Object.keys(rowNames).every((part) => this.#hasPart(part, rowNames));
    return isWhole ? shown : { ...shown, rowNames: this.#knownRows(content, shown) };
  }

  /**
   * What was sent, with all that its sender can't decide or was never given: as it was then, and in the same rows.
   * @param before the document as it was when its sender got it
   * @param withheld the data keys that its sender wasn't given
   * @param isDecided whether a closed field is to be as it was
   */
  protect(
    sent: FormContent,
    before: FormContent,
    withheld: readonly string[],
    isDecided: (key: string) => boolean = () => true,
  ): FormContent {
    if (this.levels.size === 0 && withheld.length === 0) return sent;
    const missing = new Set(withheld.map(removeKeyIndices));
    for (const key of keysIn(sent)) missing.delete(removeKeyIndices(key));
    const isClosed = (key: string) => !isInRow(key) && !this.isOpen(key) && isDecided(key);
    const isKept = (key: string) => missing.has(removeKeyIndices(key)) || isClosed(key);
    const own = without(sent, isKept);
    const schema = new RowSchema(this.template);
    const [from, to] = [before, sent].map((content) => new DocumentRows(content, schema));
    const { data, files } = from.valuesIn(to, isKept);
    return {
      ...own,
      data: [...own.data, ...data],
      files: [...own.files, ...files],
      locationMarkers: mixedMarkers(sent, before, isKept),
    };
  }

  /** The names of rows in parts that a device knows. In others, they would tell that something is hidden. */
  #knownRows(content: FormContent, shown: FormContent): RowNames {
    const { rowNames = {} } = content;
    const rows = new DocumentRows(content, new RowSchema(this.template));
    const known = new Set(Object.keys(rowNames).filter((part) => this.#hasPart(part, rowNames)));
    for (const row of rows.rows)
      if (this.fields.isRepeated(partOf(rows.pathOf(row) ?? ""))) known.add(row.part);
    for (const key of keysIn(shown))
      for (let row = rows.rowAround(key)?.row; row; row = row.around) known.add(row.part);
    return Object.fromEntries(
      [...rows.lists].flatMap(([part, { names }]) => (known.has(part) ? [[part, names]] : [])),
    );
  }

  /** Whether the template still has a part of which rows are named. */
  #hasPart(part: string, names: RowNames): boolean {
    return this.fields.has(keyOfPart(names, part));
  }

  #levelOf(key: string): number {
    if (this.levels.size === 0) return OPEN;
    const plainKey = removeKeyIndices(key);
    return plainKey === key ? this.#levelOfField(key) : this.#inRows(plainKey).level;
  }

  #levelOfField(plainKey: string): number {
    if (this.#isLeftOver(plainKey)) return HIDDEN;
    const level = this.levels.get(fieldOf(plainKey, this.levels));
    return level ?? (this.hidesTheRest && !plainKey.includes(".") ? HIDDEN : OPEN);
  }

  #isLeftOver(plainKey: string): boolean {
    return this.fields.isLeftOver(plainKey, this.shownLevels) && this.isOutOfSight(plainKey);
  }
}

function keysIn({ data, files }: FormContent): string[] {
  return [...data.map(({ k }) => k), ...files.map(({ key }) => key)];
}
