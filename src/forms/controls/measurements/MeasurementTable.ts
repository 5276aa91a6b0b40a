import { compareStructural, observableRef } from "mobx";
import { isOutOfTolerance } from "../../../base/calculation/defectiveSamples";
import { fractionText } from "../../../base/numbers/fractions";
import { showNumber } from "../../../base/numbers/shownNumbers";
import { entriesOf } from "../../../base/templates/nameEntries";
import { compilePattern } from "../../../base/text/compilePattern";
import { create, optional, registerType, type Settings, settings } from "../../../ui/Component";
import type { ComboBox } from "../../../ui/fields/ComboBox";
import type { ColumnSettings } from "../../../ui/grid/columns/ColumnSettings";
import type { GridModel } from "../../../ui/grid/GridModel";
import type { BlockRow } from "./BlockRow";
import { BlockTable } from "./BlockTable";
import { DeviationPicker } from "./DeviationPicker";
import type { BlockPart } from "./layOutBlocks";
import { MatrixTable } from "./MatrixTable";
import { blockColumnsOf, metaColumnsOf, POINT_NAME } from "./measurementColumns";
import { isValueColumn } from "./nextNumberCell";
import { type CellPlaces, type SamplePlace, sampleMover } from "./sampleMover";

const measurementSettings = {
  /** What is entered is measured, and not how far it is off. */
  absoluteValues: false,
  /** "imperial" shows fractions. */
  format: null as string | null,
  blockSize: 3,
  blockEmptyText: "Input sizes..." as string | undefined,
  /** How many times the tolerance a value may be off. */
  outTolFactor: 1,
  /** One tolerance for both directions. */
  singleTolerance: false,
  /** Finds in a block's name what it shares its nominal measures under, such as the size of "M | red". */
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

const SAMPLE_KEY = /^sizes\.\{(.*)\}\.measurements\.(\d+)\._$/s;

/** A value's place in a row. */
interface Sample extends SamplePlace {
  key: string;
}

type Row = Readonly<Settings>;

/** A measuring chart: points with their tolerances, and for each size its nominal measure and a value for each sample. */
export class MeasurementTable extends settings(measurementSettings, BlockTable) {
  override readonly itemsName = "sizes";
  /** Steps for the value that was pressed last, while they are offered. */
  @observableRef accessor picker: DeviationPicker | undefined;
  readonly #specNames = new Map<string, string>();
  /** The samples that hold a value in some row, or once did, by block: there can be thousands of others. */
  readonly #measured = new Map<string, Map<number, Sample>>();
  /** Where the matrix has had its samples, if one lays out the chart. */
  #places: CellPlaces = new Map();
  /** How many samples the matrix has counted in each block. */
  #counted: ReadonlyMap<string, number> = new Map();
  /** Knows the texts of the listed points. */
  #points: ComboBox | undefined;

  override init(): void {
    if (this.mpList) this.#points = create("combo", this.pointList, this);
    this.source.events.on("update", (_row, names) => this.#noteMeasured(names));
    super.init();
  }

  override specNameOf(block: string): string {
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

  isOutOfSpec(value: unknown, specKey: string, row: BlockRow): boolean {
    const [lowTol, uppTol] = [row.get("lowTol"), row.get("uppTol")];
    return isOutOfTolerance(value, row.get(specKey), { lowTol, uppTol }, this);
  }

  numberText(value: unknown): string {
    if (this.format !== "imperial") return showNumber(value, "0.0#");
    return typeof value === "number" ? fractionText(value) : "";
  }

  /** The point of a row, by the name under which it was chosen. */
  pointText(value: unknown, row?: BlockRow): string {
    return this.#points?.textOfStored(value, row?.get(POINT_NAME)) ?? String(value ?? "");
  }

  /** How a field finds the template's list of points. */
  get pointList(): Row {
    return { initialItemId: this.get("initialItemId") ?? this.itemId, listProperty: "mp", list: this.mpList };
  }

  switchUnits(): void {
    // Both are stored: the template can begin with either.
    this.format = this.format === "imperial" ? "metric" : "imperial";
    for (const grid of this.surface.grids) grid.editing.cancel();
    this.saveMetaData();
  }

  /** A sample is defective when it is out of tolerance at any point. */
  get defectiveCount(): number {
    const { records } = this.source;
    const defective = this.blocks.flatMap((block) => {
      const specKey = this.getSpecKey(block);
      return this.#samplesOf(block).filter(({ key }) =>
        records.some((row) => this.isOutOfSpec(row.get(key), specKey, row)),
      );
    });
    return defective.length;
  }

  override saveMetaData(): void {
    if (this.isUnreadable) return;
    this.fire("settingchange", "-format", this.format);
    this.fire("settingchange", "-defectiveCount", this.defectiveCount);
    this.fire("settingchange", "-sampleCount", this.sampleCount);
  }

  /** A table that was wider than it is now begins shows everything that was entered. */
  override setValue(value: unknown): void {
    super.setValue(value);
    const rows = Array.isArray(value) ? (value as readonly Row[]) : [];
    const entries = rows.flatMap((row) => entriesOf(row, this.itemsName));
    const longest = entries.reduce((most, entry) => Math.max(most, measurementsOf(entry).length), 0);
    if (longest > 0) this.blockSize = this.form?.isReadOnly ? longest : Math.max(longest, this.blockSize);
  }

  /**
   * Takes its blocks from a matrix: one for each count above zero, with so many samples. What was measured stays with its
   * cell of the matrix, whatever that is called now. Where the matrix was changed outside of this form, that cell isn't
   * known: then it stays under the name that it has.
   */
  repeatFromValue(matrix: unknown): void {
    if (!(matrix instanceof MatrixTable) || this.isUnreadable) return;
    const { sizes: counted, places } = matrix.layOutSamples();
    const { hasMoved, uncounted } = this.#followCells(places, counted);
    const sizes = new Map(counted);
    for (const { block, index } of uncounted) sizes.set(block, Math.max(sizes.get(block) ?? 0, index + 1));
    const blocks = [...sizes.keys()];
    const haveSameNames = !hasMoved && compareStructural(blocks, [...this.blocks]);
    if (haveSameNames && compareStructural(sizes, this.blockSizeByItem)) return;

    // A document that was only opened is not written anew.
    const keepsAll = haveSameNames && !this.#changesValues(sizes);
    this.set({ blocks, blockSizeByItem: sizes, blockSize: Math.max(0, ...sizes.values()) || this.blockSize });
    this.tellLater(keepsAll ? "metaData" : "all");
  }

  /** Offers steps for a value. One that isn't there yet starts at zero. */
  pick(grid: GridModel<BlockRow>, record: BlockRow, columnId: string, at: Element): void {
    const column = grid.columns.find(columnId);
    if (!column || !isValueColumn(column)) return;
    const picker = new DeviationPicker(this, { grid, record, column }, at);
    if (picker.start()) this.picker = picker;
  }

  endPicking(): void {
    this.picker = undefined;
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
    const { pos, mp, [POINT_NAME]: name, lowTol, uppTol } = row.getData();
    return { pos, mp, [POINT_NAME]: name, lowTol: numberOrNull(lowTol), uppTol: numberOrNull(uppTol) };
  }

  protected override entryOf(row: BlockRow, block: string): Row {
    // As in documents, a sample without a value leaves a gap.
    const measurements: Row[] = [];
    for (const { key, index } of this.#samplesOf(block)) {
      const value = row.get(key);
      if (typeof value === "number") measurements[index] = { _: value };
    }
    return { spec: numberOrNull(row.get(this.getSpecKey(block))), measurements };
  }

  protected override ownFields({ pos, mp, [POINT_NAME]: name, lowTol, uppTol }: Row): Row {
    return { pos, mp, [POINT_NAME]: name, lowTol: this.singleTolerance ? uppTol : lowTol, uppTol };
  }

  protected override entryFields(block: string, entry: Row): Row {
    const fields: Settings = { [this.getSpecKey(block)]: entry.spec };
    measurementsOf(entry).forEach((each, index) => {
      fields[this.#noteSample(block, index)] = each?._;
    });
    return fields;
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

  /**
   * Moves what was measured to the places that its cells of the matrix have now. Returns whether any has another one, and
   * where the samples are that the matrix didn't count.
   */
  #followCells(
    places: CellPlaces,
    counted: ReadonlyMap<string, number>,
  ): { hasMoved: boolean; uncounted: SamplePlace[] } {
    const before = this.#places;
    const uncounted = this.#uncountedSamples();
    this.#places = places;
    this.#counted = counted;
    const placeAfter = sampleMover(before, places);
    if (!placeAfter) return { hasMoved: false, uncounted };

    const followers = [...this.#measured.values()].flatMap((all) =>
      [...all.values()]
        .filter((sample) => !uncounted.includes(sample))
        .map((sample) => {
          const place = placeAfter(sample);
          return { from: sample.key, to: place && this.valueKey(place.block, place.index) };
        }),
    );
    // The others stay, or stand behind those that come to their places.
    const taken = new Set(followers.flatMap(({ from, to }) => (to && this.#isMeasured(from) ? to : [])));
    const others = uncounted.map(({ key, block, index: before }) => {
      let index = before;
      while (taken.has(this.valueKey(block, index))) index = Math.max(index + 1, counted.get(block) ?? 0);
      const to = this.valueKey(block, index);
      taken.add(to);
      return { from: key, to, block, index };
    });
    const samples = [...followers, ...others];
    // Blocks that are there already may share their nominal measures.
    const shown = new Set(this.blocks.map((block) => this.getSpecKey(block)));
    const specs = Array.from(before, ([cell, { block }]) => ({
      from: this.getSpecKey(block),
      to: this.getSpecKey(places.get(cell)?.block ?? block),
    })).filter(({ to }) => !shown.has(to));
    this.quietly(() => {
      for (const row of this.source.records) {
        const gone = samples.map(({ from }) => [from, undefined]);
        const moved = [...samples, ...specs].flatMap(({ from, to }) => (to ? [[to, row.get(from)]] : []));
        row.set(Object.fromEntries([...gone, ...moved]));
      }
    });
    return { hasMoved: true, uncounted: others };
  }

  /** What is measured and shown, though the matrix didn't count it. */
  #uncountedSamples(): Sample[] {
    return this.blocks.flatMap((block) => {
      const counted = this.#counted.get(block) ?? 0;
      return this.#samplesOf(block).filter(({ key, index }) => index >= counted && this.#isMeasured(key));
    });
  }

  #isMeasured(key: string): boolean {
    return this.source.records.some((row) => typeof row.get(key) === "number");
  }

  #noteMeasured(keys: readonly string[]): void {
    for (const key of keys) {
      const [, block, index] = SAMPLE_KEY.exec(key) ?? [];
      if (index) this.#noteSample(block, Number(index));
    }
  }

  /** Returns the sample's key. */
  #noteSample(block: string, index: number): string {
    const samples = this.#measured.get(block) ?? new Map<number, Sample>();
    const sample = samples.get(index) ?? { key: this.valueKey(block, index), block, index };
    this.#measured.set(block, samples.set(index, sample));
    return sample.key;
  }

  /** The measured samples that the block has room for. */
  #samplesOf(block: string): Sample[] {
    const size = this.sizeOf(block);
    return [...(this.#measured.get(block)?.values() ?? [])].filter(({ index }) => index < size);
  }

  /** Whether these sizes leave out measured values, or bring back some that were left out. */
  #changesValues(sizes: ReadonlyMap<string, number>): boolean {
    return [...sizes].some(([block, size]) => {
      const samples = [...(this.#measured.get(block)?.values() ?? [])];
      const changed = samples.filter(({ index }) => index < size !== index < this.sizeOf(block));
      return changed.some(({ key }) => this.#isMeasured(key));
    });
  }
}

/** With the gaps that a document leaves. */
function measurementsOf(entry: Row | undefined): readonly (Row | undefined)[] {
  return Array.isArray(entry?.measurements) ? entry.measurements : [];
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
