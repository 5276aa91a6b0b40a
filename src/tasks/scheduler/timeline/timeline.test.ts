/*
 * Checks the arithmetic of dragging and of the axis without rendering anything. Days are plain
 * numbers, so a fraction stands for the time of day, and the `end` of a bar is the day after its
 * last one. The tests of `BarDrag` compare landing places, the one of `TimelineModel` calls it as
 * the scroller hooks would, and the last one follows the clock past midnight.
 */
import { autorun } from "mobx";
import { expect, test } from "vitest";
import { ManualClock, setClock } from "../../../base/dates/clock";
import type { Task } from "../../../embedded/records/Task";
import { dayOf, sundayOf, today, weekNumberOf } from "../days";
import { BarDrag } from "./BarDrag";
import { type Bar, DAY_WIDTH, TimelineModel, type TimelineSource } from "./TimelineModel";

const wednesday = dayOf("2026-03-25");
const task = { id: "new", title: "New" } as Task;
const bar = (id: string, start: number, end: number): Bar => ({
  id,
  name: id,
  resourceId: "ann",
  start,
  end,
  task,
});

// The expected starts are those of a bar centred on the pointer and rounded to whole days. Two
// days dropped at 0.49 would start 0.51 before the Wednesday, hence one day before; at 0.5 the
// half rounds up to the Wednesday.
test.each([
  // days, time of day, days before the Wednesday
  [1, 0.9, 0],
  [3, 0.1, 1],
  [3, 0.9, 1],
  [2, 0.49, 1],
  [2, 0.5, 0],
])("a task of %i days dropped at %d of a Wednesday starts %i days before", (days, time, before) => {
  const drag = BarDrag.ofNew({ task, days });
  const start = wednesday - before;
  expect(drag.landingAt({ day: wednesday + time, resourceId: "ann" })).toMatchObject({
    start,
    end: start + days,
  });
  // Without a resource under the pointer there is no landing place.
  expect(drag.landingAt({ day: wednesday })).toBeUndefined();
});

test("a task that has only a due date keeps it, unless it is dropped later", () => {
  // `landingAt` is taken off its object here, so it has to work without `this`.
  const { landingAt } = BarDrag.ofNew({ task, days: 1, due: wednesday });
  // Due on Wednesday means an `end` of Thursday, even if the drop is on Monday. A drop on Friday
  // moves the end to Saturday.
  expect(landingAt({ day: wednesday - 2, resourceId: "ann" })).toMatchObject({ end: wednesday + 1 });
  expect(landingAt({ day: wednesday + 2, resourceId: "ann" })).toMatchObject({ end: wednesday + 3 });
});

test("a bar moves and stretches by whole days, and keeps one at least", () => {
  const land = (grip: "whole" | "start" | "end", by: number) =>
    BarDrag.of(bar("a", 10, 13), grip, 11.5).landingAt({ day: 11.5 + by, resourceId: "bob" });
  expect(land("whole", 1.6)).toMatchObject({ resourceId: "bob", start: 12, end: 15 });
  // Stretching stops one day before the other end, and the bar stays in Ann's row although the
  // pointer is over Bob's.
  expect(land("start", 9)).toMatchObject({ resourceId: "ann", start: 12, end: 13 });
  expect(land("end", -9)).toMatchObject({ resourceId: "ann", start: 10, end: 11 });
});

test("overlapping bars are stacked, and the axis grows around the view in weeks that start on Sunday", () => {
  const source: Partial<TimelineSource> = {
    groups: () => [{ name: "Users", resources: [{ id: "ann", name: "Ann" }] }],
    bars: () =>
      [
        [2, 4],
        [1, 3],
        [3, 5],
      ].map(([from, to]) => bar(`${from}`, wednesday + from, wednesday + to)),
  };
  const timeline = new TimelineModel(source as TimelineSource, wednesday);
  // The first line is the group's header. Bar 3 starts on the day that bar 1 ends, so they share a
  // lane: two lanes make 2 * (34 + 6) + 6 = 86.
  expect(timeline.lines[1]).toMatchObject({ height: 86, lanes: [[{ id: "1" }, { id: "3" }], [{ id: "2" }]] });

  const { firstDay } = timeline;
  timeline.holdRows();
  // Scrolls to the very start of the axis, months before the bars, which also makes the axis grow
  // to the left.
  timeline.look(0, 14 * DAY_WIDTH);
  expect(timeline.lines[1]).toMatchObject({ height: 86, lanes: [] }); // while a bar is dragged
  timeline.releaseRows();
  expect(timeline.lines[1]).toMatchObject({ height: 46, lanes: [] }); // no bars near the view
  // The left edge is kept as a day, not in pixels, so it stays the same when `firstDay` moves.
  expect([timeline.leftDay, timeline.firstDay < firstDay, sundayOf(timeline.firstDay)]).toEqual([
    firstDay,
    true,
    timeline.firstDay,
  ]);
  const lastDay = timeline.firstDay + timeline.dayCount;
  timeline.look(timeline.offsetOf(lastDay - 14), 14 * DAY_WIDTH);
  expect(timeline.firstDay + timeline.dayCount).toBeGreaterThan(lastDay);
  expect([sundayOf(wednesday), weekNumberOf(sundayOf(wednesday))]).toEqual([dayOf("2026-03-22"), 13]);
});

test("today moves on at midnight, for whoever shows it", async () => {
  const time = new ManualClock(new Date(2026, 2, 25, 23, 58).getTime());
  setClock(time);
  const shown: number[] = [];
  // It runs once right away. Three minutes from 23:58 pass midnight once, which adds exactly one
  // more day.
  const end = autorun(() => shown.push(today()));
  await time.advance(180_000);
  end();
  setClock();
  expect(shown).toEqual([wednesday, wednesday + 1]);
});
