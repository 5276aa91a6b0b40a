import { observer } from "mobx-react-lite";
import type { CSSProperties, ReactNode } from "react";
import type { Entity } from "../../../base/records/Entity";
import { Glyph } from "../../Glyph";
import { startDrag } from "../../startDrag";
import type { Column } from "../columns/Column";
import type { HeaderCell } from "../columns/headerCells";
import type { GridModel } from "../GridModel";
import { classNames } from "./classNames";

interface HeadProps<R extends Entity> {
  grid: GridModel<R>;
}

export const GridHead = observer(function GridHead<R extends Entity>({ grid }: HeadProps<R>) {
  return (
    <div role="row" className="grid-head">
      {grid.columns.headers.map((header) => (
        <Header key={`${header.column.id}-${header.at}`} grid={grid} header={header} />
      ))}
    </div>
  );
});

const Header = observer(function Header<R extends Entity>({
  grid,
  header,
}: HeadProps<R> & { header: HeaderCell<R> }) {
  const { column, at, span, line, lines } = header;
  const { text, subtext, glyph, tooltip, sortable = true, resizable = true } = column.settings;
  const sorter = grid.rows.sorters.find(({ id }) => id === column.id);
  const place: CSSProperties = {
    gridColumn: `${at + 1} / span ${span}`,
    gridRow: `${line + 1} / span ${lines}`,
    ...grid.columns.edges.get(column.columns ? grid.columns.shown[at] : column),
  };
  const isSortable = sortable && !column.columns && column.settings.numbersRows !== true;
  return (
    <div
      role="columnheader"
      data-header={column.id}
      aria-sort={sorter && (sorter.descending ? "descending" : "ascending")}
      className={classNames(
        "grid-header",
        column.align !== "left" && column.align,
        column.columns && "group",
        grid.columns.shown[at].locked && "locked",
        isSortable && "sortable",
      )}
      style={place}
      title={tooltip}
      onClick={() => isSortable && grid.sort(column)}
      onKeyDown={undefined}
    >
      <span className="grid-header-text">
        {glyph && <Glyph code={glyph} />}
        {text}
        {subtext && <small>{subtext}</small>}
      </span>
      {sorter && <Glyph className="grid-sorter" code={sorter.descending ? arrowDown : arrowUp} />}
      {resizable && !column.columns && <Resizer grid={grid} column={column} />}
    </div>
  ) as ReactNode;
});

const arrowUp = 0xf062;
const arrowDown = 0xf063;

function Resizer<R extends Entity>({ grid, column }: HeadProps<R> & { column: Column<R> }) {
  return (
    <span
      className="grid-resizer"
      onClick={(event) => event.stopPropagation()}
      onKeyDown={undefined}
      onPointerDown={(event) => {
        const width = grid.columns.widths[grid.columns.places.get(column) ?? 0];
        startDrag(event, (byX) => column.resize(width + byX));
      }}
    />
  );
}
