import { type CSSProperties, type PointerEvent, type RefObject, type SyntheticEvent, useState } from "react";
import { clamp } from "../../base/numbers/clamp";
import { browserFacts } from "../../platform/browser";
import { pageSize } from "../pageSize";
import { startDrag } from "../startDrag";

export interface FrameSettings {
  width?: number | string;
  height?: number | string;
  /** Fills the page. Left out, a window of fixed height does so where the page is narrower than it. */
  fullScreen?: boolean;
}

interface Frame {
  left: number;
  top: number;
  width: number;
  height: number;
}

const SMALLEST = 100;
/** Phones show their keyboard over the lower part of the page. */
const BELOW_STATUS_BAR = 52;
const SPACE_BELOW = 8;
const { os } = browserFacts();
const isPhoneSystem = os === "Android" || os === "iOS";

/** Where a window stands: centred, filling the page, or where the user has put it. */
export function useWindowFrame(panel: RefObject<HTMLElement | null>, settings: FrameSettings) {
  const { width = 480, height } = settings;
  const [moved, setMoved] = useState<Frame>();
  const [maximized, setMaximized] = useState(false);
  const doesNotFit = typeof width === "number" && height !== undefined && width > pageSize.width;
  const isFull = maximized || (settings.fullScreen ?? doesNotFit);

  const drag = (change: (start: Frame, x: number, y: number) => Partial<Frame>) => (event: PointerEvent) => {
    if (isFull || isOnControl(event) || !panel.current) return;
    const { left, top, width, height } = panel.current.getBoundingClientRect();
    const start = { left, top, width, height };
    startDrag(event, (x, y) => setMoved({ ...start, ...change(start, x, y) }));
  };

  return {
    isFull,
    maximized,
    toggleMaximized: (event: SyntheticEvent) => {
      if (event.type !== "dblclick" || !isOnControl(event)) setMaximized(!maximized);
    },
    style: frameStyle(isFull, moved, { width, height }),
    move: drag(({ left, top }, x, y) => ({ left: left + x, top: top + y })),
    resize: drag(({ width, height }, x, y) => ({
      width: Math.max(SMALLEST, width + x),
      height: Math.max(SMALLEST, height + y),
    })),
  };
}

/** On a tool of the header, or in what it has opened. */
function isOnControl({ target, currentTarget }: SyntheticEvent): boolean {
  const pressed = target as Element;
  return !currentTarget.contains(pressed) || pressed.closest("button, input, a, [role=button]") !== null;
}

function frameStyle(
  isFull: boolean,
  moved: Frame | undefined,
  { width, height }: FrameSettings,
): CSSProperties {
  if (isFull) return { width: "100%", height: "100%", maxHeight: "none" };
  if (moved) return { position: "absolute", maxWidth: "none", maxHeight: "none", ...withinReach(moved) };
  if (!isPhoneSystem || typeof height === "string") return { width, height };
  const maxHeight = `calc(100% - ${BELOW_STATUS_BAR + SPACE_BELOW}px)`;
  return { width, height, maxHeight, alignSelf: "start", marginTop: BELOW_STATUS_BAR };
}

/** Enough of the header stays on the page to take hold of it, also when the page gets smaller. */
function withinReach(frame: Frame): Frame {
  return {
    ...frame,
    left: clamp(frame.left, 60 - frame.width, pageSize.width - 60),
    top: clamp(frame.top, 0, pageSize.height - 40),
  };
}
