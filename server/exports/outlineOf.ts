import { fractionText } from "../../src/base/numbers/fractions.ts";
import { formatNumber, plainNumber, roundTo } from "../../src/base/numbers/numberFormat.ts";
import { controlType } from "../../src/base/templates/controlTypes.ts";
import { joinMedia, type Media } from "../../src/base/templates/fieldMedia.ts";
import { childrenOf, type PageComponent } from "../../src/base/templates/PageComponent.ts";
import { placesOf } from "../../src/base/templates/placesOf.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { FileRef } from "../forms/Form.ts";
import type { ExportedForm } from "./ExportedForm.ts";
import { fieldsOf, isFileField } from "./fieldsOf.ts";

/** What a print consists of, from top to bottom. */
export type Block =
  | { kind: "page" | "heading"; text: string }
  | { kind: "value"; label: string; text: string }
  | { kind: "table"; heads: string[]; rows: string[][] }
  | ({ kind: "picture"; label: string } & Drawing);

export interface Drawing {
  fileId: string;
  /** What is drawn on it, in a picture of its own. */
  layerId?: string;
}

export interface PrintOptions {
  language?: string;
  /** All when empty. */
  pageIds?: readonly string[];
}

/** What has been filled in on a document's pages, under the template's own captions. */
export function outlineOf(form: ExportedForm, { language, pageIds = [] }: PrintOptions = {}): Block[] {
  const outline = new Outline(form);
  return form
    .pages(language)
    .filter(({ itemId = "" }) => !pageIds.length || pageIds.includes(itemId))
    .flatMap((page) => headed("page", plain(page.caption), outline.below(page, "")));
}

class Outline {
  /** The numbers of the rows that hold anything, by the key of their repeated part. */
  readonly #rows = new Map<string, Set<number>>();
  readonly #ruled: ReadonlySet<string>;

  constructor(readonly form: ExportedForm) {
    for (const key of [...form.values.keys(), ...form.files.map((file) => file.key)])
      for (const { 1: row, index } of key.matchAll(/\.(\d+)(?=\.)/g)) {
        const part = key.slice(0, index);
        this.#rows.set(part, (this.#rows.get(part) ?? new Set<number>()).add(Number(row)));
      }
    this.#ruled = new Set(form.template.conditionalStyles?.flatMap(({ fields = [] }) => fields));
  }

  below(container: PageComponent, path: string): Block[] {
    return childrenOf(container).flatMap((component) => this.#blocksOf(component, path));
  }

  #blocksOf(component: PageComponent, path: string): Block[] {
    const { key, itemId = "", shallow, items, hidden, xtype } = component;
    const own = path + key;
    // A hidden field is printed only if a rule can show it.
    if (hidden && !this.#ruled.has(key ? removeKeyIndices(own) : itemId)) return [];
    const title = plain(component.title);
    if (!key) return headed("heading", title, this.below(component, path));
    if (controlType(xtype).hasSchema) return headed("heading", title, this.#table(component, own));
    if (!items) return this.#field(component, own);
    if (shallow)
      return headed("heading", title, [...this.#field(component, own), ...this.below(component, path)]);
    const rows = this.#rowsOf(own).flatMap((row) =>
      headed("heading", `${title || labelOf(component)} ${row + 1}`, this.below(component, `${own}.${row}.`)),
    );
    return rows.length ? rows : headed("heading", title, this.below(component, `${own}.`));
  }

  #field(component: PageComponent, key: string): Block[] {
    const { values, files } = this.form;
    const label = labelOf(component);
    const isFile = [...fieldsOf([{ ...component, items: undefined }]).values()].some(isFileField);
    const value = values.get(isFile ? `${key}-notes` : key);
    const [heads, ...rows] = component.xtype === "flextable" ? cellsIn(value) : [];
    if (rows.length) return headed("heading", label, [{ kind: "table", heads, rows }]);
    const media = joinMedia(
      files.filter((file) => file.key === key),
      [],
    );
    return [
      ...media.map((content): Block => ({ kind: "picture", label, ...drawingOf(content) })),
      ...(value === undefined
        ? []
        : [{ kind: "value", label, text: this.#textOf(value, component) } as const]),
    ];
  }

  /** Columns without any value are left out. */
  #table(table: PageComponent, key: string): Block[] {
    const columns = new Map(columnsOf(table).map((column) => [column.key, column]));
    const format = this.form.values.get(`${key}-format`) ?? table.format;
    const own = new Map<string, string>();
    for (const [field, { name }] of fieldsOf([{ ...table, keyName: "_" }])) {
      const [, column] = field.split(".");
      const described = columns.get(column);
      if (column) own.set(column, described ? labelOf(described) : inWords(name?.split(".")[1] ?? column));
    }
    const heads = new Map<string, string>(own);
    const rows = this.#rowsOf(key).map((row) => {
      const cells = [...own].flatMap(([column, head]) =>
        this.#cells(columns.get(column) ?? { ...table, format }, `${key}.${row}.`, column, head),
      );
      for (const { id, head } of cells) heads.set(id, head);
      return new Map(cells.map(({ id, text }) => [id, text]));
    });
    const filled = [...heads].filter(([id]) => rows.some((row) => row.get(id)));
    const texts = rows.map((row) => filled.map(([id]) => row.get(id) ?? ""));
    return filled.length ? [{ kind: "table", heads: filled.map(([, head]) => head), rows: texts }] : [];
  }

  /** A row's own list, such as its sizes or samples, has a column for each name in it. */
  #cells(field: PageComponent, rowPath: string, column: string, head: string) {
    const textAt = (key: string) => this.#textOf(this.form.values.get(key), field);
    const key = rowPath + column;
    const isSign = field.xtype === "chemicaltesttable" && column === "sign";
    if (!this.#rows.has(key)) return [{ id: column, head, text: textAt(key) || (isSign ? "≤" : "") }];
    return this.#rowsOf(key).map((item) => {
      const path = `${key}.${item}.`;
      const [name, spec, limit, result] = ["name", "spec", "limit", "_"].map((member) =>
        textAt(path + member),
      );
      const measured = this.#rowsOf(`${path}measurements`).map((at) => textAt(`${path}measurements.${at}._`));
      const lines = [spec && `Spec ${spec}`, limit && `Limit ${limit}`, measured.join("; "), result];
      return { id: `${column}.${name || item}`, head: name, text: lines.filter(Boolean).join("\n") };
    });
  }

  #rowsOf(key: string): number[] {
    return [...(this.#rows.get(key) ?? [])].sort((a, b) => a - b);
  }

  #textOf(value: unknown, field: PageComponent): string {
    return typeof value === "number" ? numberText(value, field, this.form.decimal) : textOf(value);
  }
}

function headed(kind: "page" | "heading", text: string, blocks: Block[]): Block[] {
  return text && blocks.length ? [{ kind, text }, ...blocks] : blocks;
}

/** A free-form sheet stores its cells as one text: the JSON of its rows. */
export function cellsIn(value: unknown): string[][] {
  try {
    const rows: unknown[][] = JSON.parse(String(value));
    const width = rows.reduce((most, row) => Math.max(most, row.length), 1);
    return rows.map((row) => Array.from({ length: width }, (_, at) => textOf(row[at] ?? "")));
  } catch {
    return []; // it is written as the text that it is
  }
}

/** "LowerTolerance" gives "Lower Tolerance". */
function inWords(name: string): string {
  return name.replace(/(?<=[a-z])(?=[A-Z])/g, " ");
}

function columnsOf(component: PageComponent): PageComponent[] {
  return childrenOf(component).flatMap((column) => [column, ...columnsOf(column)]);
}

function labelOf({ fieldLabel, boxLabel, text, title, label, keyName, key }: PageComponent): string {
  return plain(fieldLabel || boxLabel || text || title || label || keyName || key);
}

/** Captions of templates may hold markup. */
function plain(caption: unknown): string {
  return typeof caption === "string" ? caption.replace(/<\/?[a-z][^<>]*>/gi, " ").trim() : "";
}

function textOf(value: unknown): string {
  if (typeof value === "boolean") return value ? "Yes" : "No";
  return typeof value === "object" ? JSON.stringify(value) : String(value ?? "");
}

/** As the field shows it: a reader could take 25.412 for thousands where the screen says 25,412. */
function numberText(value: number, field: PageComponent, decimal: string): string {
  const { xtype, format, showDecimal } = field;
  if (format === "imperial" || (xtype === "vexo-fractionfield" && !showDecimal)) return fractionText(value);
  const shown = roundTo(value, placesOf(field));
  return typeof format === "string" && format ? formatNumber(shown, format) : plainNumber(shown, decimal);
}

/** A signature is a layer without a picture below it. */
function drawingOf({ files }: Media<FileRef>): Drawing {
  const named = (wanted: string) => files.find(({ property = "src" }) => property === wanted)?.fileId;
  const [picture, layer] = [named("src"), named("canvasSrc")];
  return picture ? { fileId: picture, layerId: layer } : { fileId: layer ?? "" };
}
