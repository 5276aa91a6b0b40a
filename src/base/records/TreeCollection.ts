import { computed, observable, observableRef } from "mobx";
import { groupBy } from "../values/groupBy";
import { Collection } from "./Collection";
import type { Entity, Reason } from "./Entity";
import { loaded } from "./records";

type Row = Record<string, unknown>;

/** Where nodes are put: the top level without a parent, the last place without a node to stand before. */
export interface TreePlace<R> {
  under?: R;
  before?: R;
}

/**
 * Live records that lie one below the other. `records` are those of the top level, while `nodes`, look-ups, events and
 * saving know them all. The class's settings say which member of a loaded row lists the rows below it.
 */
export class TreeCollection<R extends Entity> extends Collection<R> {
  /** Which branches are open, by the records' inner keys. */
  readonly expanded = observable.map<string, true>();

  readonly #parents = new WeakMap<R, R>();
  /** Parents as last loaded or saved, of those nodes that have moved since. */
  readonly #savedParents = new Map<R, R | undefined>();
  /** Exchanged whenever a node gets another parent. */
  @observableRef accessor #shape = {};

  override get records(): readonly R[] {
    return this.childrenOf(undefined);
  }

  get nodes(): readonly R[] {
    return this.list;
  }

  childrenOf(node: R | undefined): readonly R[] {
    return this.#children.get(node) ?? [];
  }

  parentOf(node: R): R | undefined {
    void this.#shape;
    return this.#parents.get(node);
  }

  /** From the parent up. */
  ancestorsOf(node: R): readonly R[] {
    const parent = this.parentOf(node);
    return parent ? [parent, ...this.ancestorsOf(parent)] : [];
  }

  /** Everything below a node, from top to bottom. */
  descendantsOf(node: R): readonly R[] {
    return this.childrenOf(node).flatMap((child) => [child, ...this.descendantsOf(child)]);
  }

  /** A node's place among its siblings. */
  override indexOf(node: R): number {
    return this.childrenOf(this.parentOf(node)).indexOf(node);
  }

  /** A node that says it is none may have children that haven't been loaded. */
  isLeaf(node: R): boolean {
    return !this.childrenOf(node).length && node.get("leaf") !== false;
  }

  /** Opens all branches above a node. */
  reveal(node: R): void {
    this.batch(() => {
      for (const ancestor of this.ancestorsOf(node)) this.expanded.set(ancestor.key, true);
    });
  }

  /** Puts nodes into the tree, or to another place of it with all that lies below them. */
  place(nodes: readonly R[], { under, before }: TreePlace<R> = {}): void {
    if (under && [under, ...this.ancestorsOf(under)].some((node) => nodes.includes(node))) return;
    this.batch(() => {
      const moved = nodes.filter((node) => node.holders.includes(this));
      for (const node of moved)
        if (!this.#savedParents.has(node)) this.#savedParents.set(node, this.#parents.get(node));
      for (const node of nodes) this.#setParent(node, under);
      const index = before ? this.list.indexOf(before) : this.list.length;
      this.move(moved, index);
      this.insert(before ? this.list.indexOf(before) : this.list.length, nodes);
    });
  }

  /** Puts new nodes for nested rows into the tree. Returns the topmost of them. */
  placeRows(rows: readonly Row[], place: TreePlace<R> = {}): readonly R[] {
    return this.batch(() => {
      const nodes = rows.map((row) => new this.Class(row));
      this.place(nodes, place);
      for (const [index, node] of nodes.entries())
        this.placeRows(this.#rowsBelow(rows[index]), { under: node });
      return nodes;
    });
  }

  /** Removes nodes with all that lies below them. */
  override remove(nodes: R | readonly R[], reason: Reason = "program"): void {
    const given = Array.isArray(nodes) ? (nodes as readonly R[]) : [nodes as R];
    super.remove(
      given.flatMap((node) => [node, ...this.descendantsOf(node)]),
      reason,
    );
  }

  /** A deletion takes along what lies below. */
  override get removed(): readonly R[] {
    const removed = new Set(super.removed);
    return [...removed].filter((node) => {
      const parent = this.#parents.get(node);
      return !parent || !removed.has(parent);
    });
  }

  override commit(): void {
    this.#savedParents.clear();
    super.commit();
  }

  override reject(): void {
    this.batch(() => {
      for (const [node, parent] of this.#savedParents) this.#setParent(node, parent);
      this.#savedParents.clear();
      super.reject();
    });
  }

  protected override build(rows: readonly Row[], options: { whole: boolean }): readonly R[] {
    if (options.whole) this.#savedParents.clear();
    const built = new Set<R>();
    const buildBelow = (below: readonly Row[], parent: R | undefined) => {
      for (const row of below) {
        const known = this.recordFor(row, options);
        const node = built.has(known) ? loaded(this.Class, row) : known; // it may lie in several branches
        built.add(node);
        this.#setParent(node, parent);
        if (row.expanded) this.expanded.set(node.key, true);
        buildBelow(this.#rowsBelow(row), node);
      }
    };
    buildBelow(rows, undefined);
    return [...built];
  }

  /** Not in portions: a record may lie in several branches. */
  protected override async buildInPortions(
    rows: readonly Row[],
    options: { whole: boolean },
  ): Promise<readonly R[]> {
    return this.build(rows, options);
  }

  // Kept while nobody observes it, too: whoever walks the tree reads it at each node.
  @computed({ keepAlive: true }) get #children(): ReadonlyMap<R | undefined, readonly R[]> {
    void this.#shape;
    const nodes = new Set(this.list);
    return groupBy(nodes, (node) => {
      const parent = this.#parents.get(node);
      return parent && nodes.has(parent) ? parent : undefined;
    });
  }

  #setParent(node: R, parent: R | undefined): void {
    if (parent) this.#parents.set(node, parent);
    else this.#parents.delete(node);
    this.#shape = {};
  }

  #rowsBelow(row: Row): readonly Row[] {
    const below = row[this.Class.settings.children];
    return Array.isArray(below) ? below : [];
  }
}
