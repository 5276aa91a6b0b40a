import { createContext } from "react";
import type { SelectedForm } from "../screens";

/** What the main layer does for the documents of a task. */
export interface TaskFormActions {
  /** Calls `done` once a document has been made, unless the user gives up. */
  createTaskOutputForm(
    forms: readonly SelectedForm[],
    outputTemplateIds: readonly string[],
    taskId: string,
    done: (result: { createRemote: boolean; isBatchCreate: boolean }) => void,
  ): unknown;
  openTaskLinkedForm(formId: string, isLocal: boolean): unknown;
}

/** Provided by the task page. A task that is only being created has no use for it. */
export const TaskEditorContext = createContext<TaskFormActions | undefined>(undefined);
