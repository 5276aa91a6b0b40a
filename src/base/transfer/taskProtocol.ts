// Tasks and their settings, as they travel between the pages and the server.

/** A piece of planned work, as the server keeps it. Dates are UTC texts. */
export interface StoredTask {
  /** Empty until the server has the task. */
  id: string;
  title: string;
  description?: string;
  taskEventTypeId?: string;
  taskEventStatusId?: string;
  /** From 0, the lowest, to 4. */
  priority: number;
  isCompleted: boolean;
  startAt?: string;
  /** The moment at which the task ends: the midnight after its last day, unless it has a time of day. */
  endAt?: string;
  /** A task is assigned to a user of the own company, or to a partner. */
  assigneeUserId?: string;
  assigneePartnerId?: string;
  memberIds: string[];
  partners: unknown[];
  /** The documents that the task was made from, and those made for it. */
  inputFormIds: string[];
  outputFormIds: string[];
  createdFromFormId?: string;
  createdAt?: string;
  workflowId?: string;
}

export interface TaskStatus {
  id: string;
  name: string;
  /** Usually the main shade of an accent color. */
  color?: string;
}

export interface TaskType {
  id: string;
  name: string;
  /** A key of `TaskTypeIcons`. */
  icon?: string;
  /** The pattern of a task's title, with variables in braces. */
  titleTpl?: string;
  /** The templates of the documents that such a task is made from; any when empty. */
  inputTemplateIds: string[];
  outputTemplateIds: string[];
  taskEventStatuses: TaskTypeStatus[];
}

/** A status that tasks of a type can pass through. */
interface TaskTypeStatus {
  taskEventStatusId: string;
  /** The status ends the task. */
  isCompleted: boolean;
  index: number;
}

export interface BusinessCategory {
  id: string;
  name: string;
}

type Period = { [Name in "startAt" | "endAt"]?: string | null };

/**
 * A task that two people have changed, with one period. Whoever moves an end of it means the days on their own screen:
 * if somebody has moved the whole task meanwhile, it would get a length that nobody has seen, and if somebody has moved
 * the other end, perhaps none.
 */
export function withOnePeriod<T extends Period>(merged: T, stored: Period, before: Period, after: Period): T {
  const isSame = (one: Period, name: keyof Period) => (one[name] || "") === (before[name] || "");
  const isMoved = !isSame(stored, "startAt") && !isSame(stored, "endAt");
  const isChanged = !isSame(after, "startAt") || !isSame(after, "endAt");
  const hasNoLength = readTaskTime(merged.startAt ?? "") >= readTaskTime(merged.endAt ?? "");
  return isChanged && (isMoved || hasNoLength)
    ? { ...merged, startAt: after.startAt, endAt: after.endAt }
    : merged;
}

/** In milliseconds. */
export const DAY_LENGTH = 86_400_000;

/** A moment as tasks hold it: UTC, without milliseconds. */
export function taskTime(moment: number): string {
  return new Date(moment).toISOString().replace(/\.\d+Z$/, "Z");
}

/** In milliseconds. A text without a zone is read as UTC, wherever the machine stands. */
export function readTaskTime(text: string): number {
  return Date.parse(text.replace(/T[\d:.]+$/, "$&Z"));
}
