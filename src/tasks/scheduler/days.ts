import dayjs from "dayjs";
import { isoWeek } from "../../base/dates/dates";
import { presentDay } from "../../base/dates/presentDay";
import { DAY_LENGTH, readTaskTime, taskTime } from "../../base/transfer/taskProtocol";
import { formatUtcDate } from "../../embedded/dates";

/** A UTC day, counted from 1 January 1970. The timeline knows no other time, so that no clock change moves a bar. */
export type Day = number;

export function dayOf(moment: string): Day {
  return Math.floor(readTaskTime(moment) / DAY_LENGTH);
}

/** The day's midnight, as the server takes it. */
export function startOf(day: Day): string {
  return taskTime(day * DAY_LENGTH);
}

export function formatDay(day: Day, format?: string): string {
  return formatUtcDate(day * DAY_LENGTH, format);
}

/** The date that the user's calendar shows. */
export function today(): Day {
  return dayOf(dayjs(presentDay()).format("YYYY-MM-DD"));
}

/** Weeks start on Sunday. */
export function sundayOf(day: Day): Day {
  return day - new Date(day * DAY_LENGTH).getUTCDay();
}

/** The number of the week that the working days of this day's week lie in. */
export function weekNumberOf(day: Day): number {
  const monday = new Date((sundayOf(day) + 1) * DAY_LENGTH);
  return isoWeek(new Date(monday.getUTCFullYear(), monday.getUTCMonth(), monday.getUTCDate()));
}
