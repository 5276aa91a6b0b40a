import { type CSSProperties, useLayoutEffect, useState } from "react";
import { flushSync } from "react-dom";
import { measuredItems, navigationRoom } from "./navigationRoom";
import type { PanelController } from "./PanelController";

/** Keeps the navigation above what the active page holds. Measured before it is painted: no button moves away under a finger. */
export function useNavigationRoom(panel: PanelController, width: number): CSSProperties | undefined {
  const [room, setRoom] = useState<CSSProperties>();
  const { activePage, properties } = panel;
  const besideWidth = properties.collapsed ? 0 : properties.size;

  useLayoutEffect(() => {
    if (!activePage || !width || panel.inputs.mode === "design") return;
    let isWanted = true;
    // The page is drawn in the same pass, after the bar.
    queueMicrotask(() => {
      if (!isWanted) return;
      const from = activePage.element?.getBoundingClientRect().left ?? 0;
      const { left, right } = navigationRoom(width, measuredItems(activePage, from), besideWidth);
      flushSync(() => setRoom({ marginLeft: left, marginRight: right }));
    });
    return () => {
      isWanted = false;
    };
  }, [panel, activePage, width, besideWidth]);
  return room;
}
