import type { Owned } from "../store/records.ts";

/** A piece of planned work. Its dates are UTC texts without milliseconds. */
export interface Task extends Owned {
  id: string;
  title: string;
  description?: string;
  taskEventTypeId: string;
  taskEventStatusId?: string;
  /** From 0, the lowest, to 4. */
  priority: number;
  isCompleted: boolean;
  startAt?: string;
  /** The midnight after the last day, unless the task ends at a time of day. */
  endAt?: string;
  assigneeUserId?: string;
  assigneePartnerId?: string;
  memberIds: string[];
  partners: unknown[];
  inputFormIds: string[];
  outputFormIds: string[];
  createdFromFormId?: string;
  createdAt: string;
  workflowId?: string;
}

export interface TaskType extends Owned {
  id: string;
  name: string;
  inputTemplateIds: string[];
  outputTemplateIds: string[];
  taskEventStatuses: { taskEventStatusId: string; isCompleted: boolean; index: number }[];
}

export interface TaskStatus extends Owned {
  id: string;
  name: string;
  color?: string;
}

export interface BusinessCategory extends Owned {
  id: string;
  name: string;
  index: number;
}

/** A moment as tasks hold it. */
export function taskTime(moment: number): string {
  return new Date(moment).toISOString().replace(/\.\d+Z$/, "Z");
}

/** Reads a text without a zone as UTC, wherever the server stands. */
export function readTaskTime(text: string): number {
  return Date.parse(/T[\d:.]+$/.test(text) ? `${text}Z` : text);
}
