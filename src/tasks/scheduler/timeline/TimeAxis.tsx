/*
 * Draws the parts of a timeline that depend on days alone: the weeks and days of its head, and the
 * columns behind its rows. Both take the drawn range from the model and place their elements with
 * `offsetOf`. Scrolling within that range changes neither, so nothing is rendered again until
 * another week is drawn or the axis grows.
 */
import { observer } from "mobx-react-lite";
import { classNames } from "../../../ui/classNames";
import { type Day, formatDay, today, weekNumberOf } from "../days";
import type { TimelineModel } from "./TimelineModel";

type AxisProps = { timeline: Pick<TimelineModel, "from" | "to" | "offsetOf"> };

/** A row of weeks above a row of days. */
export const TimeAxis = observer(({ timeline }: AxisProps) => {
  const { from, to } = timeline;
  // Both ends are whole weeks from `firstDay`, a Sunday, so the division leaves no rest: 21 days
  // give `from`, `from + 7` and `from + 14`.
  const sundays = Array.from({ length: (to - from) / 7 }, (_, week) => from + 7 * week);
  return (
    <div className="timeline-axis">
      {sundays.map((sunday) => (
        <Week key={sunday} sunday={sunday} left={timeline.offsetOf(sunday)} />
      ))}
    </div>
  );
});

/** Behind the rows: a line after each day, and the weekends shaded. */
export const DayColumns = observer(({ timeline }: AxisProps) => {
  // As `from` is a Sunday, a remainder of 0 is a Sunday and 6 a Saturday.
  const { from, to } = timeline;
  return Array.from({ length: to - from }, (_, place) => from + place).map((day) => (
    <div
      key={day}
      className={classNames("timeline-day", [0, 6].includes((day - from) % 7) && "weekend")}
      style={{ left: timeline.offsetOf(day) }}
    />
  ));
});

const Week = observer(({ sunday, left }: { sunday: Day; left: number }) => {
  const days = Array.from({ length: 7 }, (_, weekday) => sunday + weekday);
  // Observable, so the mark moves on at midnight without a reload.
  const present = today();
  return (
    <div className="timeline-week" style={{ left }}>
      <div className="vexo-sch-header-timeaxis-cell-week">
        <small>{weekNumberOf(sunday)}</small>
        {formatDay(sunday, "MMMM YYYY")}
      </div>
      {days.map((day) => (
        <div
          key={day}
          className={classNames("vexo-sch-header-timeaxis-cell-day-date", day === sunday && "is-sunday")}
          aria-current={day === present ? "date" : undefined}
        >
          <span>{formatDay(day, "dd")}</span>
          <span>{formatDay(day, "DD")}</span>
        </div>
      ))}
    </div>
  );
});
