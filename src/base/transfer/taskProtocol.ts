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

/** What people decide about a task, each with the fields that hold it. */
export const taskDecisions = {
  title: ["title"],
  status: ["taskEventStatusId"],
  priority: ["priority"],
  assignee: ["assigneeUserId", "assigneePartnerId"],
  days: ["startAt", "endAt"],
} as const;

export type TaskDecision = keyof typeof taskDecisions;
type Field = (typeof taskDecisions)[TaskDecision][number];
type Decided = { [Name in Field]?: StoredTask[Name] | null };

/**
 * What two people have decided in ways that don't go together: neither of them should overrule the other without knowing it.
 * One may move the start, and the other the end, as long as some time is left between them.
 */
export function clashesBetween(stored: Decided, before: Decided, after: Decided): TaskDecision[] {
  return (Object.keys(taskDecisions) as TaskDecision[]).filter((decision) => {
    const changes = (one: Decided, other: Decided) =>
      taskDecisions[decision].filter((name) => (one[name] || "") !== (other[name] || ""));
    const theirs = changes(before, stored);
    const own = changes(before, after);
    if (!theirs.length || !own.length || !changes(stored, after).length) return false;
    if (theirs.length + own.length > 2 || theirs[0] === own[0]) return true;
    return !isPossible({ ...stored, [own[0]]: after[own[0]] });
  });
}

function isPossible({ assigneeUserId, assigneePartnerId, startAt, endAt }: Decided): boolean {
  const hasTime = !(readTaskTime(startAt ?? "") >= readTaskTime(endAt ?? "")); // also where a date is missing
  return hasTime && !(assigneeUserId && assigneePartnerId);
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
