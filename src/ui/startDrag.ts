import type { PointerEvent as ReactPointerEvent } from "react";
import { followPointer } from "./gestures/followPointer";

type Move = (byX: number, byY: number) => void;

/** Hands over how far a pressed pointer has gone. A drag that is given up goes back to where it began. */
export function startDrag(press: ReactPointerEvent, move: Move, end?: () => void): void {
  const element = press.currentTarget;
  // A menu that was opened in the element hands its presses on, but doesn't lie in it.
  if (press.button !== 0 || !element.contains(press.target as Node)) return;
  const { clientX, clientY, pointerId, nativeEvent } = press;
  let hasMoved = false;
  element.setPointerCapture(pointerId); // nothing else lights up under the pointer
  followPointer(nativeEvent, {
    move: (event) => {
      hasMoved = true;
      move(event.clientX - clientX, event.clientY - clientY);
    },
    drop: () => end?.(),
    giveUp: () => {
      if (hasMoved) move(0, 0);
      end?.();
    },
  });
}
