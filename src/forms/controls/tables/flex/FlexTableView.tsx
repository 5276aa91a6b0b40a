/*
 * Draws a free-form table as a stack of grids, one for each band, and hands the width found on the
 * page back to the table as its room. Bands is an observer, so it draws again when what it read
 * from the table changes. A table that is too large gets a note instead, and the command bar
 * stands below the grids where there is a toolbar.
 */
import { observer } from "mobx-react-lite";
import { useLayoutEffect, useState } from "react";
import { Button } from "../../../../ui/buttons/Button";
import { drawComponents } from "../../../../ui/components/ComponentView";
import { Grid } from "../../../../ui/grid/view/Grid";
import { useWidth } from "../../../../ui/useWidth";
import { bodyStyle, titledBox } from "../../boxes/boxViews";
import { FlexTable } from "./FlexTable";
import "../tables.css";

drawComponents(FlexTable, (table) => titledBox(table, <Bands table={table} />));

const Bands = observer(({ table }: { table: FlexTable }) => {
  // State and not a ref: the div must cause another render once it exists, so that useWidth gets
  // it.
  const [element, setElement] = useState<HTMLElement | null>(null);
  // Whole pixels, so that a fraction sets no new room: 699.2 and 699.8 both give 699.
  const room = Math.floor(useWidth(element));
  useLayoutEffect(() => table.set({ room }), [table, room]);
  if (table.isTooLarge) return <p className="form-table-note">This table is too large to be shown.</p>;
  return (
    <div ref={setElement} className="form-table flex-table" style={bodyStyle(table)}>
      {table.surface.grids.map((grid, band) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a band stays the same grid, whatever it shows
        <Grid key={band} grid={grid} className="grid-compact" label={table.title} />
      ))}
      {table.toolbar && <CommandBar table={table} />}
    </div>
  );
});

const LOOK = "text";
const PLUS = "plus";
const MINUS = "minus";

function CommandBar({ table }: { table: FlexTable }) {
  return (
    <div role="toolbar" className="flex-table-bar">
      <span>
        <Button look={LOOK} glyph={PLUS} onClick={() => table.addRow()}>
          Add Row
        </Button>
        <Button look={LOOK} glyph={MINUS} onClick={() => void table.removeRows()}>
          Delete Row
        </Button>
      </span>
      <span>
        <Button look={LOOK} glyph={PLUS} onClick={() => table.addColumn()}>
          Add Column
        </Button>
        <Button look={LOOK} glyph={MINUS} onClick={() => void table.removeColumns()}>
          Delete Column
        </Button>
      </span>
    </div>
  );
}
