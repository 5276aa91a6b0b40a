import type { ClosedForm } from "../../src/base/calculation/ClosedForm.ts";
import { presentValues } from "../../src/base/calculation/convertedChoices.ts";
import {
  countRows,
  readMeasurements,
  readTable,
  type StoredRow,
} from "../../src/base/calculation/readRows.ts";
import { rowsWithEntries } from "../../src/base/calculation/withRowsCounted.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import type { DocumentContent } from "../../src/base/entries/DocumentData.ts";
import { separators } from "../../src/base/numbers/numberFormat.ts";
import { chosenText } from "../../src/base/templates/chosenText.ts";
import { controlType, USUAL_SIGN } from "../../src/base/templates/controlTypes.ts";
import { shownFiles } from "../../src/base/templates/fieldMedia.ts";
import { childrenOf, type PageComponent } from "../../src/base/templates/PageComponent.ts";
import { PageFields } from "../../src/base/templates/PageFields.ts";
import { proposedEntries } from "../../src/base/templates/proposedEntries.ts";
import { nameOfButton } from "../../src/base/templates/radioButtons.ts";
import { compareNaturally } from "../../src/base/text/compareNaturally.ts";
import { plainText } from "../../src/base/text/plainText.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { groupBy } from "../../src/base/values/groupBy.ts";
import { isBlank } from "../../src/base/values/isEmpty.ts";
import { valueOfType } from "../../src/base/values/valueOfType.ts";
import { Refusal } from "../base/Refusal.ts";
import type { Attachment } from "../records/Form.ts";
import type { FileRef } from "../records/FormContent.ts";
import { type Drawing, drawingIn } from "./drawings.ts";

/** A component in its place in a document, with all that rules make of it there. */
export interface Part {
  component: PageComponent;
  /** Its data key; for one without data its item id, behind the rows that it lies in. */
  place: string;
  /** What lies in it, read when it is asked for. */
  parts: Iterable<Part>;
  /** The rows of a repeated part. */
  rows?: Iterable<Row>;
}

interface Row {
  position: number;
  /** "findings.2." */
  path: string;
  parts: Iterable<Part>;
}

/** What a table shows. */
export interface ShownTable {
  /** With the headers above each, from the outermost on. */
  columns: readonly { column: PageComponent; key: string; heads: readonly unknown[] }[];
  rows: readonly { position: number; cells: StoredRow }[];
}

/** Rows without any data count, too, but a slip such as row 900,000 mustn't bring as many. */
const MOST_EMPTY_ROWS = 1000;
/** Templates can repeat rows within rows. */
const MOST_PARTS = 1_000_000;

/** Goes through the pages of a document that nobody has open, and finds what its readers see there. */
export class PageReader {
  readonly #files: ReadonlyMap<string, readonly FileRef[]>;
  readonly #present: (data: DataEntry[]) => DataEntry[];
  #count = 0;

  constructor(
    readonly form: ClosedForm,
    files: readonly FileRef[],
    /** Those that came with a template may name no fields. */
    readonly attachments: readonly (Pick<Attachment, "name" | "deletedAt"> & { keys?: string[] })[],
  ) {
    this.#files = groupBy(files, ({ key }) => key);
    this.#present = presentValues(form.template.keyMap);
  }

  *partsOf(components: readonly PageComponent[], path = ""): Generator<Part> {
    for (const component of components) {
      if (++this.#count > MOST_PARTS) throw new Refusal(413, "This document is too large for a file.");
      const place = path + (component.key || component.itemId || "");
      const shown = this.form.shown(component, place);
      if (shown && !(shown.hideEmpty && this.#isEmpty(shown, place))) yield this.#partOf(shown, place, path);
    }
  }

  /** What a field holds: the document's value, that of the field that it repeats, or the template's own. */
  valueOf({ component, place }: Pick<Part, "component" | "place">): unknown {
    const { document, repeaters } = this.form;
    const source = repeaters.toSource(place);
    if (document.isCleared(source)) return undefined;
    const stored = component.key ? document.getValue(source) : null;
    return readAs(component, stored ?? component.value ?? component.checked);
  }

  filesOf({ component, place }: Pick<Part, "component" | "place">): FileRef[] {
    const filesAt = (key = "") => this.#files.get(key) ?? [];
    return shownFiles(filesAt(this.form.repeaters.toSource(place)), filesAt(component.itemId));
  }

  drawingOf(part: Pick<Part, "component" | "place">): Drawing | undefined {
    const { component, place } = part;
    const notesKey = `${this.form.repeaters.toSource(place)}-notes`;
    const notes = component.xtype === "canvas" ? this.form.document.getValue(notesKey) : null;
    return drawingIn(this.filesOf(part), notes);
  }

  attachmentsOf({ place }: Pick<Part, "place">): string[] {
    const own = this.attachments.filter(({ keys = [], deletedAt }) => !deletedAt && keys.includes(place));
    return own.map(({ name }) => name);
  }

  /** The chosen one of a group's buttons; nothing while none is. */
  choiceOf(group: Part): Part | undefined {
    const value = this.valueOf(group) ?? null;
    for (const radio of group.parts) {
      // A button can be chosen from the start, and one without a name has only a value of its own.
      if (value === null ? this.valueOf(radio) : nameOfButton(radio.component) === value) return radio;
    }
    return undefined;
  }

  /** A table whose rows are grouped on the screen has them in that order, with the names of the groups in a column. */
  tableOf({ component: table, place }: Part): ShownTable {
    const { rows: stored, shared } = readTable(this.form, place, table);
    const positions = wholeRows(stored.length, Object.keys(stored).map(Number));
    const hidden = this.form.hiddenRowsOf(place, positions);
    const { group } = table;
    const columns = this.#columnsOf(table, group, []);
    const rows = positions
      .filter((position) => !hidden.has(position))
      .map((position) => {
        const cells = { ...stored[position], ...shared };
        for (const { key, column } of columns) if (key in cells) cells[key] = readAs(column, cells[key]);
        return { position, cells };
      });
    if (typeof group === "string" && group)
      rows.sort((one, other) => inGroupOrder(one.cells[group], other.cells[group]));
    return { columns, rows };
  }

  /** All values that the pages show, under the keys of the places where they are shown. */
  *entriesIn(parts: Iterable<Part>): Generator<DataEntry> {
    for (const part of parts) {
      const { component, place } = part;
      if (component.xtype === "table") yield* this.#cellsOf(part);
      else if (component.xtype === "radiogroup" && component.key) {
        const chosen = this.choiceOf(part);
        if (chosen) yield { k: place, v: plainText(chosen.component.boxLabel) || this.valueOf(part) };
      } else {
        if (component.key && !part.rows)
          for (const { k, v } of this.#entriesOf(part)) yield { k, v: readAs(component, v) };
        if (component.xtype === "chemicaltesttable") yield* this.#usualSigns(place);
        yield* this.entriesIn(part.parts);
        for (const row of part.rows ?? []) yield* this.entriesIn(row.parts);
      }
    }
  }

  /** The parts with all that lies in them. */
  *allIn(parts: Iterable<Part>): Generator<Part> {
    for (const part of parts) {
      yield part;
      yield* this.allIn(part.parts);
      for (const row of part.rows ?? []) yield* this.allIn(row.parts);
    }
  }

  #partOf(component: PageComponent, place: string, path: string): Part {
    const { xtype, key, shallow, items = [] } = component;
    const part = { component, place };
    if (controlType(xtype).hasSchema) return { ...part, parts: [] };
    if (!key || shallow) return { ...part, parts: again(() => this.partsOf(items, path)) };
    if (xtype !== "dynamicpanel" && xtype !== "dynamicpages")
      return { ...part, parts: again(() => this.partsOf(items, `${place}.`)) };
    return { ...part, parts: [], rows: again(() => this.#rowsOf(component, place)) };
  }

  *#rowsOf(component: PageComponent, place: string): Generator<Row> {
    const { document, repeaters } = this.form;
    const count = countRows(this.form, place, component, true);
    const holdsEntries = component.hideEmptyChildren
      ? rowsWithEntries(document, this.form.template)
      : () => true;
    const paths = [place, repeaters.toSource(place)].map((key) => `${key}.`);
    const filled = count > MOST_EMPTY_ROWS ? filledRows(document.content, paths) : [];
    const [pattern] = childrenOf(component);
    for (const position of wholeRows(count, filled)) {
      const path = `${place}.${position}.`;
      if (!pattern || !this.form.shown(pattern, path)) continue; // a rule can hide a whole row
      if (!holdsEntries(`${place}.${position}`)) continue;
      yield { position, path, parts: again(() => this.partsOf([pattern], path)) };
    }
  }

  #isEmpty(component: PageComponent, place: string): boolean {
    const { document, repeaters } = this.form;
    if (component.items && !component.shallow) return countRows(this.form, place, component, true) === 0;
    const hasEntries = document.getRecords(repeaters.toSource(place), true).length > 0;
    return (
      !hasEntries &&
      this.valueOf({ component, place }) === undefined &&
      !this.filesOf({ component, place }).length
    );
  }

  #columnsOf(parent: PageComponent, group: unknown, above: readonly unknown[]): ShownTable["columns"] {
    return childrenOf(parent).flatMap((column) => {
      const { key = "", xtype, hideOnPrint, hidden } = column;
      const isSettled = this.form.medium === "print" && typeof hideOnPrint === "boolean";
      if (isSettled ? hideOnPrint : hidden && key !== group) return [];
      const heads = [...above, column.text];
      if (xtype === "gridcolumn") return this.#columnsOf(column, group, heads);
      return key ? [{ column, key, heads }] : []; // a button in each row
    });
  }

  *#cellsOf(part: Part): Generator<DataEntry> {
    const { place } = part;
    const { columns, rows } = this.tableOf(part);
    for (const { key, column } of columns) {
      for (const { position, cells } of rows)
        for (const [name, value] of Object.entries(cells))
          if (name === key || name.startsWith(`${key}-`))
            yield* cellEntries(`${place}.${position}.${name}`, value);
      const total = `${place}-${key}-${column.summaryType}`;
      const v = this.form.document.getValue(total);
      if (v !== null) yield { k: total, v };
    }
  }

  /** What a table of tests shows before the limits that have no sign. */
  #usualSigns(place: string): DataEntry[] {
    return readMeasurements(this.form, place).flatMap(({ sign }, row) =>
      sign ? [] : { k: `${place}.${row}.sign`, v: USUAL_SIGN },
    );
  }

  #entriesOf(part: Part): DataEntry[] {
    const { component, place } = part;
    const source = this.form.repeaters.toSource(place);
    const isRepeatedText = source !== place && !component.xtype.endsWith("tagfield");
    const text = isRepeatedText ? chosenText(this.form.document, source) : null;
    if (text) return [{ k: place, v: text }];
    const fields = PageFields.of(this.form.template);
    const own = removeKeyIndices(source);
    const records = this.form.document
      .getRecords(source, true)
      .filter(({ k }) => !fields.isOfOther(removeKeyIndices(k), own));
    const entries = records.map(({ k, v }) => ({ k: place + k.slice(source.length), v }));
    // A field of several choices can repeat a single one.
    if (entries.length > 0) return source === place ? entries : this.#present(entries);
    const v = this.valueOf(part);
    return v === undefined || v === null ? [] : proposedEntries(component, place, v);
  }
}

/** What belongs to no group comes last. */
function inGroupOrder(one: unknown, other: unknown): number {
  const areBlank = Number(isBlank(one)) - Number(isBlank(other));
  return areBlank || compareNaturally(one, other);
}

/** A cell can hold several chosen items. */
function cellEntries(k: string, value: unknown): DataEntry[] {
  if (!Array.isArray(value)) return [{ k, v: value }];
  return value.flatMap((item, at) =>
    Object.entries(item ?? {}).map(([name, v]) => ({ k: `${k}.${at}.${name}`, v })),
  );
}

/** The positions of all rows, or only of those that hold something where there would be far too many. */
export function wholeRows(count: number, filled: readonly number[]): readonly number[] {
  return count <= filled.length + MOST_EMPTY_ROWS ? Array.from({ length: count }, (_, row) => row) : filled;
}

function filledRows({ data, files }: DocumentContent, paths: readonly string[]): number[] {
  const rows = new Set<number>();
  for (const key of [...data.map(({ k }) => k), ...files.map((file) => file.key)])
    for (const path of paths) if (key.startsWith(path)) rows.add(Number.parseInt(key.slice(path.length), 10));
  return [...rows].filter(Number.isInteger).sort((one, other) => one - other);
}

/** What can be gone through more than once, and is made anew each time. */
function again<T>(make: () => Iterable<T>): Iterable<T> {
  return { [Symbol.iterator]: () => make()[Symbol.iterator]() };
}

/** Some fields show markup as such, and whoever can't type a line break into a cell writes "<br>". */
function readAs({ xtype, htmlEncode, format }: PageComponent, stored: unknown): unknown {
  const value = valueOfType(stored, controlType(xtype).dataType, { marks: separators, format });
  if (typeof value !== "string") return value;
  if (xtype === "displayfield" && !htmlEncode) return plainText(value);
  return xtype === "gridcol" ? value.replace(/<br\s*\/?>/gi, "\n") : value;
}
