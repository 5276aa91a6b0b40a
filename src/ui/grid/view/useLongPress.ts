/*
 * Connects the press gesture on the grid's root to the grid's own row events.
 */
import { type RefObject, useEffect } from "react";
import type { Entity } from "../../../base/records/Entity";
import { watchPress } from "../../gestures/watchPress";
import type { GridModel } from "../GridModel";
import { hitOf } from "../hitOf";

/** A finger that stays on a row asks for its menu, as a right click does. */
export function useLongPress<R extends Entity>(
  grid: GridModel<R>,
  root: RefObject<HTMLElement | null>,
): void {
  useEffect(() => {
    if (!root.current) return;
    return watchPress(root.current, {
      longPress: (event) => {
        // A mouse has its right button for this.
        const hit = event.pointerType === "mouse" ? undefined : hitOf(grid, event);
        if (!hit || !(grid.events.hasListeners("longpress") || grid.events.hasListeners("contextmenu")))
          return false;
        // The context menu event follows only if firing the long press returned something truthy,
        // so both don't have to answer one press.
        if (grid.events.fire("longpress", hit)) grid.events.fire("contextmenu", hit);
      },
    });
  }, [grid, root]);
}
