import { arraynotempty, present } from "../../base/records/checks";
import { flag, int, list, text, value } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { apiStorage } from "../apiStorage";
import { restrictor } from "../restrictor";

/** Something that the server does with documents by itself. */
export class TaskBase extends record(
  {
    taskId: text(undefined, { readOnly: true }),
    /** The documents that it is about: "client" for all of the company, or those of a "template" or with a "tag". */
    targetType: text(undefined, { checks: [present()] }),
    targetId: text(undefined, { checks: [present()] }),
    lastChange: text(),
    /** Nobody is troubled when it fails. */
    isTest: flag(false),
    /** Whether partners get it together with templates. */
    tenantSharingMode: int(0),
    /** The environments that it is copied to; all when there are none. */
    environments: value<number[]>(),
    /** The one that it was made from, when it came from a partner. */
    syncInjectOriginId: text(),
  },
  // Some carry the templates of children, although their type declares none.
  { id: "taskId", undeclared: "keep" },
) {}

/** What the server does when something happens to a document. */
export class AbstractTrigger extends record(
  {
    /** What has to happen. */
    triggers: value<(string | number)[]>(undefined, { checks: [arraynotempty] }),
    /** To which documents. */
    restrictor: restrictor(),
  },
  {},
  TaskBase,
) {}

/** Who gets something: kinds of users, users with one of these roles, and these users. */
export const recipients = {
  recipients: list<string | number>(),
  userRoleIds: list<string>(),
  userIds: list<string>(),
};

/** Keeps workflows of one type on the server. A deletion names the workflow's target, too. */
export function workflowStorage<R extends TaskBase>(path: string): RestStorage<R> {
  return apiStorage<R>(path, { eraseParams: ({ targetType, targetId }) => ({ targetType, targetId }) });
}
