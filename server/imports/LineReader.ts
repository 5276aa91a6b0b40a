import { createHash } from "node:crypto";
import { ClosedForm } from "../../src/base/calculation/ClosedForm.ts";
import { HidingRules } from "../../src/base/calculation/HidingRules.ts";
import { clock } from "../../src/base/dates/clock.ts";
import { readTime } from "../../src/base/dates/readTime.ts";
import { clockTime } from "../../src/base/dates/timeZone.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { roundTo, withoutNoise } from "../../src/base/numbers/decimals.ts";
import { parseNumber } from "../../src/base/numbers/numberFormat.ts";
import { TableMarks } from "../../src/base/numbers/TableMarks.ts";
import { Choices } from "../../src/base/templates/Choices.ts";
import { takesSeveral } from "../../src/base/templates/controlTypes.ts";
import { fieldsIn } from "../../src/base/templates/fieldValues.ts";
import { findPageComponents, firstOf } from "../../src/base/templates/findPageComponents.ts";
import { dataKeysIn, itemsOfRows } from "../../src/base/templates/itemsOfRows.ts";
import type { KeyMapRow } from "../../src/base/templates/KeyMapRow.ts";
import { builtInOffer, type Offer } from "../../src/base/templates/listOffers.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { placesOf } from "../../src/base/templates/placesOf.ts";
import { offeredButtons, unnamedButton } from "../../src/base/templates/radioButtons.ts";
import { customFieldsIn } from "../../src/base/templates/rebuildDataSchema.ts";
import { translateItems } from "../../src/base/templates/translateItems.ts";
import { compilePattern, WRONG_FORM } from "../../src/base/text/compilePattern.ts";
import { removeKeyIndices, withSingleBlanks } from "../../src/base/text/strings.ts";
import { readFlag } from "../../src/base/values/readFlag.ts";
import { Refusal } from "../base/Refusal.ts";
import { expandTemplate, keysOf } from "../contents/expandTemplate.ts";
import { readableValues } from "../contents/readableValues.ts";
import { rowsOrder } from "../dataViews/rowsOrder.ts";
import { FORM_HEADS } from "../exports/formSheets.ts";
import type { FormAccess } from "../forms/FormAccess.ts";
import type { CalledForm } from "../forms/formsCalled.ts";
import { populate } from "../lists/populate.ts";
import { visibleLists } from "../lists/visibleLists.ts";
import type { Import } from "../records/Import.ts";
import type { Item } from "../records/Item.ts";
import type { List } from "../records/List.ts";
import type { Template } from "../records/Template.ts";
import { numberMarksOf } from "../session/numberMarks.ts";
import { FileDates } from "./FileDates.ts";
import { fieldsOfColumns, importedFields } from "./importedFields.ts";
import { matchPatterns } from "./matchPatterns.ts";
import type { RoundedCell } from "./readLines.ts";
import { refusalOf } from "./refusalOf.ts";

const differentRows = new URL("./differentRows.ts", import.meta.url);

/** The days that workbooks count from. A time alone lies on one of them. */
const daysZero = ["1899-12-30", "1904-01-01"];
/** What a workbook holds where a formula has no result. */
const FORMULA_ERROR = /^#(?:NULL!|DIV\/0!|VALUE!|REF!|NAME\?|NUM!|N\/A|SPILL!|CALC!)$/;

/** A column that fills a field. */
interface Column {
  /** What the file calls it. */
  head: string;
  field: KeyMapRow;
  component: PageComponent | undefined;
  choices: Choices | undefined;
  pattern: string | undefined;
  /** Whether it tells documents from others. */
  isNaming: boolean;
}

/** What tells how a file is meant. */
interface Spelling extends Pick<Import, "map"> {
  /** What separates the cells of a CSV file. */
  delimiter?: string;
  /** Whether the user writes the day before the month. */
  isDayFirst?: boolean;
}

/** What a line is known by. */
export interface LineMarks {
  /** What `idOf` gives for it. */
  id: string;
  /** Whether it makes no document, as one of its cells is wrong. */
  isWrong: boolean;
  /** What its documents are called, also where another cell is wrong. */
  names: string[];
  /** The document that it was exported from, where they are called nothing. */
  formId: string;
}

/** Reads the lines below a header as the values of documents. */
export class LineReader {
  readonly #columns: (Column | undefined)[];
  readonly #marks = new TableMarks();
  readonly #dates: FileDates;
  readonly #delimiter: string | undefined;
  /** The user's day, from which limits of dates are counted. */
  readonly #today: Date;
  readonly unknownHeads: string[];
  /** Of the numbers of each column that were rounded as the sheet shows them, the one that has lost most. */
  readonly #mostRounded = new Map<string, { value: number; kept: number }>();
  readonly #ownKeys: ReadonlySet<string>;
  readonly #idColumn: number;
  readonly #readable: ReturnType<typeof readableValues>;
  readonly #hidingRules: HidingRules;
  /** What doesn't match the pattern of its field. */
  #misfits: ReadonlySet<string> = new Set();

  constructor(
    readonly access: FormAccess,
    readonly template: Template,
    header: readonly unknown[],
    { map, delimiter, isDayFirst }: Spelling,
  ) {
    this.#delimiter = delimiter;
    this.#dates = new FileDates(isDayFirst);
    this.#today = clockTime(clock.now(), access.caller.timeZone);
    this.#readable = readableValues(template);
    this.#hidingRules = new HidingRules(template);
    this.#ownKeys = new Set(fieldsIn(template.keyMap).map(({ key }) => key));
    const heads = header.map((head) => withSingleBlanks(String(head ?? "")));
    const found = fieldsOfColumns(heads, importedFields(template), map);
    this.#columns = this.#columnsOf(found, heads);
    this.#idColumn = heads.indexOf(FORM_HEADS[0]);
    const ownHeads = this.#idColumn < 0 ? [] : FORM_HEADS;
    this.unknownHeads = heads.filter((head, index) => head && !found[index] && !ownHeads.includes(head));
    if (!found.some(Boolean))
      throw new Refusal(
        400,
        `The first line names no field of "${template.name}". The starter file has their names.`,
      );
  }

  /** Completes the reader with the lists that data views supply. */
  async loadDataViews(): Promise<void> {
    const { store, caller } = this.access;
    for (const column of this.#columns) {
      const { component, field } = column ?? {};
      const { key: itemId, type, listId = "" } = field?.listReference ?? {};
      const view = type === "dataview" ? store.dataViews.get(listId) : undefined;
      const keys = dataKeysIn((name) => component?.[name]);
      if (!column || !keys.text || view?.tenantId !== caller.tenantId) continue;
      const own = customFieldsIn(this.template.keyMap, itemId).map(({ name }) => name);
      const names = [keys.text, keys.value, keys.filter, ...own].filter((name) => name !== undefined);
      const order = rowsOrder(store, caller, view);
      const rows = await store.runAside<Item[]>(differentRows, { order, names });
      const items = itemsOfRows(rows, keys, own);
      column.choices = new Choices(column.field, component, { items, storesTexts: true });
    }
  }

  /** Learns from some lines how the file writes its numbers and dates. All are to be shown before any is read. */
  learnSpelling(lines: readonly (readonly unknown[])[]): void {
    for (const [index, column] of this.#columns.entries()) {
      const { field, component } = column ?? {};
      const texts = lines.map((cells) => cells[index]).filter((cell) => typeof cell === "string");
      const isWhole = component && placesOf(component) === 0;
      if (field?.type === "number") this.#marks.learn(isWhole ? texts.map(withDecimals) : texts);
      if (field?.type === "date") this.#dates.learn(texts);
    }
  }

  /** Tests what some lines hold with the patterns of the fields, before the lines are read. */
  checkPatterns(lines: readonly (readonly unknown[])[]): void {
    const pairs = this.#columns.flatMap((column, index) => {
      const { field, pattern } = column ?? {};
      return pattern ? lines.map((cells) => [pattern, textOf(cells[index], field?.type)] as const) : [];
    });
    const matches = matchPatterns(pairs);
    this.#misfits = new Set(pairs.filter((_, index) => !matches[index]).map((pair) => pair.join("\n")));
  }

  /** Throws a `Refusal` that names the cell that is wrong. */
  read(cells: readonly unknown[]): DataEntry[] {
    if (cells.length > this.#columns.length)
      throw new Refusal(
        400,
        `It has more cells than the first line. A text that contains "${this.#delimiter}" needs quotes around it.`,
      );
    const data = this.#read(cells);
    if (!this.#isNarrowed) return data;
    const form = new ClosedForm({ data, files: [] }, this.template);
    return this.#read(cells, (key) => form.settingsOf(key).filterValue);
  }

  /** Nothing where a line is empty. Patterns needn't be checked: nothing was made of what doesn't match them. */
  marksOf(cells: readonly unknown[]): LineMarks | undefined {
    const data = ifRight(() => this.read(cells));
    if (data && !data.length) return undefined;
    const naming = cells.map((cell, index) => (this.#columns[index]?.isNaming ? cell : undefined));
    const named = data ?? ifRight(() => this.read(naming)) ?? [];
    const names = this.template.primaryKeyStringTemplates.flatMap((pattern) =>
      expandTemplate(pattern, named),
    );
    const formId = names.length ? "" : String(cells[this.#idColumn] ?? "");
    return { id: this.idOf(data ?? this.#readLoosely(cells)), isWrong: !data, names, formId };
  }

  /** What `marksOf` gives as the id of a line that says the same as a document, as far as the file has columns for that. */
  idOfDocument({ form, data }: CalledForm): string {
    const isHidden = this.#hidingRules.hiddenIn(form); // files lack what its readers don't see
    const values = this.#readable(new Map(data.flatMap(({ k, v }) => (isHidden(k) ? [] : [[k, v]]))));
    return this.marksOf(this.#columns.map((column) => column && values.get(column.field.key)))?.id ?? "";
  }

  /** The columns in which numbers were rounded as the sheet shows them, for people. */
  get roundedColumns(): string[] {
    return Array.from(this.#mostRounded, ([head, { value, kept }]) => `"${head}" (${value} is ${kept})`);
  }

  /** The columns that tell a document from others, for people. */
  get namingColumns(): string {
    const heads = this.#columns.flatMap((column) => (column?.isNaming ? column.head : []));
    return (heads.length ? heads : FORM_HEADS.slice(0, 1)).map((head) => `"${head}"`).join(" and ");
  }

  /** Tells the documents that were made of such a line, whatever its list has noted beside an item since. */
  idOf(data: readonly DataEntry[]): string {
    const own = data.filter(({ k }) => this.#ownKeys.has(removeKeyIndices(k)));
    own.sort((one, other) => (one.k < other.k ? -1 : 1));
    const line = [this.access.caller.tenantId, this.template.templateId, own.map(({ k, v }) => [k, v])];
    return createHash("sha256").update(JSON.stringify(line)).digest("base64");
  }

  /** What can't be read counts as it is written: documents, too, keep the name of an item that has another one by now. */
  #readLoosely(cells: readonly unknown[]): DataEntry[] {
    return this.#columns.flatMap((column, index) => {
      const text = textOf(cells[index], column?.field.type);
      if (!column || !text) return [];
      const { component, field } = column;
      const key = component && takesSeveral(component) ? `${field.key}.0._` : field.key;
      return ifRight(() => this.#entriesOf(column, cells[index], text)) ?? { k: key, v: text };
    });
  }

  /** Whether a rule narrows what a field offers by what others hold. */
  get #isNarrowed(): boolean {
    const keys = new Set(this.#columns.flatMap((column) => (column?.choices ? column.field.key : [])));
    const { conditionalStyles = [] } = this.template;
    return conditionalStyles.some(
      ({ fields = [], config }) => config && "filterValue" in config && fields.some((key) => keys.has(key)),
    );
  }

  #read(cells: readonly unknown[], filterFor?: (key: string) => unknown): DataEntry[] {
    const data = this.#columns.flatMap((column, index) => {
      const cell = cells[index];
      const text = textOf(cell, column?.field.type);
      if (!column || !text) return [];
      const entries = this.#entriesOf(column, cell, text, filterFor?.(column.field.key));
      const refusal = entries && this.#refusalOf(column, entries[0].v, text);
      if (entries && !refusal) return entries;
      const misfit = `"${text.slice(0, 60)}" doesn't fit "${column.head}"`;
      throw new Refusal(400, refusal ? `${misfit}: ${refusal}` : `${misfit}.`);
    });
    // A radio group and its button can both have a column.
    const filled = new Set<string>();
    return data.filter(({ k }) => !filled.has(k) && filled.add(k));
  }

  #columnsOf(fields: readonly (KeyMapRow | undefined)[], heads: readonly string[]): (Column | undefined)[] {
    const { store, caller } = this.access;
    const keys = fields.flatMap((field) => field?.key ?? []);
    const components = findPageComponents(this.template.pages ?? [], keys);
    // The caller's, whatever lists the template names.
    const lists = new Map(visibleLists(store, caller).map((list) => [list.listId, list]));
    const language = textIn(caller.user.locale) ?? "en";
    const namingKeys = new Set(this.template.primaryKeyStringTemplates.flatMap(keysOf));
    return fields.map((field, index) => {
      if (!field) return undefined;
      const component = firstOf(components.get(field.key));
      const buttons = component && offeredButtons(component);
      const { type, listId = "" } = field.listReference ?? {};
      const list = type === "user" ? lists.get(listId) : undefined;
      const offer = list
        ? offerOfList(populate(store, list), language)
        : type === "default"
          ? builtInOffer(listId)
          : buttons;
      const choices = offer ? new Choices(field, component, offer) : undefined;
      const isTyped = field.type === "string" && choices?.takesAnyText !== false;
      const pattern = isTyped ? patternOf(component) : undefined;
      const isNaming = namingKeys.has(field.key);
      return { head: heads[index], field, component, choices, pattern, isNaming };
    });
  }

  #entriesOf(
    { head, field, component, choices }: Column,
    cell: unknown,
    text: string,
    filterValue?: unknown,
  ): DataEntry[] | undefined {
    if (FORMULA_ERROR.test(text)) return undefined;
    if (component && takesSeveral(component))
      return severalEntries(field.key, text, (name) => choices?.entriesFor(name, filterValue));
    const chosen = choices?.entriesFor(text, filterValue);
    if (chosen) return chosen;
    const button = component && unnamedButton(component, text);
    if (button || (choices && !choices.takesAnyText)) return button && [button];
    const number = field.type === "number" ? numberIn(cell, component) : undefined;
    if (isRounded(cell) && number !== undefined) this.#noteRounding(head, cell.value, number);
    const value = number ?? this.#valueOf(text, field.type, component);
    return value === undefined ? undefined : [{ k: field.key, v: value }];
  }

  #noteRounding(head: string, value: number, kept: number): void {
    const former = this.#mostRounded.get(head) ?? { value, kept: value };
    if (Math.abs(kept / value - 1) > Math.abs(former.kept / former.value - 1))
      this.#mostRounded.set(head, { value: withoutNoise(value), kept });
  }

  #refusalOf({ component, pattern }: Column, value: unknown, text: string): string | undefined {
    if (pattern && this.#misfits.has(`${pattern}\n${text}`)) return WRONG_FORM;
    return component && refusalOf(component, value, this.#today);
  }

  #valueOf(text: string, type: string, component: PageComponent | undefined): unknown {
    if (type === "number") return this.#numberIn(text, component);
    if (type === "boolean") return readFlag(text);
    if (type === "date")
      return this.access.caller.byOwnClock(() => this.#dates.dayIn(text, textIn(component?.format)));
    if (type === "time") return /^\d\d?:/.test(text) ? readTime(text) : undefined;
    return text;
  }

  #numberIn(text: string, component: PageComponent | undefined): number | undefined {
    const numbers = this.#marks.numbersIn(text);
    if (numbers.length < 2) return numbers[0];
    const own = this.#isWrittenAsOwn ? parseNumber(text, numberMarksOf(this.access.caller.user)) : undefined;
    if (own !== undefined) return own;
    const whole = component && placesOf(component) === 0 ? numbers.filter(Number.isInteger) : [];
    if (whole.length === 1) return whole[0];
    throw new Refusal(
      400,
      `"${text}" can mean ${numbers.join(" or ")}. Save the file as .xlsx to make it clear.`,
    );
  }

  /** Whether nothing speaks against the user's marks. Where the comma is the decimal mark, semicolons separate cells. */
  get #isWrittenAsOwn(): boolean {
    const { decimal } = numberMarksOf(this.access.caller.user);
    return !this.#marks.areMixed && this.#delimiter !== (decimal === "," ? "," : ";");
  }
}

/**
 * The number in a workbook's cell, rounded for a field that keeps as much as the sheet shows of it, such as 12.35 of 12.345678.
 * What is shown is never rounded: the field refuses what it can't keep.
 */
function numberIn(cell: unknown, component: PageComponent = { xtype: "" }): number | undefined {
  if (typeof cell === "number") return withoutNoise(cell);
  if (!isRounded(cell)) return undefined;
  const places = placesOf(component);
  return cell.places <= places ? roundTo(cell.value, places) : cell.value;
}

function isRounded(cell: unknown): cell is RoundedCell {
  return typeof cell === "object" && cell !== null && "places" in cell;
}

function ifRight<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch (error) {
    if (error instanceof Refusal) return undefined;
    throw error;
  }
}

/** A whole number such as 1.500, whose mark can only part thousands, written so that it says this everywhere: 1.500,0. */
function withDecimals(text: string): string {
  return text
    .trim()
    .replace(/^-?[1-9]\d{0,2}([.,])(?!000)\d{3}$/, (all, mark) => all + (mark === "." ? ",0" : ".0"));
}

/** What a list offers to users of a language. */
export function offerOfList({ items, valueField = false, customFields = [] }: List, language: string): Offer {
  return translateItems(items, { valueField, customFields, language, unique: false });
}

/** Commas part the names of several items, unless one of them has commas in its name: as where they are typed. */
function severalEntries(
  key: string,
  text: string,
  entriesFor: (name: string) => DataEntry[] | undefined,
): DataEntry[] | undefined {
  const whole = entriesFor(text);
  const chosen = whole ? [whole] : text.split(",").map((name) => entriesFor(name.trim()));
  if (!chosen.every((entries) => entries !== undefined)) return undefined;
  const items = new Map(chosen.map((entries) => [entries[0].v, entries]));
  return [...items.values()].flatMap((entries, row) =>
    entries.map(({ k, v }) => ({ k: `${key}.${row}._${k.slice(key.length)}`, v })),
  );
}

function patternOf(component: PageComponent | undefined): string | undefined {
  const regex = textIn(component?.regex);
  return compilePattern(regex) && regex;
}

function textIn(setting: unknown): string | undefined {
  return typeof setting === "string" && setting ? setting : undefined;
}

/**
 * A cell as it would be typed. Workbooks know no time zone: their dates are read as UTC. They store a time as a part of
 * its day, which can fall just short of the minute.
 */
function textOf(cell: unknown, type: string | undefined): string {
  if (typeof cell === "number") return String(withoutNoise(cell));
  if (isRounded(cell)) return textOf(cell.value, type);
  if (!(cell instanceof Date)) return String(cell ?? "").trim();
  const moment = new Date(Math.round(cell.getTime() / 1000) * 1000).toJSON() ?? "";
  const [day, time] = [moment.slice(0, 10), moment.slice(11, 16)];
  if (type === "time" || daysZero.includes(day)) return time;
  return type === "date" || time === "00:00" ? day : `${day} ${time}`;
}
