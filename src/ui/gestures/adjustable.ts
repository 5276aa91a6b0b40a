import type { Box } from "../panels/align";
import { type PressHandlers, watchPress } from "./watchPress";

interface AdjustSettings {
  /** In pixels; both places and sizes stay on multiples of it. */
  step?: number;
  /** Another step for moving, which may depend on the keys that are held. */
  moveStep?(event: PointerEvent): number;
  /** Which edges can be dragged. Without any, the element is only moved. */
  edges?: readonly ("right" | "bottom")[];
  movable?: boolean;
  minWidth?: number;
  minHeight?: number;
  /** The element has moved or grown, and is still held; it is drawn by whoever holds its box. */
  adjust(box: Box): void;
  /** The element has been let go, after it was really moved or resized. */
  end(box: Box, before: Box, event: PointerEvent): void;
}

/** A press so near to an edge takes hold of it. */
const GRIP = 8;

/** Lets the user move an absolutely placed element and drag its edges, in steps. Returns the function that ends this. */
export function adjustable(element: HTMLElement, settings: AdjustSettings): () => void {
  let held: { before: Box; right: boolean; bottom: boolean } | undefined;
  let now: Box | undefined;
  let last: PointerEvent | undefined;

  const handlers: PressHandlers = {
    press: (event) => {
      const right = isAt(element, event, "right", settings);
      const bottom = isAt(element, event, "bottom", settings);
      if (!right && !bottom && !settings.movable) return;
      held = { before: boxOf(element), right, bottom };
      event.stopPropagation(); // what lies around stays where it is
    },
    drag: ({ byX, byY, event }) => {
      if (!held) return;
      const step = (!held.right && !held.bottom && settings.moveStep?.(event)) || settings.step;
      now = adjusted(held, byX, byY, { ...settings, step });
      last = event;
      settings.adjust(now);
    },
    end: () => {
      if (held && now && last) settings.end(now, held.before, last);
      held = now = undefined;
    },
    cancel: () => {
      if (held && now) settings.adjust(held.before);
      held = now = undefined;
    },
  };
  const showGrip = (event: PointerEvent) => {
    const right = isAt(element, event, "right", settings);
    const bottom = isAt(element, event, "bottom", settings);
    element.style.cursor = right && bottom ? "nwse-resize" : right ? "ew-resize" : bottom ? "ns-resize" : "";
  };
  element.addEventListener("pointermove", showGrip);
  const end = watchPress(element, handlers);
  return () => {
    element.removeEventListener("pointermove", showGrip);
    end();
  };
}

function adjusted(
  { before, right, bottom }: { before: Box; right: boolean; bottom: boolean },
  byX: number,
  byY: number,
  { step = 1, minWidth = step, minHeight = step }: AdjustSettings,
): Box {
  const stepped = (length: number) => Math.round(length / step) * step;
  if (!right && !bottom)
    return {
      ...before,
      left: Math.max(0, stepped(before.left + byX)),
      top: Math.max(0, stepped(before.top + byY)),
    };
  return {
    ...before,
    width: right ? Math.max(minWidth, stepped(before.width + byX)) : before.width,
    height: bottom ? Math.max(minHeight, stepped(before.height + byY)) : before.height,
  };
}

function isAt(
  element: Element,
  { clientX, clientY }: PointerEvent,
  edge: "right" | "bottom",
  { edges = [] }: AdjustSettings,
): boolean {
  const box = element.getBoundingClientRect();
  const distance = edge === "right" ? box.right - clientX : box.bottom - clientY;
  return edges.includes(edge) && distance >= 0 && distance <= GRIP;
}

function boxOf({ offsetLeft, offsetTop, offsetWidth, offsetHeight }: HTMLElement): Box {
  return { left: offsetLeft, top: offsetTop, width: offsetWidth, height: offsetHeight };
}
