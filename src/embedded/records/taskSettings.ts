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
export interface TaskTypeStatus {
  taskEventStatusId: string;
  /** The status ends the task. */
  isCompleted: boolean;
  index: number;
}

export interface BusinessCategory {
  id: string;
  name: string;
}

export interface QuickFilterSetting {
  id: string;
  createdAt?: string;
  lastChange?: string;
  businessCategoryId?: string;
}

/** A record that the server doesn't have yet. */
export type New<T> = Omit<T, "id">;
