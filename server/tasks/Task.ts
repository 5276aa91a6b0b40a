/*
 * Joins the shapes that the task protocol sends with Owned, whose tenantId ties each stored record
 * to one company.
 */
import type * as sent from "../../src/base/transfer/taskProtocol.ts";
import type { Owned } from "../store/records.ts";

export interface Task extends sent.StoredTask, Owned {
  taskEventTypeId: string;
  createdAt: string;
}

export interface TaskType extends sent.TaskType, Owned {}

export interface TaskStatus extends sent.TaskStatus, Owned {}

export interface BusinessCategory extends sent.BusinessCategory, Owned {
  index: number;
}
