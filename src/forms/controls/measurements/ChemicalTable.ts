import { reaction } from "mobx";
import { registerType, type Settings, settings } from "../../../ui/Component";
import type { ColumnSettings } from "../../../ui/grid/columns/ColumnSettings";
import type { GridModel, GridSettings } from "../../../ui/grid/GridModel";
import { CellSelection } from "../../../ui/grid/selection/CellSelection";
import type { BlockRow } from "./BlockRow";
import { BlockTable } from "./BlockTable";
import { metaColumnsOf, sampleColumnsOf } from "./chemicalColumns";
import { fillCells } from "./fillCells";
import type { BlockPart } from "./layOutBlocks";

const chemicalSettings = {
  enableGroups: true,
  /** What a sample holds as long as nobody has entered anything. */
  blockDefaultValue: null as number | null,
  /** Each sample has a limit of its own. */
  limitPerValue: false,
  /** Adds up what was found in each sample. */
  summary: false,
  methodEditable: false,
  posWidth: 35,
  casWidth: 100,
  parameterWidth: 150,
  methodWidth: 150,
  unitWidth: 80,
  /** 0 leaves the column out. */
  mdlWidth: 80,
  signWidth: 50,
  limitWidth: 80,
  valWidth: 80,
};

type Row = Readonly<Settings>;
const ownNames = ["cas", "parameter", "method", "unit", "mdl", "sign", "limit"];

/** Results of a laboratory: what was looked for, its limit, and what was found in each sample. */
export class ChemicalTable extends settings(chemicalSettings, BlockTable) {
  override readonly itemsName = "samples";

  valueKey(sample: string): string {
    return `samples.{${sample}}._`;
  }

  limitKey(sample: string): string {
    return `samples.{${sample}}.limit`;
  }

  /** A limit is still allowed, unless the sign says that values must stay below it. */
  isOverLimit(value: unknown, sample: string, row: BlockRow): boolean {
    const limit = row.get(this.limitPerValue ? this.limitKey(sample) : "limit");
    if (typeof value !== "number" || typeof limit !== "number") return false;
    return value > limit || (value === limit && row.get("sign") === "<");
  }

  /** While methods are edited, rows stay where they are; then each goes to the others with its method. */
  editMethods(isOn: boolean): void {
    this.flush();
    this.methodEditable = isOn;
    for (const grid of this.surface.grids) grid.columns.find("method")?.change({ hidden: !isOn });
    this.#group();
    if (!isOn) this.source.move(this.rows.records, 0);
  }

  override follow(): () => void {
    const ends = [
      super.follow(),
      reaction(
        () => this.#isGrouped,
        () => this.#group(),
        { fireImmediately: true },
      ),
    ];
    return () => {
      for (const end of ends) end();
    };
  }

  protected override metaColumns(): readonly ColumnSettings<BlockRow>[] {
    return metaColumnsOf(this);
  }

  protected override blockColumns({ block }: BlockPart): readonly ColumnSettings<BlockRow>[] {
    return sampleColumnsOf(this, block);
  }

  protected override gridSettings(): Partial<GridSettings<BlockRow>> {
    return {
      selection: new CellSelection({ columnSelect: true, extensible: true }),
      groupHeader: ({ value }) => String(value || "(no method)"),
    };
  }

  protected override makeGrid(): GridModel<BlockRow> {
    const grid = super.makeGrid();
    grid.events.on("beforeselectionextend", (from, to) => fillCells(grid, from, to));
    return grid;
  }

  protected override ownValues(row: BlockRow): Row {
    return Object.fromEntries(ownNames.map((name) => [name, row.get(name) ?? null]));
  }

  protected override entryOf(row: BlockRow, sample: string): Row {
    return { limit: row.get(this.limitKey(sample)) ?? null, _: row.get(this.valueKey(sample)) ?? null };
  }

  protected override ownFields(row: Row): Row {
    return Object.fromEntries(ownNames.map((name) => [name, row[name]]));
  }

  /** Documents leave out what is empty: a sample without a value wasn't tested, and isn't new any more. */
  protected override entryFields(sample: string, { limit, _ = null }: Row): Row {
    return { [this.limitKey(sample)]: limit, [this.valueKey(sample)]: _ };
  }

  protected override tellUpdate(): void {
    if (!this.isReadOnly) this.quietly(() => this.#fillNewSamples());
    super.tellUpdate();
  }

  /** What somebody has emptied, or set to "No Test", stays so. */
  #fillNewSamples(): void {
    const { blockDefaultValue, blocks, source } = this;
    if (typeof blockDefaultValue !== "number") return;
    for (const row of source.records) {
      const empty = blocks.map((sample) => this.valueKey(sample)).filter((key) => row.get(key) === undefined);
      row.set(Object.fromEntries(empty.map((key) => [key, blockDefaultValue])));
    }
  }

  get #isGrouped(): boolean {
    return !this.methodEditable && this.source.records.some((row) => row.get("method"));
  }

  #group(): void {
    const value = (row: BlockRow) => row.get("method") ?? "";
    this.rows.grouping = this.#isGrouped ? { id: "method", value, collapsible: false } : undefined;
  }
}

registerType("chemicaltesttable", ChemicalTable);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    chemicaltesttable: typeof ChemicalTable;
  }
}
