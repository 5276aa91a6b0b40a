/*
 * Turns a query for tasks into one test that a task passes or fails. Each parameter given yields a
 * condition of its own, on values or on days, and taskFilter joins them so that all must hold. A
 * query without any lets every task through.
 */
import type { Static } from "typebox";
import { searchFor } from "../../src/base/text/searchFor.ts";
import { DAY_LENGTH, readTaskTime } from "../../src/base/transfer/taskProtocol.ts";
import { moment, some, text, texts } from "../base/schemas.ts";
import type { Task } from "../records/Task.ts";

export const taskQuery = some({
  search: text,
  formId: texts,
  title: texts,
  taskEventTypeId: texts,
  taskEventStatusId: texts,
  assigneeId: texts,
  memberId: texts,
  priority: texts,
  "startAt.eq": moment,
  "startAt.gte": moment,
  "startAt.lte": moment,
  "endAt.eq": moment,
  "endAt.gte": moment,
  "endAt.lte": moment,
});

type TaskQuery = Static<typeof taskQuery>;
type Condition = (task: Task) => boolean;

/**
 * The place of a name is the number that a task has as its priority, so both "3" and "high" find
 * priority 3.
 */
const levelNames = ["lowest", "low", "medium", "high", "highest"];
const MINUTE = 60_000;

const comparisons = {
  eq: (one: number, other: number) => one === other,
  gte: (one: number, other: number) => one >= other,
  lte: (one: number, other: number) => one <= other,
};

/** Tells the tasks that meet every condition of a query, and of each list one value. */
export function taskFilter(query: TaskQuery): Condition {
  const conditions = [...valueConditions(query), ...dayConditions(query)];
  return (task) => conditions.every((holds) => holds(task));
}

function valueConditions(query: TaskQuery): Condition[] {
  // A missing parameter adds no condition, but an empty list adds one that no task meets.
  const oneOf = (
    wanted: string[] | undefined,
    valuesOf: (task: Task) => (string | undefined)[],
  ): Condition[] =>
    wanted ? [(task) => valuesOf(task).some((value) => value && wanted.includes(value))] : [];
  const found = query.search && searchFor(query.search);
  const titles = query.title?.map(searchFor);
  return [
    ...(found ? [({ title, description }: Task) => found(title) || found(description)] : []),
    ...(titles ? [({ title }: Task) => titles.some((matches) => matches(title))] : []),
    ...oneOf(query.taskEventTypeId, (task) => [task.taskEventTypeId]),
    ...oneOf(query.taskEventStatusId, (task) => [task.taskEventStatusId]),
    ...oneOf(query.assigneeId, (task) => [task.assigneeUserId]),
    ...oneOf(query.memberId, (task) => task.memberIds),
    ...oneOf(query.priority, ({ priority }) => [String(priority), levelNames[priority]]),
  ];
}

function dayConditions(query: TaskQuery): Condition[] {
  return (["startAt", "endAt"] as const).flatMap((field) =>
    (["eq", "gte", "lte"] as const).flatMap((name) => {
      const wanted = query[`${field}.${name}`];
      if (!wanted) return [];
      // Both sides are whole days, so gte and lte include the wanted day itself, whatever the
      // hour.
      return (task: Task) => comparisons[name](shownDay(field, task[field]), shownDay(field, wanted));
    }),
  );
}

/** The day that users see: what ends at midnight is due the day before. No comparison holds for a missing date. */
function shownDay(field: "startAt" | "endAt", time = ""): number {
  // With the minute taken off, an end at the midnight that begins day 5 falls on day 4, and one at
  // 00:01 on day 5. The wanted time is shifted alike, so endAt.eq with that midnight finds what is
  // due on day 4.
  return Math.floor((readTaskTime(time) - (field === "endAt" ? MINUTE : 0)) / DAY_LENGTH);
}
