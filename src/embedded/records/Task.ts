import type { StoredTask, TaskType } from "../../base/transfer/taskProtocol";
import type { Profile } from "./directory";

export type { StoredTask };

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
