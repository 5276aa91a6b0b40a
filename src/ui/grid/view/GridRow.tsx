/*
 * Draws a row by its kind: the cells of a record, the heading of a group, or else summaries. For a
 * record, `stateOf` narrows the grid's shared selection, focus and editing to what concerns this
 * row, and `drawCell` makes each cell from that state, the column and the record. Columns out of
 * view are left out, except one that is being edited, so cells then get an explicit place in the
 * CSS grid.
 */
import { compareShallow, computed } from "mobx";
import { observer } from "mobx-react-lite";
import { type CSSProperties, type ReactNode, useMemo } from "react";
import type { Entity } from "../../../base/records/Entity";
import { classNames } from "../../classNames";
import type { AwaitedCell } from "../CellFocus";
import type { Column } from "../columns/Column";
import type { Cell } from "../columns/ColumnSettings";
import type { GridModel } from "../GridModel";
import type { GroupRow, RecordRow, Row } from "../rows/Row";
import type { Mark } from "../selection/Selection";
import { EditedCell } from "./EditedCell";
import { FirstWord } from "./FirstWord";
import { SummaryCells } from "./SummaryCells";

interface RowProps<R extends Entity, T extends Row<R> = Row<R>> {
  grid: GridModel<R>;
  row: T;
}

/**
 * Reads nothing but the kind, so it needs no observer: what it picks tracks its own data.
 */
export function GridRow<R extends Entity>({ grid, row }: RowProps<R>) {
  if (row.kind === "record") return <RecordCells grid={grid} row={row} />;
  if (row.kind === "group") return <GroupHeader grid={grid} row={row} />;
  return <SummaryCells grid={grid} records={row.records} className="grid-summary" />;
}

/** One row: a change of its record, or of what is selected or edited in it, redraws it and no other. */
const RecordCells = observer(function RecordCells<R extends Entity>({
  grid,
  row,
}: RowProps<R, RecordRow<R>>) {
  // A move of the focus makes this compute anew in the rows, but only a result that differs in
  // some field redraws one. From row 3 to row 4, those two redraw; the others get an equal state.
  // The memo keeps the computed value from one render to the next.
  const state = useMemo(
    () => computed(() => stateOf(grid, row), { equals: compareShallow }),
    [grid, row],
  ).get();
  const { settings, columns } = grid;
  const { record } = row;
  const body = settings.rowBody && grid.isBodyOpen(record) && settings.rowBody(record);
  // Comparing lengths is enough as long as the columns in view are some of those shown.
  const isPartial = columns.inView.length < columns.shown.length;
  // An editor that goes from the page would lose the focus, and what is typed next.
  const isDrawn = (column: Column<R>) => columns.inView.includes(column) || column.id === state.edited;
  // Filters the shown columns rather than adding the edited one at the end, which keeps their
  // order: with A to D shown, C and D in view and A edited, it draws A, C, D.
  const drawn = state.edited ? columns.shown.filter(isDrawn) : columns.inView;
  return (
    <div
      role="row"
      data-key={row.key}
      aria-selected={state.mark === "row"}
      aria-level={grid.rows.tree && row.depth + 1}
      aria-expanded={row.isLeaf ? undefined : row.isOpen}
      className={classNames("grid-row", state.mark === "row" && "selected", settings.rowClass?.(record))}
    >
      {drawn.map((column) => drawCell({ grid, column, row, record }, state, isPartial))}
      {body && <div className="grid-body">{body}</div>}
    </div>
  );
});

/**
 * Compared field by field, without a look inside: an object or array made anew for a field would
 * redraw the row each time.
 */
interface RowState<R extends Entity> {
  /**
   * Either "row", or ranges of column places such as "0-2,5-5", or nothing. `isMarked` reads it.
   */
  mark: Mark;
  focused: string | undefined;
  edited: string | undefined;
  corner: string | undefined;
  awaited: AwaitedCell<R> | undefined;
}

function stateOf<R extends Entity>(
  { selection, focus, editing }: GridModel<R>,
  { key, record }: RecordRow<R>,
): RowState<R> {
  // Focus, editing and corner are matched by the row's key, the awaited cell by the record itself.
  // While `focus.below` is set, no cell of the row counts as focused.
  return {
    mark: selection.mark(record),
    focused: focus.rowKey === key && !focus.below ? focus.columnId : undefined,
    edited: editing.edit?.row.key === key ? editing.edit.column.id : undefined,
    corner: selection.corner?.row === key ? selection.corner.column : undefined,
    awaited: focus.awaited?.record === record ? focus.awaited : undefined,
  };
}

/**
 * Called as a function, not drawn as a component: what it reads is tracked by the whole row, and
 * it can't use hooks.
 */
function drawCell<R extends Entity>(cell: Cell<R>, state: RowState<R>, isPartial: boolean): ReactNode {
  const { grid, column, record } = cell;
  const { id, settings } = column;
  const value = column.value(record);
  const mark = grid.marks.of(record, column);
  const isEdited = state.edited === id;
  const isFocused = state.focused === id;
  // A refused text stands in the cell in place of the value, with its error. The editor takes the
  // place of both, and then only the mark's own error is left to show.
  const refused = isEdited ? undefined : mark?.refused;
  const error = refused?.error ?? mark?.error;
  const field = settings.dataIndex;
  return (
    <div
      key={id}
      id={isFocused ? grid.focus.elementId : undefined}
      role="gridcell"
      data-column={id}
      className={classNames(
        "grid-cell",
        column.align !== "left" && column.align,
        settings.cellWrap && "wrap",
        column.locked && "locked",
        isFocused && "focused",
        isEdited && "edited",
        isMarked(state.mark, grid.columns.places.get(column)) && "selected",
        error && "invalid-field",
        grid.settings.markDirty && field && record.changedFields.includes(field) && "dirty",
        settings.cellClass?.(value, record),
      )}
      style={styleOf(grid, column, isPartial, settings.cellStyle?.(value, record))}
      data-tip={error ?? settings.cellTip?.(value, record)}
      aria-invalid={error ? true : undefined}
      aria-description={error ?? settings.cellNote?.(value, record)}
    >
      {isEdited ? <EditedCell grid={grid} /> : (refused?.text ?? contentOf(cell, value))}
      {state.awaited?.column === column && <FirstWord grid={grid} cell={state.awaited} />}
      {state.corner === id && !isEdited && <span data-part="fill" className="grid-fill" />}
    </div>
  );
}

function contentOf<R extends Entity>(cell: Cell<R>, value: unknown): ReactNode {
  const { settings } = cell.column;
  const content = cell.column.draw(value, cell);
  // Zero and false are values, not blanks, and go on as they were drawn.
  const isEmpty = content === "" || content === null || content === undefined;
  const shown =
    isEmpty && settings.emptyCellText ? <i className="grid-blank">{settings.emptyCellText}</i> : content;
  // The blank text is wrapped, too, so that a branch without a value keeps its opener.
  return settings.tree ? (
    <TreeCell row={cell.row} hasBranch={settings.hasBranch?.(cell.record)}>
      {shown}
    </TreeCell>
  ) : (
    shown
  );
}

interface TreeCellProps {
  row: RecordRow;
  hasBranch?: boolean;
  children: ReactNode;
}

/** Content of a tree's column, behind the lines that lead to its ancestors. */
function TreeCell({ row, hasBranch, children }: TreeCellProps) {
  // A row without children still gets an opener if the column says that it has a branch.
  const isLeaf = row.isLeaf && !hasBranch;
  // The last of the row's lines gives way to the opener: "101" draws two indents, the first with a
  // line, and then the opener.
  return (
    <span className="grid-tree">
      {[...row.lines.slice(0, -1)].map((line, level) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a level is known by nothing but its depth
        <span key={level} className={classNames("grid-indent", line === "1" && "line")} />
      ))}
      <span
        data-part={isLeaf ? undefined : "opener"}
        className={classNames("grid-opener", isLeaf && "leaf", row.isOpen && "open")}
      />
      <span className="grid-tree-text">{children}</span>
    </span>
  );
}

/** Most cells need no style of their own: their place in the row says it all. */
function styleOf<R extends Entity>(
  { columns }: GridModel<R>,
  column: Column<R>,
  isPartial: boolean,
  own: CSSProperties | undefined,
): CSSProperties | undefined {
  const isPlain = !isPartial && !column.locked && !own;
  if (isPlain) return undefined;
  // With cells missing before it, a cell would slide to the left. Place 4 becomes grid column 5.
  const place = isPartial ? { gridColumn: (columns.places.get(column) ?? 0) + 1 } : undefined;
  // The order matters: the column's own cell style comes last and wins.
  return { ...place, ...columns.edges.get(column), ...own };
}

/**
 * Both ends of a range belong to it: "0-2,5-5" marks places 0, 1, 2 and 5. A column without a
 * place gets -1, which lies in no such range. A mark of "row" is shown by the row, not by its
 * cells.
 */
function isMarked(mark: Mark, place = -1): boolean {
  if (!mark || mark === "row") return false;
  return mark.split(",").some((range) => {
    const [first, last] = range.split("-").map(Number);
    return place >= first && place <= last;
  });
}

const GroupHeader = observer(function GroupHeader<R extends Entity>({ grid, row }: RowProps<R, GroupRow<R>>) {
  const { groupHeader } = grid.settings;
  // Groups can be collapsed unless the setting is exactly false.
  const isCollapsible = grid.rows.grouping?.collapsible !== false;
  // A group has no cells to choose from, so the focus needs only its key, and its one cell bears
  // the focus's element id.
  const isFocused = grid.focus.rowKey === row.key;
  return (
    <div role="row" data-key={row.key} className={classNames("grid-group", isFocused && "focused")}>
      <div
        role="gridcell"
        aria-expanded={isCollapsible ? row.isOpen : undefined}
        id={isFocused ? grid.focus.elementId : undefined}
        className="grid-group-text"
      >
        {isCollapsible && <span className={classNames("grid-opener", row.isOpen && "open")} />}
        {groupHeader ? (
          groupHeader(row)
        ) : (
          <>
            {String(row.value ?? "")} <small>{row.records.length}</small>
          </>
        )}
      </div>
    </div>
  );
});
