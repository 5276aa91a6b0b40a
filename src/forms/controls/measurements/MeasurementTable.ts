import { compareStructural, observableRef } from "mobx";
import { fractionText } from "../../../base/numbers/fractions";
import { compilePattern } from "../../../base/text/compilePattern";
import { create, optional, registerType, type Settings, settings } from "../../../ui/Component";
import type { ComboBox } from "../../../ui/fields/ComboBox";
import type { ColumnSettings } from "../../../ui/grid/columns/ColumnSettings";
import type { GridModel } from "../../../ui/grid/GridModel";
import type { CopyingControl } from "../../runtime/controls";
import type { BlockRow } from "./BlockRow";
import { BlockTable } from "./BlockTable";
import { DeviationPicker } from "./DeviationPicker";
import type { BlockPart } from "./layOutBlocks";
import { MatrixTable } from "./MatrixTable";
import { blockColumnsOf, metaColumnsOf } from "./measurementColumns";
import { entriesOf } from "./nameEntries";
import { isValueColumn } from "./nextValueCell";
import { showNumber } from "./showNumber";

const measurementSettings = {
  /** What is entered is measured, and not how far it is off. */
  absoluteValues: false,
  /** "imperial" shows fractions. */
  format: null as string | null,
  blockSize: 3,
  /** How many times the tolerance a value may be off. */
  outTolFactor: 1,
  /** One tolerance for both directions. */
  singleTolerance: false,
  /** Finds in a block's name what it shares its specification under, such as the size of "M | red". */
  blockSpecRegex: optional<string>(),
  /** Measurement points are chosen from a list of the template. */
  mpList: optional<string>(),
  posWidth: 50,
  mpWidth: 180,
  specWidth: 65,
  valWidth: 55,
  /** A press on a value offers steps to count it up and down. */
  isPicking: false,
};

/** So many pieces of one kind can be measured at the most: a slip of the pen must not lock up the document. */
const mostSamples = 999;

type Row = Readonly<Settings>;

/** A measuring chart: points with their tolerances, and for each size its specification and a value for each sample. */
export class MeasurementTable extends settings(measurementSettings, BlockTable) implements CopyingControl {
  override readonly itemsName = "sizes";
  /** Steps for the value that was pressed last, while they are offered. */
  @observableRef accessor picker: DeviationPicker | undefined;
  readonly #specNames = new Map<string, string>();
  /** Knows the texts of the listed points. */
  #points: ComboBox | undefined;

  override init(): void {
    if (this.mpList) this.#points = create("combo", this.pointList, this);
    super.init();
  }

  specNameOf(block: string): string {
    const known = this.#specNames.get(block);
    if (known !== undefined) return known;
    const found = compilePattern(this.blockSpecRegex)?.exec(block);
    const name = found ? (found[1] ?? found[0]) : block;
    this.#specNames.set(block, name);
    return name;
  }

  getSpecKey(block: string): string {
    return `sizes.{${this.specNameOf(block)}}.spec`;
  }

  valueKey(block: string, index: number): string {
    return `sizes.{${block}}.measurements.${index}._`;
  }

  /** Whether a value is farther off than its point's tolerance. Where there is no tolerance, nothing is. */
  isOutOfSpec(value: unknown, specKey: string, row: BlockRow): boolean {
    if (typeof value !== "number") return false;
    const spec = this.absoluteValues ? row.get(specKey) : 0;
    const off = value - (typeof spec === "number" ? spec : 0);
    const tolerance = row.get(off < 0 ? "lowTol" : "uppTol");
    return typeof tolerance === "number" && exceeds(Math.abs(off), tolerance * this.outTolFactor);
  }

  numberText(value: unknown): string {
    if (this.format !== "imperial") return showNumber(value, "0.0#");
    return typeof value === "number" ? fractionText(value) : "";
  }

  pointText(value: unknown): string {
    return this.#points?.textOf(value) ?? String(value ?? "");
  }

  /** How a field finds the template's list of points. */
  get pointList(): Row {
    return { initialItemId: this.get("initialItemId") ?? this.itemId, listProperty: "mp", list: this.mpList };
  }

  switchUnits(): void {
    this.format = this.format === "imperial" ? null : "imperial";
    for (const grid of this.surface.grids) grid.editing.cancel();
    this.saveMetaData();
  }

  get sampleCount(): number {
    return this.blocks.reduce((sum, block) => sum + this.sizeOf(block), 0);
  }

  /** A sample is defective when it is out of tolerance at any point. */
  get defectiveCount(): number {
    const { records } = this.source;
    const defective = this.blocks.flatMap((block) => {
      const specKey = this.getSpecKey(block);
      return this.#samplesOf(block).filter((index) => {
        const key = this.valueKey(block, index);
        return records.some((row) => this.isOutOfSpec(row.get(key), specKey, row));
      });
    });
    return defective.length;
  }

  override saveMetaData(): void {
    this.fire("change", this, "-format", this.format);
    this.fire("change", this, "-defectiveCount", this.defectiveCount);
    this.fire("change", this, "-sampleCount", this.sampleCount);
  }

  /** A table that was wider than it is now begins shows everything that was entered. */
  override setValue(value: unknown): void {
    super.setValue(value);
    const rows = Array.isArray(value) ? (value as readonly Row[]) : [];
    const entries = rows.flatMap((row) => entriesOf(row, this.itemsName));
    const longest = Math.max(0, ...entries.map((entry) => entriesOf(entry ?? {}, "measurements").length));
    if (longest > 0) this.blockSize = this.isReadOnly ? longest : Math.max(longest, this.blockSize);
  }

  /** Takes its blocks from a matrix: one for each count above zero, with so many samples. */
  repeatFromValue(matrix: unknown): void {
    if (!(matrix instanceof MatrixTable) || this.isUnreadable) return;
    const counts = [...matrix.getCounts()].map(
      ([name, count]) => [name, Math.min(count, mostSamples)] as const,
    );
    const sizes = new Map(counts);
    const blocks = [...sizes.keys()];
    const haveSameNames = compareStructural(blocks, [...this.blocks]);
    if (haveSameNames && compareStructural(sizes, this.blockSizeByItem)) return;

    // A document that was only opened is not written anew.
    const keepsAll = haveSameNames && !this.#hasValuesBeyond(sizes);
    this.set({ blocks, blockSizeByItem: sizes, blockSize: Math.max(0, ...sizes.values()) || this.blockSize });
    this.tellLater(() => (keepsAll ? this.saveMetaData() : this.tellUpdate()));
  }

  /** Offers steps for a value. One that isn't there yet starts at zero. */
  pick(grid: GridModel<BlockRow>, record: BlockRow, columnId: string, at: Element): void {
    const column = grid.columns.find(columnId);
    if (!column || !isValueColumn(column)) return;
    const picker = new DeviationPicker(this, { grid, record, column }, at);
    if (picker.start()) this.#offer(picker);
  }

  endPicking(): void {
    this.#offer(undefined);
  }

  override destroy(): void {
    super.destroy();
    this.#points?.destroy();
  }

  protected override metaColumns(): readonly ColumnSettings<BlockRow>[] {
    return metaColumnsOf(this);
  }

  protected override blockColumns(part: BlockPart): readonly ColumnSettings<BlockRow>[] {
    return blockColumnsOf(this, part);
  }

  protected override ownValues(row: BlockRow): Row {
    const { pos, mp, lowTol, uppTol } = row.getData();
    return { pos, mp, lowTol: numberOrNull(lowTol), uppTol: numberOrNull(uppTol) };
  }

  protected override entryOf(row: BlockRow, block: string): Row {
    return {
      spec: numberOrNull(row.get(this.getSpecKey(block))),
      measurements: this.#samplesOf(block).map((index) => ({
        _: numberOrNull(row.get(this.valueKey(block, index))),
      })),
    };
  }

  protected override ownFields({ pos, mp, lowTol, uppTol }: Row): Row {
    return { pos, mp, lowTol: this.singleTolerance ? uppTol : lowTol, uppTol };
  }

  protected override entryFields(block: string, entry: Row): Row {
    const values = entriesOf(entry, "measurements").map((each, index) => [
      this.valueKey(block, index),
      each?._,
    ]);
    return { ...Object.fromEntries(values), [this.getSpecKey(block)]: entry.spec };
  }

  protected override makeGrid(): GridModel<BlockRow> {
    const grid = super.makeGrid();
    grid.events.on(
      "beforeedit",
      ({ column, by }) => !(by === "editor" && this.isPicking && isValueColumn(column)),
    );
    grid.events.on("click", ({ record, column, target }) => {
      const cell = target.closest(".grid-cell");
      if (this.isPicking && record && column && cell) this.pick(grid, record, column.id, cell);
    });
    return grid;
  }

  #offer(picker: DeviationPicker | undefined): void {
    this.picker = picker;
  }

  #samplesOf(block: string): number[] {
    return Array.from({ length: this.sizeOf(block) }, (_, index) => index);
  }

  #hasValuesBeyond(sizes: ReadonlyMap<string, number>): boolean {
    return this.blocks.some((block) => {
      const beyond = this.#samplesOf(block).slice(sizes.get(block));
      const keys = beyond.map((index) => this.valueKey(block, index));
      return this.source.records.some((row) => keys.some((key) => typeof row.get(key) === "number"));
    });
  }
}

/** Computers don't count in tenths: 10.3 - 10 is a little more than 0.3. */
function exceeds(off: number, tolerance: number): boolean {
  return off - tolerance > 1e-9;
}

function numberOrNull(value: unknown): number | null {
  return typeof value === "number" ? value : null;
}

registerType("measurementtable", MeasurementTable);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    measurementtable: typeof MeasurementTable;
  }
}
