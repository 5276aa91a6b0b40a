import type { Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { Task } from "../records/Task.ts";
import { ownFormKey } from "../records/Task.ts";
import type { Store } from "../store/openStore.ts";

/** The task that a document was made for, unless it has been deleted since. It may be another company's. */
export function taskOf({ tasks }: Store, { taskEventId }: FormContent): Task | undefined {
  return typeof taskEventId === "string" ? tasks.get(taskEventId) : undefined;
}

/** A document that names a task of the writer's company becomes one of its outputs. */
export function joinTask(store: Store, tenantId: string, { formId, content }: Form): void {
  const task = taskOf(store, content);
  if (task?.tenantId !== tenantId || task.outputFormIds.includes(formId)) return;
  store.tasks.change(task, { outputFormIds: [...task.outputFormIds, formId] });
}

/** For a document that is deleted. */
export function leaveTasks({ tasks }: Store, formId: string): void {
  const isOther = (id: string) => id !== formId;
  for (const task of tasks.by("form", formId))
    tasks.change(task, {
      inputFormIds: task.inputFormIds.filter(isOther),
      outputFormIds: task.outputFormIds.filter(isOther),
      createdFromFormId: task.createdFromFormId === formId ? undefined : task.createdFromFormId,
    });
}

/** The tasks of one company that a document is an input or an output of. */
export function tasksOfForm({ tasks }: Store, tenantId: string, formId: string) {
  return tasks.by("ownForm", ownFormKey(tenantId, formId));
}

/** Whether there are any: for lists, where to read them would take long. */
export function hasTasks({ tasks }: Store, tenantId: string, formId: string): boolean {
  return tasks.count("ownForm", ownFormKey(tenantId, formId)) > 0;
}
