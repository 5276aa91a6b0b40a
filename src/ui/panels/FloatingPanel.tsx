import { type CSSProperties, type ReactNode, useMemo } from "react";
import { createPortal } from "react-dom";
import { classNames } from "../classNames";
import type { CloseReason } from "../windows/Layer";
import { LayerContext, useLayer } from "../windows/useLayer";
import "./panel.css";
import { type Alignment, type Anchor, useAligned } from "./useAligned";

export interface FloatingPanelProps extends Alignment {
  /** What the panel stands at, and moves with. */
  at: Anchor;
  /** Called for Escape, and for a press beside the panel and its anchor. */
  onClose?: (reason: CloseReason) => void;
  /** Takes the focus. Lists of a field leave it in the field. */
  takesFocus?: boolean;
  /** Escape closes the panel and goes on to what lies beneath. */
  passive?: boolean;
  /** At least as wide as the anchor. */
  matchWidth?: boolean;
  label?: string;
  className?: string;
  style?: CSSProperties;
  children?: ReactNode;
}

/** A panel that floats at an element as long as it is drawn. */
export function FloatingPanel(props: FloatingPanelProps) {
  const { at, align, keepsClear, typed, onClose, matchWidth, ...rest } = props;
  const opener = at instanceof Element ? at : undefined;
  const { takesFocus, passive } = rest;
  const { layer, ref } = useLayer({ close: onClose, closesOutside: true, opener, takesFocus, passive });
  const { label, className, style, children } = rest;
  // Known before the first layout: a list measures its lines in it.
  const minWidth = useMemo(
    () => (matchWidth ? opener?.getBoundingClientRect().width : undefined),
    [matchWidth, opener],
  );
  useAligned(ref, at, { align, keepsClear: keepsClear ?? passive, typed });
  return createPortal(
    <LayerContext value={layer}>
      <div
        ref={ref}
        {...(passive ? { role: "tooltip" } : { role: "group", "aria-label": label })}
        tabIndex={-1}
        className={classNames("floating-panel", className)}
        style={minWidth === undefined ? style : { ...style, minWidth }}
      >
        {children}
      </div>
    </LayerContext>,
    document.body,
  );
}
