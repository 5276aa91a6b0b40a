import type { Anchor } from "../panels/useAligned";

/** What decides where each character of an input stands. */
const copied = [
  "font",
  "letterSpacing",
  "wordSpacing",
  "textTransform",
  "textIndent",
  "tabSize",
  "padding",
  "border",
  "boxSizing",
  "overflowWrap",
] as const;

/** The line at an input's caret, as a place on the page. Browsers don't tell: the same text is laid out once more. */
export function caretBox(input: HTMLInputElement | HTMLTextAreaElement): Anchor {
  const style = getComputedStyle(input);
  const copy = document.createElement("div");
  for (const name of copied) copy.style[name] = style[name];
  Object.assign(copy.style, {
    position: "fixed",
    visibility: "hidden",
    width: `${input.offsetWidth}px`,
    whiteSpace: "pre-wrap",
  });
  const caret = document.createElement("span");
  caret.textContent = "\u200b"; // takes no room, but gives the line its height
  copy.append(input.value.slice(0, input.selectionStart ?? undefined), caret);
  document.body.append(copy);
  const { offsetLeft, offsetTop, offsetHeight } = caret;
  copy.remove();

  const { left, top } = input.getBoundingClientRect();
  return {
    clientX: left + offsetLeft - input.scrollLeft,
    clientY: top + offsetTop - input.scrollTop,
    height: offsetHeight + 5,
  };
}
