import { present } from "../../base/records/checks";
import { flag, int, text } from "../../base/records/fields";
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
    /** The one that it was made from, when it came from a partner. */
    syncInjectOriginId: text(),
  },
  // Some carry the environments that they are copied to, or a certificate's thumbprint.
  { id: "taskId", undeclared: "keep" },
) {}
