import { arraynotempty } from "../../base/records/checks";
import { flag, value } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { AbstractTrigger, workflowStorage } from "./TaskBase";

/** Sets tags on a document, or takes them away. */
export class TagTask extends record(
  {
    tagIds: value<string[]>(undefined, { checks: [arraynotempty] }),
    /** Takes them away. */
    unset: flag(),
  },
  {},
  AbstractTrigger,
) {
  static storage(): RestStorage<TagTask> {
    return workflowStorage("task/tag/");
  }
}
