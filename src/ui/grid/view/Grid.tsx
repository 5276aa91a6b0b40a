import { autorun } from "mobx";
import { observer } from "mobx-react-lite";
import { type CSSProperties, type RefObject, useContext, useEffect, useRef } from "react";
import type { Entity } from "../../../base/records/Entity";
import { classNames } from "../../classNames";
import { ShownContext } from "../../layouts/Cards";
import { windowStack } from "../../windows/WindowStack";
import type { GridModel } from "../GridModel";
import { FirstWord, hasKeys } from "./FirstWord";
import { GridHead } from "./GridHead";
import { GridRow } from "./GridRow";
import "./grid.css";
import { handleCellKey, handleKey } from "./handleKey";
import { handlePointer, useLongPress } from "./handlePointer";
import { SummaryCells } from "./SummaryCells";
import { useClipboard } from "./useClipboard";
import { useColumnWindow } from "./useColumnWindow";
import { useRowDrag } from "./useRowDrag";
import { useRowWindow } from "./useRowWindow";

const PIXELS_PER_LINE = 40;

interface GridProps<R extends Entity> {
  grid: GridModel<R>;
  className?: string;
  style?: CSSProperties;
  /** What a screen reader calls it. */
  label?: string;
  /** It takes over the focus from what it is shown in place of. False while the grid can't be reached. */
  inheritsFocus?: boolean;
}

/**
 * Draws a grid: the rows and columns in view, with those that are frozen or edited.
 * Rows and cells are plain elements with roles, since a table's own can't be drawn in part. The grid has the
 * keyboard focus for all of them, and names the active cell.
 */
export const Grid = observer(function Grid<R extends Entity>({
  grid,
  className,
  style,
  label,
  inheritsFocus = false,
}: GridProps<R>) {
  // The scroller and its window live in one component: a child's effects run before the parent's ref is set.
  const { root, canvas, items, height, measure } = useRowWindow(grid);
  useColumnWindow(grid, root, canvas);
  useRowDrag(grid, root);
  useLongPress(grid, root);
  useClipboard(grid, root);
  useWheel(root, !grid.settings.fullHeight);
  useInheritedFocus(root, inheritsFocus);
  const focused = useFocusOfRows(grid, root);
  useEffect(() => grid.follow(), [grid]);
  useEffect(() => autorun(() => nameActiveCell(grid, root.current)), [grid, root]);

  const { settings, columns } = grid;
  const { all } = grid.rows;
  const { awaited } = grid.focus;
  const sizes = {
    "--columns": columns.widths.map((width) => `${width}px`).join(" "),
    "--width": `${columns.width}px`,
    "--room": `${columns.room}px`,
    "--row-height": `${grid.rowHeight}px`,
    "--frozen-left": `${columns.frozenWidths[0]}px`,
    "--frozen-right": `${columns.frozenWidths[1]}px`,
  } as CSSProperties;
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles that it can have support them
    <div
      ref={root}
      role={grid.rows.tree || columns.shown.some((column) => column.settings.hasBranch) ? "treegrid" : "grid"}
      aria-label={label}
      aria-rowcount={all.length}
      aria-colcount={columns.shown.length}
      className={classNames(
        "vexo-grid",
        className,
        settings.fullHeight && "full-height",
        settings.columnLines && "column-lines",
        settings.drawsAll && "draws-all",
        settings.treeLines && "tree-lines",
        settings.trackOver && "track-over",
        grid.isMeasured && "measured",
        columns.areSqueezed && "squeezed",
        grid.selection.selectsCells && "selects-cells",
      )}
      style={{ ...sizes, ...style }}
      tabIndex={0}
      onFocus={({ target, currentTarget, relatedTarget }) => {
        focused.current = target;
        if (target !== currentTarget || !target.matches(":focus-visible")) return;
        grid.focus.enter();
        // From an editor that Escape has closed, Tab leaves the grid.
        if (!currentTarget.contains(relatedTarget)) grid.editing.stopHere();
      }}
      onBlur={({ target, currentTarget, relatedTarget }) => {
        const isLeft = hasKeys(currentTarget, target) && !hasKeys(currentTarget, relatedTarget);
        // It stays active when another window comes to the front.
        if (isLeft && target !== document.activeElement) grid.editing.leaveGrid();
      }}
      onKeyDown={({ nativeEvent }) => {
        if (grid.view?.hasFocus) handleKey(grid, nativeEvent);
        else handleCellKey(grid, nativeEvent);
      }}
      {...handlePointer(grid)}
    >
      <div className="grid-edges" aria-hidden />
      {!settings.hideHeaders && <GridHead grid={grid} />}
      <div ref={canvas} className="grid-canvas" role="rowgroup" style={{ height }}>
        {items.map(({ index, key, top }) => (
          <div key={key} className="grid-slot" data-index={index} ref={measure} style={{ top }}>
            <GridRow grid={grid} row={all[index]} />
          </div>
        ))}
        {grid.dropMark && <div className="grid-drop-mark" style={grid.dropMark} />}
      </div>
      {awaited && !awaited.record && (
        <div role="row" className="grid-new-row">
          <div role="gridcell" style={{ gridColumn: columns.shown.indexOf(awaited.column) + 1 }}>
            <FirstWord grid={grid} cell={awaited} />
          </div>
        </div>
      )}
      {columns.shown.some((column) => column.settings.summaryType) && !grid.rows.grouping?.summaries && (
        <SummaryCells grid={grid} className="grid-foot" />
      )}
      {!all.length && !grid.rows.source.isLoading && <div className="grid-empty">{settings.emptyText}</div>}
    </div>
  );
});

function useInheritedFocus(root: RefObject<HTMLElement | null>, isReachable: boolean): void {
  const isShown = useContext(ShownContext);
  useEffect(() => {
    if (isShown && isReachable && root.current) windowStack.inheritFocus(root.current);
  }, [root, isShown, isReachable]);
}

/** A button that had the focus may go with its row: the grid takes the focus then. Returns where to note what has it. */
function useFocusOfRows<R extends Entity>(
  { rows, focus }: GridModel<R>,
  root: RefObject<HTMLElement | null>,
): RefObject<Element | null> {
  const focused = useRef<Element>(null);
  const { all } = rows;
  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolling takes rows off the page, too
  useEffect(() => {
    const isGone = focused.current?.isConnected === false && !focus.row;
    if (isGone && root.current) windowStack.inheritFocus(root.current);
  }, [all, focus, root]);
  return focused;
}

/** The attribute is written past React, which would draw the whole grid again each time the focus moves. */
function nameActiveCell<R extends Entity>({ focus }: GridModel<R>, element: HTMLElement | null): void {
  if (focus.row) element?.setAttribute("aria-activedescendant", focus.elementId);
  else element?.removeAttribute("aria-activedescendant");
}

/**
 * Scrolls in place of the browser, which would show the new place of a fast wheel before its rows are drawn.
 * At its end the wheel goes on to whatever lies around.
 */
function useWheel(root: RefObject<HTMLElement | null>, isOn: boolean): void {
  useEffect(() => {
    const element = root.current;
    if (!element || !isOn) return;
    const scroll = (event: WheelEvent) => {
      const isVertical = Math.abs(event.deltaY) > Math.abs(event.deltaX);
      if (event.ctrlKey || event.shiftKey || !isVertical) return;
      const before = element.scrollTop;
      element.scrollTop += event.deltaMode ? event.deltaY * PIXELS_PER_LINE : event.deltaY;
      if (element.scrollTop !== before) event.preventDefault();
    };
    element.addEventListener("wheel", scroll, { passive: false });
    return () => element.removeEventListener("wheel", scroll);
  }, [root, isOn]);
}
