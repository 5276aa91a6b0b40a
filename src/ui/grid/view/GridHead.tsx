/*
 * Draws the headings of a grid from `columns.headers`, each placed by CSS grid lines so that a
 * group can span several columns and lines. A click on a heading goes to the selection first and
 * to sorting only if that leaves it alone; the menu button and the resizer stop their own clicks
 * before they get there. Which menu is open is one value, `grid.openedHeader`, shared by the
 * headings: opening one closes another, and a key can open one by setting it.
 */
import { observer } from "mobx-react-lite";
import { type CSSProperties, useEffect, useRef } from "react";
import type { Entity } from "../../../base/records/Entity";
import { classNames } from "../../classNames";
import { Menu } from "../../menus/Menu";
import { startDrag } from "../../startDrag";
import type { Column } from "../columns/Column";
import type { HeaderCell } from "../columns/headerCells";
import type { GridModel } from "../GridModel";
import { headerMenu } from "./headerMenu";
import { Sign } from "./Sign";
import { useColumnDrag } from "./useColumnDrag";

interface HeadProps<R extends Entity> {
  grid: GridModel<R>;
}

export const GridHead = observer(function GridHead<R extends Entity>({ grid }: HeadProps<R>) {
  const ref = useRef<HTMLDivElement>(null);
  useColumnDrag(grid, ref);
  return (
    <div ref={ref} role="row" className="grid-head">
      {grid.columns.headers.map((header) => (
        // A group that is parted has several headers. Each stays the same one when columns before it come or go.
        <Header key={`${header.column.id}-${grid.columns.shown[header.at].id}`} grid={grid} header={header} />
      ))}
    </div>
  );
});

const Header = observer(function Header<R extends Entity>({
  grid,
  header,
}: HeadProps<R> & { header: HeaderCell<R> }) {
  // `at` is the place among the shown columns of the first one that the header covers.
  const { column, at } = header;
  // Without a tooltip of its own, a heading shows its help as one.
  const { text, subtext, glyph, help, tooltip = help, resizable = true } = column.settings;
  const sorter = grid.rows.sorters.find(({ id }) => id === column.id);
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
        column.isSortable && "sortable",
      )}
      style={placeOf(grid, header)}
      data-tip={tooltip}
      onClick={(event) => {
        // A menu hands its clicks on to what it was opened in, but doesn't lie there.
        if (!event.currentTarget.contains(event.target as Node)) return;
        // A selection without `clickHeader`, or one that returns false from it, leaves the click
        // to sorting.
        if (!grid.selection.clickHeader?.(column, event) && column.isSortable) grid.sort(column);
        if (grid.settings.isFilledIn) grid.focus.leaveTo(column);
      }}
    >
      <span className="grid-header-text">
        {glyph && <Sign code={glyph} />}
        {text}
        {subtext && <small>{subtext}</small>}
      </span>
      {help && <Sign code="circle-question" />}
      {sorter && <Sign code={sorter.descending ? "arrow-down" : "arrow-up"} />}
      {(grid.filters.of(column) || grid.settings.isFiltered?.(column)) && <Sign code="filter" />}
      {!column.columns && <MenuButton grid={grid} column={column} />}
      {!column.columns && resizable && <Resizer grid={grid} column={column} />}
    </div>
  );
});

/**
 * CSS counts grid lines from 1, places here count from 0: `at` 2 with `span` 3 gives "3 / span 3".
 * A group takes the edges of its first column.
 */
function placeOf<R extends Entity>({ columns }: GridModel<R>, header: HeaderCell<R>): CSSProperties {
  const { at, span, line, lines } = header;
  return {
    gridColumn: `${at + 1} / span ${span}`,
    gridRow: `${line + 1} / span ${lines}`,
    ...columns.edges.get(columns.shown[at]),
  };
}

interface ColumnProps<R extends Entity> extends HeadProps<R> {
  column: Column<R>;
}

/** Opens the column's menu. From the keyboard it opens by Alt and the arrow down. */
const MenuButton = observer(function MenuButton<R extends Entity>({ grid, column }: ColumnProps<R>) {
  const ref = useRef<HTMLButtonElement>(null);
  const open = (opened?: Column<R>) => {
    grid.openedHeader = opened;
  };
  // A column that its own menu has hidden would come back with that open.
  useEffect(
    () => () => {
      // Another heading may have opened its menu by now, and that one must stay open.
      if (grid.openedHeader === column) grid.openedHeader = undefined;
    },
    [grid, column],
  );
  // Has to come after the hooks, which React needs in the same order at each render.
  if (!headerMenu(grid, column).length) return null;
  const isOpen = grid.openedHeader === column;
  return (
    <>
      <button
        ref={ref}
        type="button"
        tabIndex={-1}
        className={classNames("grid-header-menu", isOpen && "open")}
        aria-label={`${column.label}: menu`}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={(event) => {
          event.stopPropagation(); // no sorting
          open(column);
        }}
      >
        <Sign code="chevron-down" />
      </button>
      {isOpen && ref.current && (
        <Menu
          at={ref.current}
          align={column.align === "right" ? "tl-bl?" : "tr-br?"}
          label={column.label}
          entries={() => headerMenu(grid, column)}
          onClose={() => open()}
        />
      )}
    </>
  );
});

/**
 * The click that ends a drag is stopped here, or else it would reach the heading and sort the
 * column.
 */
function Resizer<R extends Entity>({ grid, column }: ColumnProps<R>) {
  return (
    <span
      className="grid-resizer"
      onClick={(event) => event.stopPropagation()}
      onPointerDown={(event) => {
        // Read once, at the press: each move adds to this width, not to what the last move has
        // set. From 120, a `byX` of 30 gives 150, and then one of 10 gives 130.
        const width = grid.columns.widths[grid.columns.places.get(column) ?? 0];
        startDrag(event, (byX) => column.resize(width + byX));
      }}
    />
  );
}
