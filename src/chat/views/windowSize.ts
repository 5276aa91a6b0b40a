import { pageSize } from "../../ui/pageSize";

/** On a page so narrow, the chat's windows fill it. */
export function isNarrow(): boolean {
  return pageSize.width < 640;
}

/** The size of the chat window and of a call. */
export function windowSize() {
  const width = pageSize.width >= 1024 ? 820 : Math.round(pageSize.width * 0.8);
  return { width, height: "80%", fullScreen: isNarrow() };
}

/** Both float above the page, which stays in use. */
export function floatingFrame() {
  return {
    modal: false,
    takesFocus: true,
    movable: true,
    resizable: true,
    maximizable: !isNarrow(),
    ...windowSize(),
  };
}
