import { textColor } from "../../base/colors/textColor";
import { Collection } from "../../base/records/Collection";
import { present } from "../../base/records/checks";
import { derived, int, list, text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { apiStorage } from "../apiStorage";

/** A kind of task. */
class TaskEventType extends record(
  {
    id: text(undefined, { readOnly: true }),
    name: text(undefined, { checks: [present()] }),
    index: int(),
    color: text(),
    fontColor: derived(({ color }: { color?: string }) => textColor(color)),
    /** The pattern of a task's title. */
    titleTpl: text(),
    statusNames: list<string>(),
    /** The templates of documents that such a task starts from, and of those that it ends with. */
    inputTemplateIds: list<string>(),
    outputTemplateIds: list<string>(),
  },
  { update: "all" },
) {}

/** The company's kinds of tasks. */
export const TaskEventTypes = new Collection(TaskEventType, {
  id: "TaskEventTypes",
  storage: apiStorage("taskeventtype/"),
  writesAtOnce: true,
});
