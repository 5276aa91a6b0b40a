import { captionOfRow } from "../../src/base/calculation/captionOfRow.ts";
import { clamp } from "../../src/base/numbers/clamp.ts";
import { summarize } from "../../src/base/numbers/summarize.ts";
import { controlType } from "../../src/base/templates/controlTypes.ts";
import { usualSize } from "../../src/base/templates/fieldMedia.ts";
import { textOfNotes } from "../../src/base/templates/noteList.ts";
import { childrenOf, type PageComponent } from "../../src/base/templates/PageComponent.ts";
import { shownText } from "../../src/base/templates/shownText.ts";
import { cellsIn } from "../../src/base/templates/storedTexts.ts";
import { counterText } from "../../src/base/text/counterText.ts";
import { plainText } from "../../src/base/text/plainText.ts";
import type { Drawing } from "./drawings.ts";
import type { ExportedForm } from "./ExportedForm.ts";
import { measurementsOf } from "./measurementsOf.ts";
import type { PageReader, Part } from "./PageReader.ts";

/** What a print consists of, from top to bottom. */
export type Block =
  | { kind: "page"; text: string }
  | { kind: "heading"; text: string }
  | { kind: "text"; text: string }
  | { kind: "value"; label: string; text: string }
  | { kind: "code"; text: string }
  /** A place to sign or draw in by hand, in the pixels of its field. */
  | { kind: "frame"; label: string; width: number; height: number }
  /** What follows belongs to no row any more. */
  | { kind: "end" }
  | ({ kind: "table" } & PrintedTable)
  | ({ kind: "picture"; label: string; width?: number } & Drawing);

/** Without heads, the rows stand alone. */
export interface PrintedTable {
  heads: string[];
  rows: string[][];
  /** The last row, which sums up what is above it. */
  totals?: string[];
  /** So many of the first columns say what a row is about. */
  leading: number;
  /** Its columns hold measures: it has as many parts as it takes to break none, as half of one reads as another. */
  isMeasured?: boolean;
}

export interface PrintOptions {
  language?: string;
  /** All when empty. */
  pageIds?: readonly string[];
}

/** To lay out more takes far longer than ten seconds, in which others wait for their files. */
const MOST_LETTERS = 2_000_000;
/** Each text takes as much time as so many letters. */
const LETTERS_PER_TEXT = 40;
/** More can't be read on paper. */
const MOST_COLUMNS = 100;

/** What stands on a document's pages, under the template's own captions. */
export function outlineOf(form: ExportedForm, { language, pageIds = [] }: PrintOptions = {}): Block[] {
  const reader = form.read("print");
  const pages = form.pages(language).filter(({ itemId = "" }) => !pageIds.length || pageIds.includes(itemId));
  const outline = new Outline(reader, form.valuesIn(reader, pages, language));
  return [...outline.below(reader.partsOf(pages))];
}

class Outline {
  #lettersLeft = MOST_LETTERS;
  #isEnded = false;

  constructor(
    readonly reader: PageReader,
    /** By data key, as people read them. */
    readonly values: ReadonlyMap<string, unknown>,
  ) {}

  *below(parts: Iterable<Part>): Generator<Block> {
    for (const part of parts) {
      if (this.#lettersLeft <= 0) return yield* this.#end();
      yield* this.#blocksOf(part);
    }
  }

  *#end(): Generator<Block> {
    if (!this.#isEnded)
      yield { kind: "text", text: "This print ends here: the document is too long for one." };
    this.#isEnded = true;
  }

  *#blocksOf(part: Part): Generator<Block> {
    const { component, parts, rows } = part;
    const { xtype, key } = component;
    const title = plainText(component.title);
    if (rows) yield* this.#rowsOf(part, title);
    else if (xtype === "page") yield* headed("page", plainText(component.caption), this.below(parts));
    else if (xtype === "table") yield* headed("heading", title, this.#table(part));
    else if (controlType(xtype).isMeasurementTable || xtype === "flextable")
      yield* headed("heading", title || labelOf(component), this.#blockTable(part));
    else if (xtype === "checkboxgroup" || xtype === "radiogroup") yield this.#boxes(part);
    else if (xtype === "label") yield this.#text(plainText(component.text));
    else if (key || xtype === "image") yield* this.#field(part);
    else yield* headed("heading", title, this.below(parts));
  }

  /** Rows that are counted on the screen have the same numbers here. */
  *#rowsOf({ component, rows = [] }: Part, title: string): Generator<Block> {
    const [pattern] = childrenOf(component);
    const name = title || labelOf(component);
    let hasRows = false;
    for (const { path, position, parts } of rows) {
      if (this.#lettersLeft <= 0) return yield* this.#end();
      const isPage = component.xtype === "dynamicpages";
      const text = isPage
        ? plainText(captionOfRow(this.reader.form, String(pattern.caption ?? ""), path, position))
        : `${name} ${numberOf(path, counterIn(pattern))}`;
      const inner = isPage ? [...parts].flatMap((page) => [...page.parts]) : parts;
      hasRows = true;
      yield this.#count({ kind: "heading", text: text.trim() || `${name} ${position + 1}` });
      yield* this.below(inner);
    }
    if (hasRows) yield { kind: "end" };
  }

  *#field(part: Part): Generator<Block> {
    const { component, place } = part;
    const { xtype } = component;
    const label = labelOf(component);
    const { dataType, isFormField } = controlType(xtype);
    if (xtype === "counter" || xtype === "pagenumber" || xtype === "pagestotal") return; // numbered by the print itself
    if (xtype === "attachmentbutton") {
      const names = this.reader.attachmentsOf(part);
      if (names.length) yield this.#value(label, names.join("\n"));
      return;
    }
    if (dataType === "file" || xtype === "image") {
      yield* this.#media(part, label);
      return;
    }
    const value = this.values.get(place);
    // Scanners compare codes: they hold what is stored, whoever prints them.
    const text = xtype === "vexo-qrcode" ? String(value ?? "") : shownText(value, component);
    if (xtype === "vexo-qrcode" && text) yield this.#count({ kind: "code", text });
    else if (xtype === "checkbox")
      yield this.#value(plainText(component.fieldLabel), checkText(value, component));
    else if (text || (isFormField && xtype !== "infofield" && xtype !== "vexo-qrcode"))
      yield this.#value(label, text);
  }

  /** A printed form can still be signed and drawn on; photos and videos can't be added by hand. */
  *#media(part: Part, label: string): Generator<Block> {
    const { xtype, width, height } = part.component;
    const isStatic = xtype === "image";
    const wanted = isStatic && typeof width === "number" ? width : undefined;
    const drawing = this.reader.drawingOf(part);
    if (drawing) {
      yield this.#count({ kind: "picture", label: isStatic ? "" : label, width: wanted, ...drawing }, 10);
      const notes = textOfNotes(drawing.notes ?? []);
      if (notes) yield this.#value("", notes);
    }
    if (isStatic || drawing) return;
    if (xtype !== "canvas") return yield this.#value(label, "");
    const size = { width: Number(width) || usualSize.width, height: Number(height) || usualSize.height };
    yield this.#count({ kind: "frame", label, ...size }, 10);
    const notes = this.values.get(`${part.place}-notes`);
    if (notes) yield this.#value("", String(notes));
  }

  /** All that can be chosen, as on a form of paper. */
  #boxes(group: Part): Block {
    const chosen = this.reader.choiceOf(group);
    const isOn = (box: Part) =>
      group.component.xtype === "radiogroup" ? box.place === chosen?.place : this.values.get(box.place);
    const texts = Array.from(group.parts, (box) =>
      `${plainText(box.component.fieldLabel)} ${checkText(isOn(box), box.component)}`.trim(),
    );
    return this.#value(labelOf(group.component), texts.join("   "));
  }

  *#table(part: Part): Generator<Block> {
    const { component, place } = part;
    const { columns, rows } = this.reader.tableOf(part);
    const textIn = (position: number, { column, key }: (typeof columns)[number]) => {
      const path = `${place}.${position}.`;
      if (column.xtype === "countercol")
        return numberOf(path, { ...column, startCount: column.startCount || 1 });
      if (column.xtype === "vexo-attachmentcol")
        return this.reader.attachmentsOf({ place: path + key }).join("\n");
      if (column.xtype === "checkcol") return checkText(this.values.get(path + key), column).trim();
      const text = shownText(this.values.get(path + key), column);
      // Names of groups may begin with a number and a line, which only give them their order.
      return key === component.group ? text.replace(/^\d+\|/, "") : text;
    };
    const texts = function* () {
      for (const { position } of rows) yield columns.map((column) => textIn(position, column));
    };
    const totals = columns.map(({ column, key }) => {
      const { summaryType } = column;
      if (!summaryType) return "";
      const values = rows.map(({ cells }) => cells[key]);
      const total = summarize(values, summaryType as Parameters<typeof summarize>[1]);
      return summaryType === "count" ? String(total) : shownText(total, column);
    });
    const heads = columns.map((column) => column.heads.map(plainText).filter(Boolean).join("\n"));
    yield* this.#printed(
      {
        heads: component.hideHeaders ? [] : heads,
        rows: texts(),
        totals: totals.some(Boolean) ? totals : undefined,
        leading: columns[0]?.column.xtype === "countercol" ? 2 : 1,
      },
      columns.length,
    );
  }

  *#blockTable(part: Part): Generator<Block> {
    const { component, place } = part;
    if (component.xtype === "flextable") {
      const value = this.reader.valueOf(part);
      const cells = value ? cellsIn(value) : emptySheet(component);
      const [heads = [], ...rows] = cells;
      const width = cells.reduce((most, row) => Math.max(most, row.length), 0);
      yield* this.#printed({ heads, rows, leading: 1 }, width);
      return;
    }
    yield* this.#printed(measurementsOf(this.reader.form, component, place, this.values));
  }

  /** A table, as far as there is room for it. It says what is missing. */
  *#printed(
    { heads, rows, totals, leading, isMeasured }: Omit<PrintedTable, "rows"> & { rows: Iterable<string[]> },
    width = heads.length,
  ): Generator<Block> {
    const columns = Math.min(width, MOST_COLUMNS);
    const fill = (row: string[]) => Array.from({ length: columns }, (_, at) => row[at] ?? "");
    const printed: string[][] = [];
    let isCut = false;
    for (const row of rows) {
      isCut = this.#lettersLeft <= 0;
      if (isCut) break;
      printed.push(fill(row).map((text) => this.#cut(text)));
    }
    if (columns > 0)
      yield {
        kind: "table",
        heads: heads.length ? fill(heads) : [],
        rows: printed,
        totals: totals && fill(totals),
        leading,
        isMeasured,
      };
    if (width > columns) yield { kind: "text", text: `Only ${columns} of ${width} columns are printed.` };
    if (isCut) yield { kind: "text", text: `Only the first ${printed.length} rows are printed.` };
  }

  #value(label: string, text: string): Block {
    return { kind: "value", label, text: this.#cut(text) };
  }

  #text(text: string): Block {
    return { kind: "text", text: this.#cut(text) };
  }

  #count(block: Block, texts = 1): Block {
    this.#lettersLeft -= texts * LETTERS_PER_TEXT;
    return block;
  }

  #cut(text: string): string {
    const left = Math.max(0, this.#lettersLeft);
    this.#lettersLeft -= text.length + LETTERS_PER_TEXT;
    return text.length > left ? `${text.slice(0, left)} … (cut)` : text;
  }
}

/** A title stands above something. */
function* headed(kind: "page" | "heading", text: string, blocks: Iterable<Block>): Generator<Block> {
  let isFirst = true;
  for (const block of blocks) {
    if (isFirst && text) yield { kind, text };
    isFirst = false;
    yield block;
  }
}

/** What the screen begins a free-form sheet with: the first row and column are headers. */
function emptySheet({ rows = 2, cols = 2 }: PageComponent): string[][] {
  const count = (wanted: unknown) => clamp(Math.trunc(Number(wanted)) || 0, 0, 1000);
  return Array.from({ length: count(rows) + 1 }, () => Array(count(cols) + 1).fill(""));
}

/** What people read beside the field; where the page has nothing there, what its designer calls it. */
function labelOf({ fieldLabel, boxLabel, text, title, label, keyName }: PageComponent): string {
  return plainText(fieldLabel || boxLabel || text || title || label || keyName);
}

function numberOf(rowPath: string, counter: Partial<PageComponent> = {}): string {
  const { prefix, suffix, startCount, fullPath } = counter;
  return counterText(rowPath, { prefix, suffix, startCount, fullPath });
}

/** The counter of a repeated row, in the row itself or in one of its boxes. */
function counterIn(component: PageComponent): PageComponent | undefined {
  if (component.xtype === "counter") return component;
  if (component.key) return undefined;
  return childrenOf(component).reduce<PageComponent | undefined>(
    (found, child) => found ?? counterIn(child),
    undefined,
  );
}

/** A box with its label: "☑ Organic". */
function checkText(isChecked: unknown, { xtype, boxLabel }: PageComponent): string {
  const [on, off] = xtype === "radio" ? ["●", "○"] : ["☑", "☐"];
  return `${isChecked ? on : off}\u00a0${plainText(boxLabel)}`;
}
