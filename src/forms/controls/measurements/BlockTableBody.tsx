import { observer } from "mobx-react-lite";
import { type ReactNode, useLayoutEffect, useState } from "react";
import { useWidth } from "../../../ui/useWidth";
import { bodyStyle } from "../boxes/boxViews";
import { BlockGrids } from "./BlockGrids";
import type { BlockTable } from "./BlockTable";
import { BlockToolbar } from "./BlockToolbar";
import "./measurements.css";

interface BodyProps {
  table: BlockTable;
  /** Further tools of a kind of table: beside the blocks, and beside the rows. */
  blockTools?: ReactNode;
  rowTools?: ReactNode;
}

/** The grids of a table, one below the other, under the fields and buttons that change them. */
export const BlockTableBody = observer(({ table, ...tools }: BodyProps) => {
  const [grids, setGrids] = useState<HTMLElement | null>(null);
  const width = useWidth(grids);
  useLayoutEffect(() => {
    table.room = width;
  }, [table, width]);
  useLayoutEffect(() => table.follow(), [table]);

  if (table.isUnreadable) {
    return (
      <p className="measurementtable-note">
        These values can't be shown: the names of their columns are missing.
      </p>
    );
  }
  return (
    <div className="measurementtable" style={bodyStyle(table)}>
      {table.tools && <BlockToolbar table={table} tools={table.tools} {...tools} />}
      {table.isTooLarge && (
        <p className="measurementtable-note">These are too many samples to show: check the quantities.</p>
      )}
      <div ref={setGrids}>
        {table.room > 0 && <BlockGrids table={table} from={0} to={table.layout.length} />}
      </div>
    </div>
  );
});
