/*
 * Adds the owning tenant to the task records of the transfer protocol and collects the documents
 * that a task refers to.
 */
import type * as sent from "../../src/base/transfer/taskProtocol.ts";
import type { Owned } from "./records.ts";

export interface Task extends sent.StoredTask, Owned {
  taskEventTypeId: string;
  createdAt: string;
}

export interface TaskType extends sent.TaskType, Owned {}

export interface TaskStatus extends sent.TaskStatus, Owned {}

export interface BusinessCategory extends sent.BusinessCategory, Owned {
  index: number;
}

/**
 * A document that is both input and output is in the result twice.
 */
export function formsOfTask({ inputFormIds, outputFormIds, createdFromFormId }: Task): string[] {
  return [...inputFormIds, ...outputFormIds, ...(createdFromFormId ? [createdFromFormId] : [])];
}

export function ownFormKey(tenantId: string, formId: string): string {
  return `${tenantId} ${formId}`;
}
