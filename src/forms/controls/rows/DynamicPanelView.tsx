import { observer } from "mobx-react-lite";
import { type ClipboardEvent, type DragEvent, useEffect } from "react";
import { createPortal, flushSync } from "react-dom";
import { Info } from "../../../core/Info";
import { IconButton } from "../../../ui/buttons/IconButton";
import type { Component } from "../../../ui/Component";
import { drawComponents } from "../../../ui/components/ComponentView";
import { boxOf } from "../../../ui/components/ContainerView";
import { readLayout } from "../../../ui/components/layout/readLayout";
import { Glyph } from "../../../ui/Glyph";
import { bodyStyle, titledBox } from "../boxes/boxViews";
import { DynamicPanel, type RowMode } from "./DynamicPanel";
import { type Direction, moveArrows } from "./moveArrows";
import { pasteRows } from "./pasteRows";
import "./rows.css";

const ARROWS: Readonly<Record<Direction, number>> = { up: 0xf0d8, right: 0xf0da, down: 0xf0d7, left: 0xf0d9 };
const SMALL = 76;

drawComponents(DynamicPanel, (panel) => titledBox(panel, <PanelBody panel={panel} />));

const PanelBody = observer(({ panel }: { panel: DynamicPanel }) => {
  const isHorizontal = readLayout(panel).type === "hbox";
  const dock = panel.toolbarDock ?? (isHorizontal ? "right" : "bottom");
  const drop = panel.photoPattern && !panel.isReadOnly ? dropOf(panel) : {};
  return (
    <div className={`rows rows-dock-${dock}`} onPaste={(event) => paste(panel, event)} {...drop}>
      {boxOf(panel, { className: "panel-body rows-body", style: bodyStyle(panel) })}
      {panel.toolbar && !panel.isReadOnly && <RowBar panel={panel} />}
      {panel.mode && <RowTools panel={panel} mode={panel.mode} />}
    </div>
  );
});

/** The panel's own buttons. While one mode is on, the others rest. */
const RowBar = observer(({ panel }: { panel: DynamicPanel }) => {
  const { mode, photoPattern } = panel;
  const toggle = (own: RowMode, glyph: number, label: string) => (
    <IconButton
      glyph={glyph}
      label={label}
      pressed={mode === own}
      disabled={mode !== undefined && mode !== own}
      onClick={() => panel.toggle(own)}
    />
  );
  return (
    <div role="toolbar" className="rows-bar" style={{ justifyContent: panel.toolbarPack ?? "center" }}>
      <IconButton glyph={61543} label="Add" disabled={mode !== undefined} onClick={() => panel.addChild()} />
      {toggle("remove", 61544, "Remove")}
      {toggle("move", 61660, "Move")}
      {photoPattern && Info.camera && (
        <IconButton
          glyph={0xf030}
          label="Take Photos"
          disabled={mode !== undefined}
          onClick={() => panel.fire("takephoto", panel)}
        />
      )}
      {photoPattern && !photoPattern.disableAlbum && <AlbumButton panel={panel} />}
    </div>
  );
});

/** Picks photos: from the system's own dialog, or where there is none from the phone's album. */
const AlbumButton = observer(({ panel }: { panel: DynamicPanel }) => {
  const common = { glyph: 61502, label: "Add Photos", disabled: panel.mode !== undefined };
  if (!Info.supportsNativeFileDialog) {
    return <IconButton {...common} onClick={() => panel.fire("getphotoalbum", panel)} />;
  }
  const pick = (files: File[]) => panel.fire("photochange", panel, files);
  return <IconButton {...common} files={{ accept: "image/*", multiple: true, pick }} />;
});

/** The tools that lie over each row while rows are removed or moved. A press beside the panel puts them away. */
const RowTools = observer(({ panel, mode }: { panel: DynamicPanel; mode: RowMode }) => {
  useEffect(() => {
    const leave = ({ target }: PointerEvent) => {
      if (target instanceof Element && !panel.element?.contains(target)) panel.toggle(mode, false);
    };
    document.addEventListener("pointerdown", leave);
    return () => document.removeEventListener("pointerdown", leave);
  }, [panel, mode]);

  return panel.children.map(
    (row, at) =>
      row.element &&
      createPortal(
        <div className="row-tools">
          {mode === "remove" ? (
            <RemoveTool panel={panel} row={row} />
          ) : (
            <MoveTools panel={panel} row={row} at={at} />
          )}
        </div>,
        row.element,
        row.id,
      ),
  );
});

function RemoveTool({ panel, row }: { panel: DynamicPanel; row: Component }) {
  return (
    <button type="button" className="row-remove" aria-label="Remove" onClick={() => panel.removeChild(row)}>
      <Glyph code={0xf146} />
    </button>
  );
}

function MoveTools({ panel, row, at }: { panel: DynamicPanel; row: Component; at: number }) {
  const { offsetWidth = 0, offsetHeight = 0 } = row.element ?? {};
  const arrows = moveArrows(readLayout(panel).type, {
    position: at + 1,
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
      aria-label={`Move ${direction}`}
      onClick={() => slide(panel, row, direction)}
    >
      <Glyph code={ARROWS[direction]} />
    </button>
  ));
}

/** Moves a row and lets all that have another place now slide there. */
function slide(panel: DynamicPanel, row: Component, direction: Direction): void {
  const before = new Map(panel.children.map((child) => [child, child.element?.getBoundingClientRect()]));
  let moved: readonly Component[] = [];
  flushSync(() => {
    moved = panel.stepRow(row, direction) ?? [];
  });
  for (const { element, ...child } of moved.map((each) => ({
    element: each.element,
    at: before.get(each),
  }))) {
    const now = element?.getBoundingClientRect();
    if (!element || !now || !child.at) continue;
    const start = `translate(${child.at.left - now.left}px, ${child.at.top - now.top}px)`;
    element.animate([{ transform: start }, { transform: "none" }], { duration: 500, easing: "ease" });
  }
}

/** Takes rows from a spreadsheet, unless the user pastes into a text. */
function paste(panel: DynamicPanel, event: ClipboardEvent): void {
  const { target } = event;
  if (event.defaultPrevented || panel.isReadOnly || !(target instanceof Element) || isInText(target)) return;
  const drawn = panel.all((component) => Boolean(component.element?.contains(target)));
  const start = drawn[drawn.length - 1];
  if (!start) return;
  event.preventDefault();
  pasteRows(panel, start, event.clipboardData.getData("text/plain"));
}

function isInText(target: Element): boolean {
  if (target instanceof HTMLTextAreaElement) return !target.readOnly;
  return (
    target instanceof HTMLInputElement && !target.readOnly && target.selectionStart !== target.selectionEnd
  );
}

/** Photos dropped on the panel become new rows. */
function dropOf(panel: DynamicPanel) {
  return {
    onDragOver(event: DragEvent) {
      event.preventDefault();
      event.dataTransfer.dropEffect = "copy";
    },
    onDrop(event: DragEvent) {
      event.preventDefault();
      event.stopPropagation();
      const files = [...event.dataTransfer.files];
      if (files.length > 0) panel.fire("photochange", panel, files);
    },
  };
}
