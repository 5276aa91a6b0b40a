import { observer } from "mobx-react-lite";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { FileInput, type PickedFiles } from "../../../ui/buttons/FileInput";
import { classNames } from "../../../ui/classNames";
import { Glyph } from "../../../ui/Glyph";
import { takeFiles } from "../../../ui/gestures/takeFiles";
import type { Icon } from "../../../ui/icons";
import { windowStack } from "../../../ui/windows/WindowStack";
import type { MediaField } from "./MediaField";
import { mediaStyle, sizeOnPage } from "./mediaStyle";
import "./media.css";

interface MediaBoxProps {
  field: MediaField;
  className: string;
  /** What the field is called, unless the template says so. */
  label: string;
  /** Lies over the box, for example while it is empty. */
  glyph?: Icon;
  /** What the file chooser offers while the field is empty. */
  files?: PickedFiles;
  /** The window opens together with the file chooser, and is there when the file comes. */
  opensWithFiles?: boolean;
  /** Takes files that are dropped on the box. */
  drop?: (files: File[]) => void;
  /** The field's pictures. */
  children?: ReactNode;
}

/** Below this, a field has room for an icon only. */
const SMALL = 90;

/** What photos, drawings and videos have in common on a page: a press opens the window, or the file chooser. */
export const MediaBox = observer((props: MediaBoxProps) => {
  const { field, className, glyph, files, drop, children } = props;
  const [isOver, setOver] = useState(false);
  const label = String(field.get("label") || props.label);
  const choosesFile = files && field.takesFiles;
  const { width, height } = sizeOnPage(field);
  const state = [
    Math.min(width, height) < SMALL && "small",
    field.isEmpty && "empty",
    field.isEditable && "editable",
    isOver && "drop-target",
    field.isInvalid && "invalid-field",
    field.loadFailed && "missing-file",
    field.loadFailed && !field.isEmpty && "partly-there",
  ];

  // biome-ignore lint/correctness/useExhaustiveDependencies: what is dropped goes to the same field
  useEffect(() => {
    // A repeated part spreads several photos over its rows.
    if (!field.element || !drop || field.up("dynamicpanel")) return;
    return takeFiles(field.element, { accepts: () => field.isEditable, drop, over: setOver });
  }, [field]);

  useInheritedFocus(field, Boolean(choosesFile));
  return (
    <div
      ref={field.drawnAs}
      className={classNames("media-field", className, ...state, field.cls)}
      style={mediaStyle(field)}
      data-tip={field.isInvalid && !field.loadFailed ? "Required" : field.tooltip}
    >
      {children}
      {(glyph || field.isEmpty) && !field.loadFailed && !field.isUnreadable && (
        <span className="media-hint" aria-hidden>
          {glyph && <Glyph code={glyph} />}
          {field.isEmpty && <span className="media-label">{label}</span>}
        </span>
      )}
      {field.loadFailed && <Problem>File Not Found</Problem>}
      {field.isUnreadable && <Problem>Can't be shown now</Problem>}
      {field.opens && !choosesFile && (
        <button type="button" className="media-open" aria-label={label} onClick={() => field.open()} />
      )}
      {choosesFile && (
        <FileInput {...files} label={label} onClick={props.opensWithFiles ? () => field.open() : undefined} />
      )}
    </div>
  );
});

/** An empty field's file chooser gives way to a filled one's button, or the other way round: the focus goes along. */
function useInheritedFocus(field: MediaField, choosesFile: boolean): void {
  const before = useRef(choosesFile);
  useEffect(() => {
    if (before.current === choosesFile) return;
    before.current = choosesFile;
    const control = field.element?.querySelector<HTMLElement>(".media-open, .file-input");
    if (control) windowStack.inheritFocus(control);
  }, [field, choosesFile]);
}

function Problem({ children }: { children: string }) {
  return (
    <span className="media-problem">
      <Glyph code="triangle-exclamation" />
      <span className="media-label">{children}</span>
    </span>
  );
}
