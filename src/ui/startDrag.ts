import type { PointerEvent as ReactPointerEvent } from "react";

type Move = (byX: number, byY: number) => void;

/** Follows a pointer from its press to its release. An element that leaves the page ends its drag. */
export function startDrag(press: ReactPointerEvent, move: Move, end?: () => void): void {
  const element = press.currentTarget;
  // A menu that was opened in the element hands its presses on, but doesn't lie in it.
  if (press.button !== 0 || !element.contains(press.target as Node)) return;
  const follow = (event: Event) => {
    const { clientX, clientY } = event as PointerEvent;
    move(clientX - press.clientX, clientY - press.clientY);
  };
  const stop = () => {
    element.removeEventListener("pointermove", follow);
    end?.();
  };
  element.setPointerCapture(press.pointerId);
  element.addEventListener("pointermove", follow);
  element.addEventListener("lostpointercapture", stop, { once: true });
}
