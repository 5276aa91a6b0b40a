import { pageSize } from "../../ui/pageSize";
import "./windowSize.css";

const FULL_WIDTH = 820;
const GAP = 8;

/** On a page so narrow, the chat's windows fill it. */
export function isNarrow(): boolean {
  return pageSize.width < 640;
}

/** Whether the chat window and a call have room beside each other. Then neither hides the other. */
export function hasRoomForTwo(): boolean {
  return pageSize.width >= 1024;
}

/** The width of the chat window and of a call, in pixels. */
export function windowWidth(isOneOfTwo: boolean): number {
  if (isOneOfTwo) return Math.min(FULL_WIDTH, Math.floor((pageSize.width - 3 * GAP) / 2));
  return pageSize.width >= 1024 ? FULL_WIDTH : Math.round(pageSize.width * 0.8);
}

/** Both float above the page, which stays in use. */
export function floatingFrame(isOneOfTwo: boolean) {
  return {
    modal: false,
    takesFocus: true,
    movable: true,
    resizable: true,
    maximizable: !isNarrow(),
    width: windowWidth(isOneOfTwo),
    height: "80%",
    fullScreen: isNarrow(),
  };
}
