import { createAtom } from "mobx";
import { clamp } from "../../../base/numbers/clamp";
import { autoId } from "../../../base/values/ids";
import { type Component, optional, type Settings, settings } from "../../../ui/Component";
import { Container, type ContainerEvents, type Item } from "../../../ui/components/Container";

const repeatableSettings = {
  /** How many rows are wanted. Rows with data stay, whatever is wanted. */
  rows: optional<number>(),
  /** How many rows the document has; set before the container is made. */
  rowsAtStart: optional<number>(),
  /** Where new rows go; at the end when not given. */
  insertAt: optional<number>(),
  hideEmptyChildren: false,
  /** Whether the document holds nothing in a row. */
  isRowEmpty: optional<(row: number) => boolean>(),
  toolbar: false,
  toolbarDock: optional<"top" | "bottom" | "left" | "right">(),
  toolbarPack: optional<string>(),
  /** The container's key is not added to the keys of its rows. */
  shallow: false,
};

/** More is a slip, such as a barcode in the field for a count: making that many rows would freeze the page. */
const MOST_WANTED = 1000;

export interface RowEvents {
  /** The user is about to remove rows. False keeps them. */
  beforedelete: [rows: readonly number[]];
  /** Rows are about to get other places. */
  beforerenumber: [];
  /** A row has come. */
  insert: [index: number];
}

export interface RepeatableEvents extends ContainerEvents, RowEvents {
  delete: [index: number];
  /** A row has moved; those between have made room. */
  swap: [from: number, to: number];
}

/** Repeats its one item, a row for each that the document has. */
export class Repeatable extends settings(repeatableSettings, Container) {
  declare readonly emits: RepeatableEvents;

  /** What each row is made of. */
  pattern: Readonly<Settings> | undefined;
  /** A style class that each row gets. */
  protected readonly rowCls: string = "";
  /** Where rows stand that have moved. No setting, or each of them would be drawn again. */
  readonly #moved = new WeakMap<Component, number>();
  /** Observed by what shows a row's place. Reports a change once the data has moved, too. */
  readonly #places = createAtom("places of rows");

  override init(): void {
    const [pattern] = this.items as readonly Readonly<Settings>[];
    if (pattern) {
      this.pattern = { ...pattern, cls: [this.rowCls, pattern.cls].filter(Boolean).join(" ") || undefined };
      const count = this.rowsAtStart ?? this.rows ?? 1;
      this.set({ items: Array.from({ length: count }, (_, row) => this.#copyFor(row)) });
    }
    super.init();
  }

  /** Read-only, its rows are fixed; their fields can be filled in. */
  protected override get locksContent(): boolean {
    return false;
  }

  override keyPathOf(row: Component): string {
    if (!this.key || this.shallow || row.initialSettings.dock) return this.keyPath;
    this.#places.reportObserved();
    return `${this.dataKey}.${this.#moved.get(row) ?? row.initialSettings.rowIndex}.`;
  }

  /** Adds a row: at the end, then at its place, so that the data of the others moves as for any moved row. */
  addChild(position = this.insertAt): Component | undefined {
    if (!this.pattern) return;
    const end = this.children.length;
    const row = super.insert(end, this.#copyFor(end));
    this.fire("insert", end);
    if (typeof position === "number") this.moveChild(row, position - end);
    return row;
  }

  /** Removes a row. The last one leaves an empty row behind, unless the template wants none. */
  removeChild(child: Component | number): void {
    const row = this.#rowOf(child);
    if (!row) return;
    this.#settleFrom(this.children.indexOf(row));
    const position = this.children.indexOf(row);
    if (position < 0) return;
    this.remove(row);
    this.#renumber(position);
    this.fire("delete", position);
    this.#places.reportChanged();
    if (this.children.length === 0 && this.#wantedRows !== 0) this.addChild();
  }

  /**
   * Moves a row by an offset, as far as there is room. Returns the rows that have another place now: first the one
   * farthest from the moved row, which comes last.
   */
  moveChild(child: Component | number, offset: number): readonly Component[] | undefined {
    const row = this.#rowOf(child);
    if (!row) return;
    this.#settleFrom(this.children.indexOf(row) + Math.min(offset, 0));
    const from = this.children.indexOf(row);
    const to = clamp(from + offset, 0, this.children.length - 1);
    if (from < 0 || to === from) return;

    this.move(row, to);
    this.#renumber(Math.min(from, to));
    this.fire("swap", from, to);
    this.#places.reportChanged();
    const changed = this.children.slice(Math.min(from, to), Math.max(from, to) + 1);
    return from < to ? changed : changed.reverse();
  }

  protected override write(name: string, value: unknown): void {
    super.write(name, value);
    if (name === "rows" && this.isReady) this.#fit(this.#wantedRows);
  }

  /** A rule can work out anything, such as "0", -1 or 2.5. What can be no count leaves the rows as they are. */
  get #wantedRows(): number {
    const rows = Number(this.rows ?? 1);
    return Number.isFinite(rows) && rows <= MOST_WANTED ? Math.max(0, Math.ceil(rows)) : Number.NaN;
  }

  /** Adds what is missing; removes from the end what is too much, up to the first row with data. */
  #fit(wanted: number): void {
    while (this.children.length < wanted && this.addChild()) {}
    while (this.children.length > wanted && this.#isEmpty(this.children.length - 1)) {
      this.removeChild(this.children.length - 1);
    }
  }

  #isEmpty(row: number): boolean {
    if (this.isRowEmpty) return this.isRowEmpty(row);
    return !this.children[row].all().some((component) => component.get("value"));
  }

  #copyFor(rowIndex: number): Item {
    const isNew = this.isReady || rowIndex > 0;
    return {
      ...this.pattern,
      rowIndex,
      ...(isNew && { itemId: autoId(true), initialItemId: this.pattern?.itemId }),
      ...(this.hideEmptyChildren && this.#isEmptyAtStart(rowIndex) && { hidden: true }),
    };
  }

  #isEmptyAtStart(row: number): boolean {
    return this.isReady || (this.isRowEmpty?.(row) ?? true);
  }

  /**
   * Rows find their data by their positions: before they get other ones, deferred rows are made, and what rows have
   * reported is written. A rule may add or remove last rows for that.
   */
  #settleFrom(position: number): void {
    for (const row of this.children.slice(Math.max(position, 0))) row.makeParts();
    this.fire("beforerenumber");
  }

  #renumber(from: number): void {
    for (let position = from; position < this.children.length; position += 1) {
      this.#moved.set(this.children[position], position);
    }
  }

  #rowOf(child: Component | number): Component | undefined {
    return typeof child === "number" ? this.children[child] : child;
  }
}
