import { repeatersOfValues, Sources } from "../../src/base/calculation/Sources.ts";
import { partOf, rowsAround } from "../../src/base/entries/dataKeys.ts";
import { countAdded, nameOfPlace } from "../../src/base/entries/rowNames.ts";
import { blockNames } from "../../src/base/templates/nameEntries.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { Refusal } from "../base/Refusal.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { Template } from "../records/Template.ts";

export type Values = Pick<FormContent, "data" | "files" | "rowNames">;

/** A row, in whatever state of its document. */
export interface Row {
  /** Rows of one part stand in one order. */
  part: string;
  name: string;
  /** What stands in keys before the row's place: "walls" in "rooms.3.walls.0." */
  table: string;
  /** The row that it lies in. */
  around?: Row;
}

/** What a row is known by, in all states. */
export function idOf({ part, name }: Pick<Row, "part" | "name">): string {
  return `${part}.${name}`;
}

/** In all parts together: anybody can send a value for row 999,999 of each table. */
const MOST_ROWS = 1_000_000;

/** What a template says of the rows of its documents. */
export class RowSchema {
  readonly #sources: Sources;
  /** The samples, sizes and items in the rows of measurement tables: "tests.samples". Their names are values. */
  readonly #blocks: ReadonlySet<string>;

  constructor({ keyMap = [], repeaters = [] }: Partial<Pick<Template, "keyMap" | "repeaters">>) {
    this.#sources = new Sources(repeatersOfValues({ keyMap, repeaters }));
    this.#blocks = new Set(Array.from(blockNames(keyMap), (key) => key.slice(0, -".name".length)));
  }

  isBlock(path: string): boolean {
    return this.#blocks.size > 0 && this.#blocks.has(partOf(path));
  }

  isBlockName(key: string): boolean {
    return key.endsWith(".name") && this.isBlock(key.slice(0, -"name".length));
  }

  /** The paths of all rows around a key, from the outside in. */
  pathsAround(key: string): string[] {
    const rows = rowsAround(key);
    const [path] = (this.#blocks.size > 0 && /^.*\.\d+\.(?=_(?:-|$))/s.exec(key)) || [];
    return path && this.isBlock(path) ? [...rows, path] : rows;
  }

  /** A table that shows the rows of another part can add columns to them. */
  partOf(table: string): string {
    return this.#sources.sourceOf(table) ?? table;
  }
}

/** The names of a part's rows, in their order. */
export class NameList {
  readonly names: string[] = [];
  readonly #places = new Map<string, number>();
  #filled = 0;

  /** @param isGiven whether they are all that there are; otherwise, others go by their places */
  constructor(
    names: Iterable<string> = [],
    readonly isGiven = false,
  ) {
    for (const name of names) this.#add(name);
    this.#filled = countAdded(this.names);
  }

  /** Up to the last row that holds something, or was added. */
  get filled(): readonly string[] {
    return this.names.slice(0, this.#filled);
  }

  at(place: number): string {
    while (this.names.length <= place) this.#add(nameOfPlace(this.names.length));
    this.#filled = Math.max(this.#filled, place + 1);
    return this.names[place];
  }

  including(name: string): string {
    if (!this.#places.has(name)) this.#add(name);
    this.#filled = Math.max(this.#filled, this.#places.get(name)! + 1);
    return name;
  }

  placeOf(name: string): number | undefined {
    return this.#places.get(name) ?? (this.isGiven ? undefined : placeNamed(name));
  }

  #add(name: string): void {
    let own = name;
    while (this.#places.has(own)) own = `${own}#${this.names.length}`;
    this.#places.set(own, this.names.length);
    this.names.push(own);
  }
}

/** Where rows stand. */
export class RowOrder {
  /** By path. */
  readonly #rows = new Map<string, Row>();
  readonly #paths = new Map<Row, string | undefined>();

  /** @param lists by part */
  constructor(
    readonly schema: RowSchema,
    readonly lists = new Map<string, NameList>(),
  ) {}

  /** All that values were found in. */
  get rows(): Iterable<Row> {
    return this.#rows.values();
  }

  /** The innermost row around a key, and how much of the key leads to it. */
  rowAround(key: string): { row: Row; length: number } | undefined {
    let around: Row | undefined;
    let length = 0;
    for (const path of this.schema.pathsAround(key)) {
      const row = this.#rows.get(path) ?? this.#read(path, length, around);
      this.#rows.set(path, row);
      [around, length] = [row, path.length];
    }
    return around && { row: around, length };
  }

  /** From the outside in. */
  rowsAround(key: string): Row[] {
    const rows: Row[] = [];
    for (let row = this.rowAround(key)?.row; row; row = row.around) rows.unshift(row);
    return rows;
  }

  /**
   * The key that a value has in another order; nothing when its row isn't there.
   * @param rowThere what the row is called there
   */
  keyIn(order: RowOrder, key: string, rowThere = (row: Row) => row): string | undefined {
    const { row, length } = this.rowAround(key) ?? {};
    const path = row && order.pathOf(rowThere(row));
    return row ? path && path + key.slice(length) : key;
  }

  /** Nothing when the row doesn't stand here. */
  pathOf(row: Row): string | undefined {
    if (!this.#paths.has(row)) this.#paths.set(row, this.#findPath(row));
    return this.#paths.get(row);
  }

  /** Whether the part has a row of this name. */
  has(row: Pick<Row, "part" | "name">): boolean {
    return this.#placeOf(row) !== undefined;
  }

  protected listOf(part: string, isGiven = false): NameList {
    const list = this.lists.get(part) ?? new NameList([], isGiven);
    this.lists.set(part, list);
    return list;
  }

  protected nameAt(path: string, part: string): string {
    return this.listOf(part).at(placeIn(path));
  }

  #placeOf({ part, name }: Pick<Row, "part" | "name">): number | undefined {
    const list = this.lists.get(part);
    return list ? list.placeOf(name) : placeNamed(name);
  }

  #findPath(row: Row): string | undefined {
    const { table, around } = row;
    const path = around ? this.pathOf(around) : "";
    const place = this.#placeOf(row);
    return path === undefined || place === undefined ? undefined : `${path}${table}.${place}.`;
  }

  /** @param start where the row's own part of its path begins */
  #read(path: string, start: number, around: Row | undefined): Row {
    const table = path.slice(start, path.lastIndexOf(".", path.length - 2));
    const inRow = around && `${around.part}.${around.name}.${table}`;
    // The blocks of a measurement table are the same in all its rows, as columns are.
    const part = this.schema.isBlock(path)
      ? `${around?.part} ${table}`
      : (inRow ?? this.schema.partOf(table));
    return { part, name: this.nameAt(path, part), table, around };
  }
}

/** The rows of one state of a document. */
export class DocumentRows extends RowOrder {
  /** The names of blocks by their paths, and by their places in any row: not each row has them. */
  readonly #blockNames = new Map<string, string>();
  #free = MOST_ROWS;

  constructor(
    readonly values: Values,
    schema: RowSchema,
  ) {
    const { data, files, rowNames = {} } = values;
    const lists = Object.entries(rowNames).map(([part, names]) => [part, new NameList(names, true)] as const);
    super(schema, new Map(lists));
    const blocks = data.filter(({ k }) => schema.isBlockName(k));
    for (const { k, v } of blocks.toReversed()) {
      const path = k.slice(0, -"name".length);
      this.#blockNames.set(path, String(v)).set(removeKeyIndices(path) + placeIn(path), String(v));
    }
    for (const { k } of blocks.sort((one, other) => placeIn(one.k) - placeIn(other.k))) this.rowAround(k);
    for (const { k } of data) this.rowAround(k);
    for (const { key } of files) this.rowAround(key);
  }

  /** Values and files in another order, or only those under certain keys. What lies in rows that aren't there is left out. */
  valuesIn(order: RowOrder, isMeant: (key: string) => boolean = () => true): Pick<Values, "data" | "files"> {
    const keyFor = (key: string) => (isMeant(key) ? this.keyIn(order, key) : undefined);
    return {
      data: this.values.data.flatMap((entry) => {
        const k = keyFor(entry.k);
        return k === undefined ? [] : k === entry.k ? entry : { ...entry, k };
      }),
      files: this.values.files.flatMap((file) => {
        const key = keyFor(file.key);
        return key === undefined ? [] : key === file.key ? file : { ...file, key };
      }),
    };
  }

  /** Adds the names of blocks that aren't in the lists yet. */
  addBlocksTo(lists: Map<string, NameList>): void {
    for (const [part, { names, isGiven }] of this.lists) {
      if (!isGiven) continue;
      const list = lists.get(part) ?? new NameList([], true);
      for (const name of names) list.including(name);
      lists.set(part, list);
    }
  }

  protected override nameAt(path: string, part: string): string {
    const place = placeIn(path);
    if (this.schema.isBlock(path)) {
      const name = this.#blockNames.get(path) ?? this.#blockNames.get(removeKeyIndices(path) + place);
      return this.listOf(part, true).including(name ?? nameOfPlace(place));
    }
    this.#free -= Math.max(0, place + 1 - this.listOf(part).names.length);
    if (this.#free < 0) throw new Refusal(400, "This document has too many rows.");
    return super.nameAt(path, part);
  }
}

/** The place of the innermost row: 0 for "rooms.3.walls.0.", and for what lies in it. */
function placeIn(path: string): number {
  const end = path.lastIndexOf(".");
  return Number(path.slice(path.lastIndexOf(".", end - 1) + 1, end));
}

function placeNamed(name: string): number | undefined {
  const [, place] = /^#(\d+)$/.exec(name) ?? [];
  return place === undefined ? undefined : Number(place);
}
