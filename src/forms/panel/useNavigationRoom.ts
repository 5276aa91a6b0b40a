import { type CSSProperties, useEffect, useState } from "react";
import { clock } from "../../base/dates/clock";
import { measuredItems, navigationRoom } from "./navigationRoom";
import type { PanelController } from "./PanelController";

/** Keeps the navigation above what the active page holds. It is measured when the page has found its place. */
export function useNavigationRoom(panel: PanelController, width: number): CSSProperties | undefined {
  const [room, setRoom] = useState<CSSProperties>();
  const { activePage, properties } = panel;
  const besideWidth = properties.collapsed ? 0 : properties.size;
  const isLoaded = activePage?.loaded;

  // biome-ignore lint/correctness/useExhaustiveDependencies: pictures that have come move what stands around them
  useEffect(() => {
    if (!activePage || !width || panel.inputs.mode === "design") return;
    const timer = clock.setTimeout(() => {
      const from = activePage.element?.getBoundingClientRect().left ?? 0;
      const { left, right } = navigationRoom(width, measuredItems(activePage, from), besideWidth);
      setRoom({ marginLeft: left, marginRight: right });
    }, 100);
    return () => clock.clearTimeout(timer);
  }, [activePage, width, besideWidth, isLoaded]);
  return room;
}
