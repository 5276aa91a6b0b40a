/*
 * Keeps a grid with one label per row and one number per item, and turns those numbers into sample
 * counts for a measuring chart. The columns, the saved entries and the loaded fields meet in the
 * same row fields, whose names valueKey builds. MeasurementTable calls layOutSamples and compares
 * the places with those it got before, so that measured values can follow their cell.
 */
import { showNumber } from "../../../base/numbers/shownNumbers";
import { optional, registerType, type Settings, settings } from "../../../ui/Component";
import type { ColumnSettings } from "../../../ui/grid/columns/ColumnSettings";
import { numberColumn } from "../../../ui/grid/columns/kinds/numberColumn";
import { rowNumberColumn } from "../../../ui/grid/columns/kinds/rowNumberColumn";
import { textColumn } from "../../../ui/grid/columns/kinds/textColumn";
import type { BlockRow } from "./BlockRow";
import { BlockTable } from "./BlockTable";
import type { BlockPart } from "./layOutBlocks";
import type { CellPlaces, SamplePlace } from "./sampleMover";

const matrixSettings = {
  /** The header of the rows' labels. */
  labelHeader: optional<string>(),
  posWidth: 40,
  labelWidth: 100,
  valWidth: 70,
};

type Row = Readonly<Settings>;

/** A number for each label and item, typically a count. */
export class MatrixTable extends settings(matrixSettings, BlockTable) {
  /**
   * How a chart takes the counts above zero as samples: so many in each block, such as "A | x", which rows with the same
   * label share. Cells without any have a place, too: under a name that nobody sees, what was measured waits for them.
   */
  layOutSamples(): { sizes: ReadonlyMap<string, number>; places: CellPlaces } {
    const sizes = new Map<string, number>();
    const places = new Map<string, SamplePlace>();
    for (const row of this.source.records) {
      for (const item of this.blocks) {
        const [label, count] = [row.get("label"), row.get(valueKey(item))];
        const hasSamples = Boolean(label) && typeof count === "number" && count > 0;
        // The row's key stays out of the label's way: a cell is still recognised after its label
        // has changed.
        const cell = `${row.key} | ${item}`;
        const block = hasSamples ? `${label} | ${item}` : cell;
        // Rows with one label queue up in their block: with counts of 2 and 3 for "A | x", the
        // first starts at index 0, the second at 2, and the size ends at 5.
        const index = sizes.get(block) ?? 0;
        places.set(cell, { block, index });
        // Grows only after the place is taken, so the index is the cell's first sample. A count of
        // 2.5 makes room for 3. The order of insertion becomes the order of the chart's blocks.
        if (hasSamples) sizes.set(block, index + Math.ceil(count));
      }
    }
    return { sizes, places };
  }

  protected override metaColumns(): readonly ColumnSettings<BlockRow>[] {
    return [
      rowNumberColumn({ width: this.posWidth }),
      textColumn({
        dataIndex: "label",
        text: this.labelHeader,
        minWidth: this.labelWidth,
        flex: 1,
        cellWrap: true,
        locked: true,
        emptyCellText: this.rowEmptyText,
        cellClass: () => "grid-cell-border-right",
        editor: {},
      }),
    ];
  }

  protected override blockColumns({ block }: BlockPart): readonly ColumnSettings<BlockRow>[] {
    return [
      numberColumn({
        dataIndex: valueKey(block),
        text: block,
        width: this.valWidth,
        align: "center",
        toText: (value) => showNumber(value, "0,000.##"),
        editor: {},
      }),
    ];
  }

  protected override ownValues(row: BlockRow): Row {
    return { label: row.get("label") };
  }

  protected override entryOf(row: BlockRow, block: string): Row {
    const value = row.get(valueKey(block));
    // Text or a missing number is saved as null, while 0 is kept.
    return { _: typeof value === "number" ? value : null };
  }

  protected override ownFields({ label }: Row): Row {
    return { label };
  }

  protected override entryFields(block: string, { _ }: Row): Row {
    return { [valueKey(block)]: _ };
  }
}

/**
 * Reading, writing and the column must use this same key, or entered numbers would not be found
 * again.
 */
function valueKey(item: string): string {
  return `items.{${item}}._`;
}

registerType("matrixtable", MatrixTable);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    matrixtable: typeof MatrixTable;
  }
}
