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
 * Whether two people have changed the days of a task in ways that don't go together: of a period made of both, nobody would
 * know. One may move the start, and the other the end, as long as some time is left between them.
 */
export function hasTwoPlans(stored: Period, before: Period, after: Period): boolean {
  const theirs = endsChanged(before, stored);
  const own = endsChanged(before, after);
  if (!theirs.length || !own.length || !endsChanged(stored, after).length) return false;
  if (theirs.length + own.length > 2 || theirs[0] === own[0]) return true;
  const { startAt, endAt } =
    own[0] === "startAt" ? { ...stored, startAt: after.startAt } : { ...stored, endAt: after.endAt };
  return readTaskTime(startAt ?? "") >= readTaskTime(endAt ?? "");
}

function endsChanged(one: Period, other: Period): (keyof Period)[] {
  return (["startAt", "endAt"] as const).filter((name) => (one[name] || "") !== (other[name] || ""));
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
