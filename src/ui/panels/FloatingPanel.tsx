import { type CSSProperties, type ReactNode, useLayoutEffect } from "react";
import { createPortal } from "react-dom";
import { classNames } from "../classNames";
import type { CloseReason } from "../windows/Layer";
import { LayerContext, useLayer } from "../windows/useLayer";
import "./panel.css";
import { type Anchor, useAligned } from "./useAligned";

export interface FloatingPanelProps {
  /** What it stands at, and moves with. */
  at: Anchor;
  /** Its own corner and the anchor's: see `align`. */
  align?: string;
  /** Called for Escape and for a press beside it and its anchor. */
  onClose?: (reason: CloseReason) => void;
  /** Takes the focus. Lists of a field leave it in the field. */
  takesFocus?: boolean;
  /** Escape closes it and goes on to what lies beneath. */
  passive?: boolean;
  /** At least as wide as the anchor. */
  matchWidth?: boolean;
  label?: string;
  className?: string;
  style?: CSSProperties;
  children?: ReactNode;
}

/** A panel that floats at an element as long as it is drawn. */
export function FloatingPanel({ at, align, onClose, matchWidth, ...rest }: FloatingPanelProps) {
  const opener = at instanceof Element ? at : undefined;
  const { takesFocus, passive } = rest;
  const { layer, ref } = useLayer({ close: onClose, closesOutside: true, opener, takesFocus, passive });
  const { label, className, style, children } = rest;
  useLayoutEffect(() => {
    if (matchWidth && opener && ref.current)
      ref.current.style.minWidth = `${opener.getBoundingClientRect().width}px`;
  }, [matchWidth, opener, ref]);
  useAligned(ref, at, align);
  return createPortal(
    <LayerContext value={layer}>
      <div
        ref={ref}
        {...(passive ? { role: "tooltip" } : { role: "group", "aria-label": label })}
        tabIndex={-1}
        className={classNames("floating-panel", className)}
        style={style}
      >
        {children}
      </div>
    </LayerContext>,
    document.body,
  );
}
