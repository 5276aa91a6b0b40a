import { RowSet } from "../../base/calculation/RowSet";
import { rowsAround } from "../../base/entries/dataKeys";
import type { Component } from "../../ui/Component";
import { BlockTable } from "../controls/measurements/BlockTable";
import { Repeatable } from "../controls/rows/Repeatable";
import { Table } from "../controls/tables/Table";

/** What a name means among the components of one row or of the pages outside of all rows. */
type Scope = Map<string, Component | "several">;

/** A part of a form that holds rows, and the row that a data key means in it. */
export interface Row {
  container: Repeatable | Table;
  position: number;
}

/** Finds components by the data keys that they stand for at the moment. */
export class FieldFinder {
  readonly #scopes = new WeakMap<Component, Scope>();

  /** @param root holds all pages; it can be missing while there is no form panel */
  constructor(readonly root: () => Component | undefined) {}

  /** The component of a data key, or the row of a key that ends with a dot. Nothing for the cell of a table. */
  getField(dataKey: string): Component | undefined {
    const name = dataKey.slice(dataKey.lastIndexOf(".") + 1);
    const scope = name === dataKey ? this.root() : componentOf(this.getRow(dataKey));
    return name ? this.#find(scope, name) : scope;
  }

  /** The innermost row that a data key lies in, or that it names when it ends with a dot. */
  getRow(dataKey: string): Row | undefined {
    const end = dataKey.lastIndexOf(".");
    const start = dataKey.lastIndexOf(".", end - 1);
    if (start <= 0) return;
    const position = Number(dataKey.slice(start + 1, end));
    const container = this.getField(dataKey.slice(0, start));
    if (Number.isNaN(position) || !(container instanceof Repeatable || container instanceof Table)) return;
    return { container, position };
  }

  /** The measurement table that a value lies in, and the place of its row. */
  getMeasurements(dataKey: string): { table: BlockTable; place: number } | undefined {
    for (const row of rowsAround(dataKey)) {
      const end = row.lastIndexOf(".", row.length - 2);
      const table = this.getField(row.slice(0, end));
      if (table instanceof BlockTable) return { table, place: Number(row.slice(end + 1, -1)) };
    }
    return undefined;
  }

  /** Like `getField`, but the table for a cell or row of one. */
  getFieldOrTable(dataKey: string): Component | undefined {
    const container = this.getRow(dataKey)?.container;
    return container instanceof Table ? container : this.getField(dataKey);
  }

  /** The data keys of a name in every row that the form has, filled or not; or only in some of the outermost rows. */
  keysOf(pattern: string, outerRows = RowSet.all()): string[] {
    return this.#keysBelow(this.root(), "", pattern.split("."), outerRows);
  }

  /** To be called when a component comes or goes: what lies in the same row is looked up anew. */
  forget(component: Component): void {
    for (let owner = component.owner; owner && !(owner instanceof Repeatable); owner = owner.owner) {
      if (this.#scopes.delete(owner)) return;
    }
  }

  #keysBelow(
    scope: Component | undefined,
    path: string,
    [name, ...rest]: string[],
    rows = RowSet.all(),
  ): string[] {
    if (rest.length === 0) return name === "" || this.#find(scope, name) ? [path + name] : [];
    const container = this.#find(scope, name);
    if (container instanceof Repeatable) {
      const { children } = container;
      return rows
        .within(children.length)
        .flatMap((row) => this.#keysBelow(children[row], `${path}${name}.${row}.`, rest));
    }
    if (!(container instanceof Table)) return [];
    return rows.within(container.rowCount).map((row) => `${path}${name}.${row}.${rest.join(".")}`);
  }

  #find(scope: Component | undefined, name: string): Component | undefined {
    if (!scope) return;
    let names = this.#scopes.get(scope);
    if (!names) {
      names = new Map();
      collect(scope, names);
      this.#scopes.set(scope, names);
    }
    const found = names.get(name);
    return found === "several" ? undefined : found;
  }
}

/** Gives a part that shows fewer rows all up to this one. */
export function addMissingRows({ container, position }: Row): void {
  if (container instanceof Repeatable)
    while (container.children.length <= position && container.addChild()) {}
  else if (container.rowCount <= position)
    container.insertRows(container.rowCount, position + 1 - container.rowCount);
}

/** The rows of a table are no components. */
function componentOf(row: Row | undefined): Component | undefined {
  return row?.container instanceof Repeatable ? row.container.children[row.position] : undefined;
}

/** Notes a row or the pages, which can be a field themselves, and all below, except what lies in rows of its own. */
function collect(component: Component, names: Scope): void {
  if (component.key) note(names, component.key, component);
  if (component.itemId?.startsWith("_")) note(names, component.itemId, component);
  if (component instanceof Repeatable) return;
  for (const child of component.parts) collect(child, names);
}

function note(names: Scope, name: string, component: Component): void {
  names.set(name, names.has(name) ? "several" : component);
}
