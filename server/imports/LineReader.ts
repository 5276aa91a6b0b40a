import { findPageComponents, firstOf } from "../../src/base/templates/findPageComponents.ts";
import type { KeyMapRow } from "../../src/base/templates/KeyMapRow.ts";
import type { PageComponent } from "../../src/base/templates/PageComponent.ts";
import { isObject } from "../../src/base/values/isObject.ts";
import { isFileField } from "../exports/fieldsOf.ts";
import type { DataEntry } from "../forms/Form.ts";
import type { FormAccess } from "../forms/FormAccess.ts";
import { Refusal } from "../http/Refusal.ts";
import type { List, ListItem } from "../lists/List.ts";
import { visibleLists } from "../lists/visibleLists.ts";
import type { Template } from "../templates/Template.ts";
import type { Import } from "./Import.ts";
import { refusalOf } from "./refusalOf.ts";

const flags: Record<string, boolean> = {
  true: true,
  yes: true,
  x: true,
  1: true,
  false: false,
  no: false,
  0: false,
};

/** The fields that a column can fill: those with one plain value in each document. */
export function importedFields({ keyMap }: Template): KeyMapRow[] {
  return keyMap.filter((field) => !/[.-]/.test(field.key) && !isFileField(field));
}

/** Reads the lines below a header as the values of documents. A header names a field by name, label or key, or by the map. */
export class LineReader {
  readonly #columns: (KeyMapRow | undefined)[];
  readonly #components: ReadonlyMap<string, PageComponent | undefined>;
  /** The caller's, whatever lists the template names. */
  readonly #listIds: ReadonlySet<string>;
  /** Of each list, by their texts and values. */
  readonly #items = new WeakMap<List, ReadonlyMap<string, ListItem>>();
  readonly unknownHeads: string[];

  constructor(
    readonly access: FormAccess,
    readonly template: Template,
    header: readonly unknown[],
    map: Import["map"] = [],
  ) {
    this.#listIds = new Set(visibleLists(access.store, access.caller).map(({ listId }) => listId));
    const fields = importedFields(template);
    const [names, byKey, labels] = (["name", "key", "label"] as const).map((member) =>
      firstByName(fields, (field) => [field[member]]),
    );
    const targets = firstByName(map, ({ sourceKey }) => [sourceKey]);
    const keys = fields.map(({ key }) => key);
    const found = findPageComponents(template.pages ?? [], keys);
    this.#components = new Map(keys.map((key) => [key, firstOf(found.get(key))]));
    const heads = header.map((head) => String(head ?? "").trim());
    this.#columns = heads.map(plain).map((head) => {
      const mapped = byKey.get(plain(targets.get(head)?.targetKey));
      return mapped ?? names.get(head) ?? byKey.get(head) ?? labels.get(head);
    });
    this.unknownHeads = heads.filter((head, index) => head && !this.#columns[index]);
    if (!this.#columns.some(Boolean))
      throw new Refusal(
        400,
        `The first line names no field of "${template.name}". The starter file has their names.`,
      );
  }

  /** Throws a `Refusal` that names the cell that is wrong. */
  read(cells: readonly unknown[]): DataEntry[] {
    return this.#columns.flatMap((field, index) => {
      const cell = cells[index];
      const text = cell instanceof Date ? textOfDate(cell, field?.type) : String(cell ?? "").trim();
      if (!field || !text) return [];
      const isNumber = field.type === "number" && typeof cell === "number";
      const entries = isNumber ? [{ k: field.key, v: withoutNoise(cell) }] : this.#entriesOf(field, text);
      const component = this.#components.get(field.key);
      const refusal = entries && component && refusalOf(component, entries[0].v);
      if (entries && !refusal) return entries;
      const misfit = `"${text.slice(0, 60)}" doesn't fit "${field.name ?? field.key}"`;
      throw new Refusal(400, refusal ? `${misfit}: ${refusal}` : `${misfit}.`);
    });
  }

  #entriesOf({ key, type, listReference }: KeyMapRow, text: string): DataEntry[] | undefined {
    const { type: listType, listId = "" } = listReference ?? {};
    const list =
      listType === "user" && this.#listIds.has(listId) ? this.access.store.lists.get(listId) : undefined;
    if (!list?.items.length) {
      const value = this.#valueOf(text, type);
      return value === undefined ? undefined : [{ k: key, v: value }];
    }
    const items = this.#items.get(list) ?? firstByName(flatten(list.items), ({ t, v }) => [t, v]);
    this.#items.set(list, items);
    const item = items.get(plain(text));
    if (!item) return undefined;
    return [
      { k: key, v: item.v || item.t },
      { k: `${key}-display`, v: item.t },
      ...(item.f ? [{ k: `${key}-filter`, v: item.f }] : []),
      ...(listReference?.saveCustomFields ? customEntries(key, item.cf) : []),
    ];
  }

  #valueOf(text: string, type: string): unknown {
    if (type === "number") return readNumber(text, this.access.caller.user.decimalSeparator === ",");
    if (type === "boolean")
      return Object.hasOwn(flags, text.toLowerCase()) ? flags[text.toLowerCase()] : undefined;
    if (type === "date") return readDay(text);
    if (type === "time") return /^([01]?\d|2[0-3]):[0-5]\d$/.test(text) ? text.padStart(5, "0") : undefined;
    return text;
  }
}

/** As the user writes numbers. What could be read in two ways is no number. */
function readNumber(text: string, hasDecimalComma: boolean): number | undefined {
  const plain = hasDecimalComma ? text.replace(/[.,]/g, (sign) => (sign === "," ? "." : ",")) : text;
  return /^[+-]?(\d+|[1-9]\d{0,2}(,\d{3})+)(\.\d+)?$/.test(plain)
    ? Number(plain.replaceAll(",", ""))
    : undefined;
}

/** Workbooks keep what a formula made of binary fractions, such as 0.30000000000000004. */
function withoutNoise(value: number): number {
  return Number(value.toPrecision(15));
}

/** "2026-03-01" or "1.3.2026". With slashes, day and month can't be distinguished. */
function readDay(text: string): string | undefined {
  const [, date, month, year] = /^(\d\d?)\.(\d\d?)\.(\d{4})$/.exec(text) ?? [];
  const day = year ? `${year}-${month.padStart(2, "0")}-${date.padStart(2, "0")}` : text;
  return new Date(day).toJSON()?.slice(0, 10) === day ? day : undefined;
}

/** Workbooks know no time zone: their dates are read as UTC. */
function textOfDate(date: Date, type: string | undefined): string {
  return type === "time" ? date.toISOString().slice(11, 16) : date.toISOString().slice(0, 10);
}

function customEntries(key: string, fields: unknown): DataEntry[] {
  return isObject(fields) ? Object.entries(fields).map(([name, v]) => ({ k: `${key}-${name}`, v })) : [];
}

function flatten(items: readonly ListItem[]): ListItem[] {
  return items.flatMap((item) => [item, ...flatten(item.items ?? [])]);
}

/** Of several things with one name, the first. */
function firstByName<T>(
  things: readonly T[],
  namesOf: (thing: T) => (string | null | undefined)[],
): ReadonlyMap<string, T> {
  const found = new Map<string, T>();
  for (const thing of things)
    for (const name of namesOf(thing).filter(Boolean).map(plain))
      if (!found.has(name)) found.set(name, thing);
  return found;
}

/** Names are the same in any case and normal form. */
function plain(name: string | null | undefined): string {
  return (name ?? "").normalize().toLowerCase();
}
