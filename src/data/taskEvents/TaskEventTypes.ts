import { Collection } from "../../base/records/Collection";
import { apiStorage } from "../apiStorage";
import { TaskEventType } from "./TaskEventType";

/** The company's kinds of tasks. */
export const TaskEventTypes = new Collection(TaskEventType, {
  id: "TaskEventTypes",
  storage: apiStorage("taskeventtype/"),
  writesAtOnce: true,
});
