import dayjs from "dayjs";
import utc from "dayjs/plugin/utc";
import { DAY_LENGTH, readTaskTime, taskTime } from "../base/transfer/taskProtocol";
import { isBlank } from "../base/values/isEmpty";

dayjs.extend(utc);

/** A text without a zone is read as UTC. */
type Moment = string | number | Date;

const DISPLAY_FORMAT = "DD MMM YYYY";

/** The moment as the server takes it. A whole day ends at the next midnight, unless `shiftMidnight` is false. */
export function toApiDateTime(value: Moment, shiftMidnight?: boolean): string;
export function toApiDateTime(value: Moment | undefined, shiftMidnight?: boolean): string | undefined;
export function toApiDateTime(value: Moment | undefined, shiftMidnight = true): string | undefined {
  return isBlank(value) ? undefined : moveMidnight(value, shiftMidnight ? 1 : 0);
}

/** The due date that users see: a task that ends at midnight is due the day before. */
export function fromApiEndDate(value: Moment | undefined): string | undefined {
  return isBlank(value) ? undefined : moveMidnight(value, -1);
}

export function toDisplayTask<T extends { endAt?: string }>(task: T): T {
  return { ...task, endAt: fromApiEndDate(task.endAt) };
}

/** In the device's time, in which a text without a zone is read, too. */
export function formatDisplayDate(value: Moment | undefined): string {
  return isBlank(value) ? "" : dayjs(value).format(DISPLAY_FORMAT);
}

export function formatDisplayDateTime(value: Moment | undefined): string {
  return isBlank(value) ? "" : dayjs(value).format(`${DISPLAY_FORMAT}, HH:mm`);
}

/** The UTC day of a moment: tasks are planned in days that are the same everywhere. */
export function formatUtcDate(value: Moment | undefined, format = DISPLAY_FORMAT): string {
  return isBlank(value) ? "" : dayjs.utc(value).format(format);
}

function moveMidnight(value: Moment, days: number): string {
  // Read without the date library, which takes too long for thousands of tasks.
  const time = typeof value === "string" ? readTaskTime(value) : Number(value);
  const isMidnight = time - Math.floor(time / DAY_LENGTH) * DAY_LENGTH < 60_000;
  return Number.isNaN(time) ? "" : taskTime(isMidnight ? time + days * DAY_LENGTH : time);
}
