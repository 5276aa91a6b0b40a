import { showNumber } from "../../../base/numbers/shownNumbers";
import { optional, registerType, type Settings, settings } from "../../../ui/Component";
import type { ColumnSettings } from "../../../ui/grid/columns/ColumnSettings";
import { numberColumn } from "../../../ui/grid/columns/kinds/numberColumn";
import { rowNumberColumn } from "../../../ui/grid/columns/kinds/rowNumberColumn";
import { textColumn } from "../../../ui/grid/columns/kinds/textColumn";
import type { BlockRow } from "./BlockRow";
import { BlockTable } from "./BlockTable";
import type { BlockPart } from "./layOutBlocks";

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
  /** The counts above zero by label and item: "A | x". */
  getCounts(): ReadonlyMap<string, number> {
    const counts = new Map<string, number>();
    for (const row of this.source.records) {
      for (const item of this.blocks) {
        const count = row.get(valueKey(item));
        const name = `${row.get("label")} | ${item}`;
        if (row.get("label") && typeof count === "number" && count > 0)
          counts.set(name, (counts.get(name) ?? 0) + Math.ceil(count));
      }
    }
    return counts;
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
        editor: { passesCellsOn: true },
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
    return { _: typeof value === "number" ? value : null };
  }

  protected override ownFields({ label }: Row): Row {
    return { label };
  }

  protected override entryFields(block: string, { _ }: Row): Row {
    return { [valueKey(block)]: _ };
  }
}

function valueKey(item: string): string {
  return `items.{${item}}._`;
}

registerType("matrixtable", MatrixTable);

declare module "../../../ui/components/types" {
  interface ComponentTypes {
    matrixtable: typeof MatrixTable;
  }
}
