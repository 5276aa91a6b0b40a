import { controlType } from "../../src/base/templates/controlTypes.ts";
import { childrenOf, type PageComponent } from "../../src/base/templates/PageComponent.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import type { ExportedForm } from "./ExportedForm.ts";
import { fieldsOf, isFileField } from "./fieldsOf.ts";

/** What a print consists of, from top to bottom. */
export type Block =
  | { kind: "page" | "heading"; text: string }
  | { kind: "value"; label: string; text: string }
  | { kind: "table"; heads: string[]; rows: string[][] }
  | { kind: "picture"; label: string; fileId: string };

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
    const pictures = files.filter((file) => file.key === key);
    return [
      ...pictures.map(({ fileId = "" }): Block => ({ kind: "picture", label, fileId })),
      ...(value === undefined ? [] : [{ kind: "value", label, text: textOf(value) } as const]),
    ];
  }

  /** What a row holds in lists of its own, such as measurements by size, shares one cell. */
  #table(table: PageComponent, key: string): Block[] {
    const captions = new Map(columnsOf(table).map((column) => [column.key, labelOf(column)]));
    const heads = new Map<string, string>();
    for (const [field, { name }] of fieldsOf([{ ...table, keyName: "_" }])) {
      const [, column] = field.split(".");
      if (column) heads.set(column, captions.get(column) ?? name?.split(".")[1] ?? column);
    }
    const rows = this.#rowsOf(key).map((row) =>
      [...heads.keys()].map((column) => this.#cell(`${key}.${row}.${column}`)),
    );
    const filled = [...heads.keys()].map((_, at) => rows.some((row) => row[at]));
    const kept = (cells: string[]) => cells.filter((_, at) => filled[at]);
    return filled.includes(true)
      ? [{ kind: "table", heads: kept([...heads.values()]), rows: rows.map(kept) }]
      : [];
  }

  #cell(key: string): string {
    const { values } = this.form;
    if (!this.#rows.has(key)) return textOf(values.get(key));
    const lines = this.#rowsOf(key).map((row) => {
      const cell = (member: string) => this.#cell(`${key}.${row}.${member}`);
      const numbers = [cell("spec") && `(${cell("spec")})`, cell("measurements"), cell("_")];
      return [cell("name"), ...numbers].filter(Boolean).join(" ");
    });
    return lines.join(key.endsWith(".measurements") ? " / " : "\n");
  }

  #rowsOf(key: string): number[] {
    return [...(this.#rows.get(key) ?? [])].sort((a, b) => a - b);
  }
}

function headed(kind: "page" | "heading", text: string, blocks: Block[]): Block[] {
  return text && blocks.length ? [{ kind, text }, ...blocks] : blocks;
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
  if (typeof value === "number") return String(Number(value.toPrecision(12)));
  return typeof value === "object" ? JSON.stringify(value) : String(value ?? "");
}
