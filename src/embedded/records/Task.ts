import type { Profile } from "./directory";
import type { TaskType } from "./taskSettings";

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

/** A task with the people and the type that its ids name. */
export interface Task extends StoredTask {
  taskMembers: Profile[];
  taskTypeInfo?: TaskType;
  assignee?: Profile;
}

export type DateCondition = `${"startAt" | "endAt"}.${"eq" | "gte" | "lte"}`;

/** A task meets every condition, and of each list one value. */
export interface TaskQuery extends Partial<Record<DateCondition, string>> {
  search?: string;
  formId?: string[];
  title?: string[];
  taskEventTypeId?: string[];
  taskEventStatusId?: string[];
  assigneeId?: string[];
  memberId?: string[];
  /** Names of levels. */
  priority?: string[];
}

export interface LinkedForm {
  id: string;
  title?: string;
  templateId: string;
}

export interface LinkedForms {
  inputForms: LinkedForm[];
  outputForms: LinkedForm[];
}

export type TaskSummary = Pick<StoredTask, "id" | "title" | "taskEventStatusId" | "isCompleted">;
