import { present } from "../../base/records/checks";
import { flag, int, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";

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
