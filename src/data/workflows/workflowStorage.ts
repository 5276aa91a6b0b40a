import type { RestStorage } from "../../base/records/RestStorage";
import { apiStorage } from "../apiStorage";
import type { TaskBase } from "./TaskBase";

/** Keeps workflows of one type on the server. A deletion names the workflow's target, too. */
export function workflowStorage<R extends TaskBase>(path: string): RestStorage<R> {
  return apiStorage<R>(path, { eraseParams: ({ targetType, targetId }) => ({ targetType, targetId }) });
}
