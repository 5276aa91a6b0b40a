import { observer } from "mobx-react-lite";
import { type ClipboardEvent, useEffect, useState } from "react";
import { Info } from "../../../core/settings/Info";
import { IconButton } from "../../../ui/buttons/IconButton";
import { classNames } from "../../../ui/classNames";
import { drawComponents } from "../../../ui/components/ComponentView";
import { boxOf } from "../../../ui/components/ContainerView";
import { componentAt } from "../../../ui/components/componentAt";
import { fittedColumnWidth } from "../../../ui/components/layout/arrange";
import { readLayout } from "../../../ui/components/layout/readLayout";
import { takeFiles } from "../../../ui/gestures/takeFiles";
import type { Icon } from "../../../ui/icons";
import { reveal } from "../../../ui/reveal";
import { useWidth } from "../../../ui/useWidth";
import { bodyStyle, titledBox } from "../boxes/boxViews";
import { DynamicPanel, type RowMode } from "./DynamicPanel";
import { pasteRows } from "./pasteRows";
import { useAlbumSpans } from "./useAlbumSpans";
import { useRowsNearView } from "./useRowsNearView";
import "./rows.css";

drawComponents(DynamicPanel, (panel) => titledBox(panel, <PanelBody panel={panel} />));

const PanelBody = observer(({ panel }: { panel: DynamicPanel }) => {
  const isHorizontal = readLayout(panel).type === "hbox";
  const dock = panel.toolbarDock ?? (isHorizontal ? "right" : "bottom");
  const [body, setBody] = useState<HTMLElement | null>(null);
  const drawChild = useRowsNearView(panel, body);
  const width = useWidth(body);
  useAlbumSpans(panel, width);
  useFittedColumns(panel, width);
  useModeEnd(panel);
  useToolInView(panel, body);
  const takePhotos = (element: HTMLElement | null) =>
    element && panel.takesPhotos ? takeFiles(element, photoDrop(panel)) : undefined;
  return (
    <div ref={takePhotos} className={`rows rows-dock-${dock}`} onPaste={(event) => paste(panel, event)}>
      {boxOf(panel, {
        ref: setBody,
        className: classNames("panel-body rows-body", isHorizontal && "across"),
        style: bodyStyle(panel),
        drawChild,
      })}
      {panel.toolbar && !panel.isReadOnly && <RowBar panel={panel} />}
    </div>
  );
});

/** The panel's own buttons. While one mode is on, the others rest. */
const RowBar = observer(({ panel }: { panel: DynamicPanel }) => {
  const { mode, photoPattern, takesPhotos } = panel;
  const toggle = (own: RowMode, glyph: Icon, label: string) => (
    <IconButton
      color="primary"
      glyph={glyph}
      label={label}
      pressed={mode === own}
      disabled={mode !== undefined && mode !== own}
      onClick={() => panel.toggle(own)}
    />
  );
  return (
    <div role="toolbar" className="rows-bar" style={{ justifyContent: panel.toolbarPack ?? "center" }}>
      <IconButton
        color="primary"
        glyph="plus"
        label="Add"
        disabled={mode !== undefined}
        onClick={() => panel.addRow()}
      />
      {toggle("remove", "minus", "Remove")}
      {toggle("move", "sort", "Move")}
      {takesPhotos && Info.camera && (
        <IconButton
          color="primary"
          glyph="camera"
          label="Take Photos"
          disabled={mode !== undefined}
          onClick={() => panel.fire("takephoto")}
        />
      )}
      {takesPhotos && !photoPattern?.disableAlbum && <AlbumButton panel={panel} />}
    </div>
  );
});

/** Picks photos: from the system's own dialog, or where there is none from the phone's album. */
const AlbumButton = observer(({ panel }: { panel: DynamicPanel }) => {
  const common = {
    color: "primary",
    glyph: "image",
    label: "Add Photos",
    disabled: panel.mode !== undefined,
  } as const;
  if (!Info.supportsNativeFileDialog) {
    return <IconButton {...common} onClick={() => panel.fire("getphotoalbum")} />;
  }
  const pick = (files: File[]) => panel.fire("photochange", files);
  return <IconButton {...common} files={{ accept: "image/*", multiple: true, pick }} />;
});

/** A table without a number of columns has as many as fit: rows move up and down by that many. */
function useFittedColumns(panel: DynamicPanel, width: number): void {
  const columnWidth = readLayout(panel).type === "table" && fittedColumnWidth(panel);
  useEffect(() => {
    if (width && columnWidth) panel.set({ columnsShown: Math.max(1, Math.floor(width / columnWidth)) });
  }, [panel, width, columnWidth]);
}

/** A click beside the panel ends the removing or moving of rows. A finger that only scrolls doesn't. */
function useModeEnd(panel: DynamicPanel): void {
  const { mode } = panel;
  useEffect(() => {
    if (!mode) return;
    const leave = ({ target }: MouseEvent) => {
      if (target instanceof Element && !panel.holds(target)) panel.toggle(mode, false);
    };
    document.addEventListener("click", leave, true); // not the click that has started it
    return () => document.removeEventListener("click", leave, true);
  }, [panel, mode]);
}

/** The buttons that start the removing or moving can stand where no row is in view. */
function useToolInView({ mode }: DynamicPanel, body: HTMLElement | null): void {
  useEffect(() => {
    if (!mode || !body) return;
    const distance = (tool: Element) =>
      Math.abs(tool.getBoundingClientRect().top - document.documentElement.clientHeight / 2);
    const tools = Array.from(body.querySelectorAll<HTMLElement>(".row-tools button"));
    const [closest] = tools.sort((a, b) => distance(a) - distance(b));
    if (closest) reveal(closest, { block: "nearest" });
  }, [mode, body]);
}

/** Takes rows from a spreadsheet, unless the user pastes into a text or a table. */
function paste(panel: DynamicPanel, event: ClipboardEvent): void {
  const { target } = event;
  const text = event.clipboardData.getData("text/plain");
  if (event.defaultPrevented || panel.isReadOnly || !(target instanceof Element)) return;
  if (isForText(target, text) || target.closest("[role=grid]")) return;
  const start = componentAt(panel, target);
  if (!start) return;
  event.preventDefault();
  pasteRows(panel, start, text);
}

/** Whether a text belongs where the cursor stands, among what is written there already. */
function isForText(target: Element, text: string): boolean {
  if (target instanceof HTMLTextAreaElement) return !target.readOnly;
  if (!(target instanceof HTMLInputElement) || target.readOnly) return false;
  if (target.selectionStart !== target.selectionEnd) return true;
  return target.value !== "" && target.getAttribute("role") !== "combobox" && !/[\t\n]/.test(text);
}

/** Photos dropped on the panel become new rows. */
function photoDrop(panel: DynamicPanel) {
  return {
    accepts: () => !panel.isReadOnly,
    drop: (files: File[]) => panel.fire("photochange", files),
  };
}
