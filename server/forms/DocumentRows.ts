import { repeatersOfValues, Sources } from "../../src/base/calculation/Sources.ts";
import { partOf, rowsAround } from "../../src/base/entries/dataKeys.ts";
import { nameOfPlace } from "../../src/base/entries/rowNames.ts";
import { blockNames } from "../../src/base/templates/nameEntries.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { Refusal } from "../http/Refusal.ts";
import type { Template } from "../templates/Template.ts";
import type { FormContent } from "./Form.ts";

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
  }

  /** Up to the last row that holds something. */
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
  readonly #paths = new Map<Row, string | undefined>();

  /** @param lists by part */
  constructor(readonly lists: ReadonlyMap<string, NameList>) {}

  /** Nothing when the row doesn't stand here. */
  pathOf(row: Row): string | undefined {
    if (!this.#paths.has(row)) this.#paths.set(row, this.#findPath(row));
    return this.#paths.get(row);
  }

  /** Nothing when the part has no row of this name. */
  placeOf({ part, name }: Pick<Row, "part" | "name">): number | undefined {
    const list = this.lists.get(part);
    return list ? list.placeOf(name) : placeNamed(name);
  }

  #findPath(row: Row): string | undefined {
    const { table, around } = row;
    const path = around ? this.pathOf(around) : "";
    const place = this.placeOf(row);
    return path === undefined || place === undefined ? undefined : `${path}${table}.${place}.`;
  }
}

/** The rows of one state of a document. */
export class DocumentRows extends RowOrder {
  declare readonly lists: Map<string, NameList>;
  /** By path. */
  readonly #rows = new Map<string, Row>();
  /** By the block's path, and by its place in any row: not each row has the names. */
  readonly #blockNames = new Map<string, string>();
  #free = MOST_ROWS;

  constructor(
    readonly values: Values,
    readonly schema: RowSchema,
  ) {
    const { data, files, rowNames = {} } = values;
    super(new Map(Object.entries(rowNames).map(([part, names]) => [part, new NameList(names, true)])));
    this.#readBlocks();
    for (const { k } of data) this.rowAround(k);
    for (const { key } of files) this.rowAround(key);
  }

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

  /** The key that a value has in another order; nothing when its row isn't there. */
  keyIn(order: RowOrder, key: string): string | undefined {
    const { row, length } = this.rowAround(key) ?? {};
    const path = row && order.pathOf(row);
    return row ? path && path + key.slice(length) : key;
  }

  /** Values and files in another order, or only those under certain keys. What lies in rows that aren't there is left out. */
  valuesIn(order: RowOrder, isMeant: (key: string) => boolean = () => true): Pick<Values, "data" | "files"> {
    const { data, files } = this.values;
    const moved = (key: string) => (isMeant(key) ? this.keyIn(order, key) : undefined);
    return {
      data: data.flatMap((entry) => {
        const k = moved(entry.k);
        return k === undefined ? [] : k === entry.k ? entry : { ...entry, k };
      }),
      files: files.flatMap((file) => {
        const key = moved(file.key);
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

  /** The blocks of a measurement table are the same in all its rows, as columns are. */
  #readBlocks(): void {
    const blocks = this.values.data.flatMap(({ k, v }) =>
      this.schema.isBlockName(k) ? { path: k.slice(0, -"name".length), name: String(v) } : [],
    );
    blocks.sort((one, other) => placeOf(one.path) - placeOf(other.path));
    for (const { path, name } of blocks.toReversed()) {
      this.#blockNames.set(path, name);
      this.#blockNames.set(removeKeyIndices(path) + placeOf(path), name);
    }
    for (const { path } of blocks) this.rowAround(path);
  }

  /** @param start where the row's own part of its path begins */
  #read(path: string, start: number, around: Row | undefined): Row {
    const place = placeOf(path);
    const table = path.slice(start, path.lastIndexOf(".", path.length - 2));
    if (this.schema.isBlock(path)) {
      const part = `${around?.part} ${table}`;
      const name = this.#blockNames.get(path) ?? this.#blockNames.get(removeKeyIndices(path) + place);
      return { part, name: this.#listOf(part, true).including(name ?? nameOfPlace(place)), table, around };
    }
    const part = around ? `${around.part}.${around.name}.${table}` : this.schema.partOf(table);
    const list = this.#listOf(part);
    this.#free -= Math.max(0, place + 1 - list.names.length);
    if (this.#free < 0) throw new Refusal(400, "This document has too many rows.");
    return { part, name: list.at(place), table, around };
  }

  #listOf(part: string, isGiven = false): NameList {
    const list = this.lists.get(part) ?? new NameList([], isGiven);
    this.lists.set(part, list);
    return list;
  }
}

function placeOf(path: string): number {
  return Number(path.slice(path.lastIndexOf(".", path.length - 2) + 1, -1));
}

function placeNamed(name: string): number | undefined {
  const [, place] = /^#(\d+)$/.exec(name) ?? [];
  return place === undefined ? undefined : Number(place);
}
