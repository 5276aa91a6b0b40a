import { arraynotempty } from "../../base/records/checks";
import { flag, value } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { apiStorage } from "../apiStorage";
import { AbstractTrigger } from "./AbstractTrigger";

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
    return apiStorage("task/tag/");
  }
}
