import { addDays, isoWeek, isSameDay } from "../../../base/dates/dates";

export interface DayCell {
  date: Date;
  /** Whether the day belongs to the month before, the shown one or the one after. */
  month: "previous" | "shown" | "next";
  isToday: boolean;
}

export interface WeekRow {
  /** The ISO 8601 week of the row's first day. */
  number: number;
  days: DayCell[];
}

/** The six weeks that a calendar shows for a month. */
export function monthWeeks(month: Date, startDay: number, today: Date): WeekRow[] {
  const first = new Date(month.getFullYear(), month.getMonth(), 1);
  const offset = (first.getDay() - startDay + 7) % 7;
  return Array.from({ length: 6 }, (_, week) => {
    const days = Array.from({ length: 7 }, (_, day) => {
      const date = addDays(first, week * 7 + day - offset);
      return { date, month: monthOf(date, first), isToday: isSameDay(date, today) };
    });
    return { number: isoWeek(days[0].date), days };
  });
}

function monthOf(date: Date, first: Date): DayCell["month"] {
  if (date < first) return "previous";
  return date.getMonth() === first.getMonth() ? "shown" : "next";
}
