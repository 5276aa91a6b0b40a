import { present } from "../../base/records/checks";
import { int, list, text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { AbstractTrigger, recipients, workflowStorage } from "./TaskBase";

/** Creates a task for users. */
export class TaskManagementTask extends record(
  {
    /** "Create Child" counts for children of these templates only; for all when empty. */
    childTemplateIds: list<string>(),
    ...recipients,
    taskEventTypeId: text(undefined, { checks: [present()] }),
    title: text(),
    /** The data key of the date on which the task starts, and the days added to it. */
    startAtKey: text(),
    startAtOffsetDays: int(),
    /** When it is due. */
    endAtKey: text(),
    endAtOffsetDays: int(),
  },
  {},
  AbstractTrigger,
) {
  static storage(): RestStorage<TaskManagementTask> {
    return workflowStorage("task/taskmanagement/");
  }
}
