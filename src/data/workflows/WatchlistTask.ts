import { list } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { AbstractTrigger, recipients, workflowStorage } from "./TaskBase";

/** Lets users watch a document. */
export class WatchlistTask extends record(
  {
    ...recipients,
    /** Data keys under which documents name users. */
    userKeys: list<string>(),
    /** "Create Child" counts for children of these templates only; for all when empty. */
    childTemplateIds: list<string>(),
  },
  {},
  AbstractTrigger,
) {
  static storage(): RestStorage<WatchlistTask> {
    return workflowStorage("task/watchlist/");
  }
}
