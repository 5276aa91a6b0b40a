import { swallowClick } from "./swallowClick";

interface Drag {
  move(event: PointerEvent): void;
  drop(): void;
  /** Everything stays as it was before the press. */
  giveUp(): void;
}

/**
 * Follows the pointer of a press, wherever it goes. The drag ends when the pointer is released. It is given up by Escape,
 * and when another window or the browser has taken the pointer. Returns the function that ends this.
 */
export function followPointer(press: PointerEvent, drag: Drag): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  const stop = () => listening.abort();
  let isGivenUp = false;

  const on = (name: "pointermove" | "pointerup" | "pointercancel", handle: (event: PointerEvent) => void) =>
    addEventListener(name, (event) => event.pointerId === press.pointerId && handle(event), { signal });
  const lose = () => {
    stop();
    if (!isGivenUp) drag.giveUp();
  };
  on("pointermove", (event) => {
    if (wasReleasedElsewhere(event)) lose();
    else if (!isGivenUp) drag.move(event);
  });
  on("pointerup", () => {
    stop();
    if (isGivenUp) swallowClick();
    else drag.drop();
  });
  on("pointercancel", lose);
  const giveUp = (event: KeyboardEvent) => {
    if (event.key !== "Escape" || isGivenUp) return;
    event.stopPropagation();
    isGivenUp = true; // the pointer is still down
    drag.giveUp();
  };
  addEventListener("keydown", giveUp, { signal, capture: true });
  return stop;
}

/** A mouse that is released over another window comes back without a word, and without its button. */
export function wasReleasedElsewhere({ type, pointerType, buttons }: PointerEvent): boolean {
  return type === "pointermove" && pointerType === "mouse" && buttons === 0;
}
