import { list, text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { LONGEST_PROSE } from "../../base/text/longest";
import { AbstractTrigger, recipients, workflowStorage } from "./TaskBase";

/** Notifies users in Vexo. */
export class NotificationTask extends record(
  {
    ...recipients,
    /** Data keys under which documents name users. */
    userKeys: list<string>(),
    /** May hold {title}, {template}, {user}, {owners}, {authorized} and {link}. */
    message: text(undefined, { longest: LONGEST_PROSE }),
    /** "Create Child" counts for children of these templates only; for all when empty. */
    childTemplateIds: list<string>(),
  },
  {},
  AbstractTrigger,
) {
  static storage(): RestStorage<NotificationTask> {
    return workflowStorage("task/notification/");
  }
}
