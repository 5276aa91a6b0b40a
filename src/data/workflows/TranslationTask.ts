import { present } from "../../base/records/checks";
import { text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { TaskBase, workflowStorage } from "./TaskBase";

const required = { checks: [present()] };

/** Translates what is typed into one field into another. */
export class TranslationTask extends record(
  {
    /** Data keys. */
    from: text(undefined, required),
    to: text(undefined, required),
    /** The language's code. */
    target: text(undefined, required),
  },
  {},
  TaskBase,
) {
  static storage(): RestStorage<TranslationTask> {
    return workflowStorage("task/translation/");
  }
}
