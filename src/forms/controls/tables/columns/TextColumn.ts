/*
 * Registers the column kind "gridcol" for texts: describe takes the common settings from the base
 * class and adds the sort order and the way a value becomes shown text.
 */
import { registerType } from "../../../../ui/Component";
import type { ColumnSettings } from "../../../../ui/grid/columns/ColumnSettings";
import { type KindSettings, textColumn } from "../../../../ui/grid/columns/kinds/textColumn";
import type { TableRow } from "../TableRow";
import { compareNaturally } from "./compareNaturally";
import { TableColumn } from "./TableColumn";

const TYPED_LINE_BREAK = /<br\s*\/?>/gi;

/** Texts. Whoever can't type a line break writes "<br>". */
class TextColumn extends TableColumn {
  protected override describe(common: KindSettings<TableRow>): ColumnSettings<TableRow> {
    return textColumn({
      ...common,
      compare: compareNaturally,
      // Null and undefined give an empty text. The pattern takes "<br/>" and "<BR >" as well, and
      // other tags stay as typed.
      toText: (value) => String(value ?? "").replace(TYPED_LINE_BREAK, "\n"),
    });
  }
}

registerType("gridcol", TextColumn);
