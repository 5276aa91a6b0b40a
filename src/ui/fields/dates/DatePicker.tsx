/*
 * Draws the calendar of a date field: a header to turn the months, and below it either the days in
 * weeks or a choice of month and year. The shared state is the `Calendar`, whose active day
 * decides which month is shown. Arrows and month buttons only move that day, and the observers
 * draw it anew. The field's value is touched only by `pick`, and the field also decides which days
 * are refused.
 */
import { observer } from "mobx-react-lite";
import { clock } from "../../../base/dates/clock";
import { isSameDay } from "../../../base/dates/dates";
import { formatDate } from "../../../base/dates/formatDate";
import { classNames } from "../../classNames";
import { glyphOf, type Icon } from "../../icons";
import type { DateField } from "../DateField";
import { PickerPanel } from "../PickerPanel";
import type { Calendar } from "./Calendar";
import "./dates.css";
import { type DayCell, monthWeeks } from "./monthWeeks";

/**
 * The calendar is the one that the field holds while it is open, so what moves its active day
 * elsewhere shows here as well.
 */
interface CalendarProps {
  field: DateField;
  calendar: Calendar;
}

/** The calendar that a date field opens, with the number of each week. */
export const DatePicker = observer(({ field, calendar }: CalendarProps) => {
  const today = new Date(clock.now());
  // The day buttons are out of the tab order, so moves of the active day are announced by the live
  // region at the top, together with the reason if that day is refused. The same reason disables
  // the button for today.
  return (
    <PickerPanel field={field} label="Calendar">
      <div className="date-picker week-numbers">
        <span className="only-spoken" aria-live="polite">
          {formatDate(calendar.active, "l, j F Y")} {field.refusalOf(calendar.active)}
        </span>
        <header>
          <Arrow glyph="chevron-left" label="Previous month" press={() => calendar.moveMonths(-1)} />
          <button type="button" onClick={() => calendar.toggleMonths()} aria-expanded={calendar.showsMonths}>
            {formatDate(calendar.active, "F Y")}
          </button>
          <Arrow glyph="chevron-right" label="Next month" press={() => calendar.moveMonths(1)} />
        </header>
        {calendar.showsMonths ? <Months calendar={calendar} /> : <Weeks field={field} calendar={calendar} />}
        {field.showToday && (
          <footer>
            <button
              type="button"
              disabled={field.refusalOf(today) !== undefined}
              onClick={() => field.pick(today)}
            >
              Today
            </button>
          </footer>
        )}
      </div>
    </PickerPanel>
  );
});

const Weeks = observer(({ field, calendar }: CalendarProps) => {
  // There are six rows whatever the month, so the table doesn't change its number of rows when
  // months are turned. If weeks start on Monday (1) and the month on a Wednesday (3), the first
  // row begins two days before the month.
  const weeks = monthWeeks(calendar.active, field.startDay, new Date(clock.now()));
  // The headings are taken from the days of the first row, so they follow the field's first day of
  // the week by themselves. Each shows one letter and carries the full name as its `abbr`.
  return (
    <table>
      <thead>
        <tr>
          <th aria-label="Week" />
          {weeks[0].days.map(({ date }) => (
            <th key={date.getDay()} abbr={formatDate(date, "l")}>
              {formatDate(date, "D")[0]}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {weeks.map(({ number, days }) => (
          <tr key={+days[0].date}>
            <td className="week">{number}</td>
            {days.map((cell) => (
              <Day key={+cell.date} field={field} calendar={calendar} cell={cell} />
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
});

const Day = observer(({ field, calendar, cell }: CalendarProps & { cell: DayCell }) => {
  const { date, month, isToday } = cell;
  // One call serves twice: the text is the tip of the cell, and its presence disables the button.
  // The tip is on the cell because a disabled button may not react to the pointer.
  const refusal = field.refusalOf(date);
  // The chosen day is the field's value, the active one is where the calendar stands. They differ
  // once the user has moved without picking.
  const isChosen = isSameDay(date, field.date);
  const isActive = isSameDay(date, calendar.active);
  return (
    <td data-tip={refusal}>
      <button
        type="button"
        tabIndex={-1}
        disabled={refusal !== undefined}
        aria-label={formatDate(date, "j F Y")}
        aria-pressed={isChosen}
        className={classNames(month !== "shown" && "other-month", isToday && "today", isActive && "active")}
        onClick={() => field.pick(date)}
      >
        {date.getDate()}
      </button>
    </td>
  );
});

const Months = observer(({ calendar }: { calendar: Calendar }) => {
  // The year arrows move the active day by 12 months and the year follows from it. Going on from
  // 29 February 2024 gives 28 February 2025, as `moveMonths` stops at the last day of the month. A
  // month button works likewise: from 31 January, April leads to the 30th, and the days are shown
  // again.
  const year = calendar.active.getFullYear();
  return (
    <>
      <div className="years">
        <Arrow glyph="chevron-left" label="Previous year" press={() => calendar.moveMonths(-12)} />
        {year}
        <Arrow glyph="chevron-right" label="Next year" press={() => calendar.moveMonths(12)} />
      </div>
      <div className="months">
        {Array.from({ length: 12 }, (_, month) => new Date(year, month, 1)).map((month) => (
          <button
            key={month.getMonth()}
            type="button"
            aria-pressed={month.getMonth() === calendar.active.getMonth()}
            onClick={() => calendar.showMonth(month.getMonth())}
          >
            {formatDate(month, "M")}
          </button>
        ))}
      </div>
    </>
  );
});

function Arrow({ glyph, label, press }: { glyph: Icon; label: string; press: () => void }) {
  return (
    <button type="button" className="arrow" aria-label={label} onClick={press}>
      {glyphOf(glyph)}
    </button>
  );
}
