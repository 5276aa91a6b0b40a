import { observer } from "mobx-react-lite";
import { type MouseEvent, useLayoutEffect, useState } from "react";
import { createPortal, flushSync } from "react-dom";
import type { Component } from "../../../ui/Component";
import { readLayout } from "../../../ui/components/layout/readLayout";
import { Glyph } from "../../../ui/Glyph";
import type { Icon } from "../../../ui/icons";
import { windowStack } from "../../../ui/windows/WindowStack";
import type { DynamicPanel } from "./DynamicPanel";
import { type Direction, moveArrows } from "./moveArrows";

interface RowProps {
  panel: DynamicPanel;
  row: Component;
}

const glyphs: Readonly<Record<Direction, Icon>> = {
  up: "caret-up",
  right: "caret-right",
  down: "caret-down",
  left: "caret-left",
};
const SMALL = 76;

/** The tools that lie over a drawn row while rows are removed or moved. */
export const RowTools = observer(({ panel, row }: RowProps) => {
  const [element, setElement] = useState<HTMLElement>();
  useLayoutEffect(() => setElement(row.element), [row]);
  if (!element || !panel.mode || panel.isReadOnly) return null;
  return createPortal(<ToolLayer panel={panel} row={row} />, element);
});

/** In a table it covers the row's whole cell, so that the tools of rows of different sizes line up. */
const ToolLayer = observer(({ panel, row }: RowProps) => {
  const [inset, setInset] = useState<string>();
  const inTable = readLayout(panel).type === "table" ? [...panel.children] : undefined;
  useLayoutEffect(() => setInset(inTable && row.element && insetOfCell(row.element)), [inTable, row]);
  const Tools = panel.mode === "remove" ? RemoveTool : MoveTools;
  return (
    <div className="row-tools" tabIndex={-1} style={{ inset }}>
      <Tools panel={panel} row={row} />
    </div>
  );
});

/** The next row comes under the finger: the second press of a double one isn't meant for it. */
const RemoveTool = observer(({ panel, row }: RowProps) => {
  const label = `Remove ${panel.children.indexOf(row) + 1}`;
  const onClick = ({ detail }: MouseEvent) => void (detail < 2 && remove(panel, row));
  return (
    <button type="button" className="row-remove" aria-label={label} onClick={onClick}>
      <Glyph code="square-minus" />
    </button>
  );
});

const MoveTools = observer(({ panel, row }: RowProps) => {
  const { offsetWidth = 0, offsetHeight = 0 } = row.element ?? {};
  const position = panel.children.indexOf(row) + 1;
  const arrows = moveArrows(readLayout(panel).type, {
    position,
    count: panel.children.length,
    perLine: panel.getColumnsNumber(),
    isShort: offsetHeight < SMALL,
    isNarrow: offsetWidth < SMALL,
  });
  return arrows.map((direction) => (
    <button
      type="button"
      key={direction}
      className={`row-move row-move-${direction}`}
      aria-label={`Move ${position} ${direction}`}
      onClick={() => slide(panel, row, direction)}
    >
      <Glyph code={glyphs[direction]} />
    </button>
  ));
});

/** The page can be so much shorter without a row that only the room below its end would be in view. */
function remove(panel: DynamicPanel, row: Component): void {
  const place = panel.children.indexOf(row);
  if (!panel.fire("beforedelete", [place])) return;
  flushSync(() => panel.removeChild(row));
  focusRow(panel, panel.children[place] ?? panel.children.at(-1));
  const end = panel.element?.getBoundingClientRect().bottom ?? innerHeight;
  if (end < innerHeight / 2) panel.element?.scrollIntoView({ block: "nearest" });
}

/**
 * The keyboard goes on at the row that has come in place of a removed one, or else at the panel's own buttons. The row's tool
 * is one Tab away: Enter that is pressed twice isn't meant for it.
 */
function focusRow(panel: DynamicPanel, row: Component | undefined): void {
  const tools = row?.element?.querySelector<HTMLElement>(":scope > .row-tools");
  const heir = tools ?? panel.element?.querySelector<HTMLElement>("button:enabled");
  if (heir) windowStack.inheritFocus(heir);
}

/** Moves a row and lets all that have another place now slide there. */
function slide(panel: DynamicPanel, row: Component, direction: Direction): void {
  const elements = panel.children.flatMap(({ element }) => element ?? []);
  const before = elements.map((element) => element.getBoundingClientRect());
  flushSync(() => void panel.stepRow(row, direction));
  for (const [at, element] of elements.entries()) {
    const { left, top } = element.getBoundingClientRect();
    const start = `translate(${before[at].left - left}px, ${before[at].top - top}px)`;
    element.animate([{ transform: start }, { transform: "none" }], { duration: 500, easing: "ease" });
  }
}

/** The inset by which a layer in an item of a CSS grid reaches out to the edges of the item's cell. */
function insetOfCell(item: HTMLElement): string | undefined {
  const grid = item.parentElement;
  if (!grid) return undefined;
  const { gridTemplateRows, gridTemplateColumns, paddingTop, paddingLeft } = getComputedStyle(grid);
  const origin = item.offsetParent === grid ? { offsetTop: 0, offsetLeft: 0 } : grid;
  const y = item.offsetTop - origin.offsetTop - Number.parseFloat(paddingTop);
  const x = item.offsetLeft - origin.offsetLeft - Number.parseFloat(paddingLeft);
  const [top, bottom] = roomAround(gridTemplateRows, y, y + item.offsetHeight);
  const [left, right] = roomAround(gridTemplateColumns, x, x + item.offsetWidth);
  return [top, right, bottom, left].map((room) => `${-room}px`).join(" ");
}

/** What the tracks under an item leave free before and after it. Offsets are rounded, so a pixel counts as nothing. */
function roomAround(tracks: string, start: number, end: number): [before: number, after: number] {
  const edges = [0];
  for (const size of tracks.split(" ")) edges.push(edges[edges.length - 1] + Number.parseFloat(size));
  const before = edges.findLast((edge) => edge <= start + 1) ?? start;
  const after = edges.find((edge) => edge >= end - 1) ?? end;
  return [start - before, after - end];
}
