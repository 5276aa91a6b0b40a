import type { Task } from "../../../embedded/records/Task";
import { carry } from "../../../ui/gestures/carry";
import type { Day } from "../days";
import { BAR_HEIGHT, type Bar, DAY_WIDTH } from "./TimelineModel";
import "./timeline.css";

/** What a pointer is over: a day, with the part of it that lies to its left, and the resource of the row, if any. */
export interface Spot {
  day: number;
  resourceId?: string;
}

/** Which part of a bar is held. */
export type Grip = "whole" | "start" | "end";

/** A bar on its way. It knows where it lands for each spot; nothing where it can't. */
export class BarDrag {
  private constructor(readonly landingAt: (spot: Spot) => Bar | undefined) {}

  /** A bar of the timeline, taken at a day: it moves, or one of its ends does, by whole days. */
  static of(bar: Bar, grip: Grip, takenAt: number): BarDrag {
    return new BarDrag(({ day, resourceId }) => {
      const by = Math.round(day - takenAt);
      if (grip === "start") return { ...bar, start: Math.min(bar.start + by, bar.end - 1) };
      if (grip === "end") return { ...bar, end: Math.max(bar.end + by, bar.start + 1) };
      return resourceId ? { ...bar, resourceId, start: bar.start + by, end: bar.end + by } : undefined;
    });
  }

  /** Something from outside lands with its middle under the pointer. */
  static ofNew({ task, days, due = 0 }: NewBar): BarDrag {
    return new BarDrag(({ day, resourceId }) => {
      const isLate = days % 2 === 0 && day - Math.floor(day) >= 0.5;
      const start = Math.floor(day) - Math.floor(days / 2) + (isLate ? 1 : 0);
      if (!resourceId) return undefined;
      return { id: task.id, name: task.title, resourceId, start, end: Math.max(start + days, due + 1), task };
    });
  }
}

interface NewBar {
  task: Task;
  days: number;
  /** Where only this day has been planned so far, it stays, unless the bar starts later. */
  due?: Day;
}

/** Carries something from a press of its handle, outside, to whichever timeline it is dropped on. */
export function carryToTimeline(press: PointerEvent, bar: NewBar): void {
  const describe = () => {
    const image = Object.assign(document.createElement("div"), {
      className: "timeline-bar new",
      textContent: bar.task.title,
    });
    Object.assign(image.style, { width: `${bar.days * DAY_WIDTH}px`, height: `${BAR_HEIGHT}px` });
    return { load: BarDrag.ofNew(bar), text: bar.task.title, image };
  };
  carry(press, describe, { byHandle: true });
}
