import { DAY_LENGTH, readTaskTime, taskTime } from "../../base/transfer/taskProtocol";
import { toApiDateTime } from "../../embedded/dates";
import type { StoredTask, Task } from "../../embedded/records/Task";
import { selectActiveTabKey, selectTaskStatusById } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { translate as t } from "../../embedded/translations/useTranslate";
import { INVALID_DATE, MIN_TASK_DATE } from "../controls/DateField";
import { checkName, type Errors } from "../controls/FormModel";
import { dayOf } from "../scheduler/days";

/** What the task form holds. The due date is the shown one: the task's last day. */
export type TaskValues = ReturnType<typeof valuesOf>;

const emptyTask: StoredTask = {
  id: "",
  title: "",
  priority: 2,
  isCompleted: false,
  memberIds: [],
  partners: [],
  inputFormIds: [],
  outputFormIds: [],
};

const LONGEST_TITLE = 200;

export function valuesOf(task: Partial<Task>) {
  return {
    title: task.title ?? "",
    taskEventTypeId: task.taskEventTypeId ?? "",
    description: task.description ?? "",
    taskEventStatusId: task.taskEventStatusId ?? "",
    priority: task.priority ?? emptyTask.priority,
    startAt: task.startAt ?? "",
    endAt: task.endAt ?? "",
    memberIds: (task.memberIds ?? []) as readonly string[],
    assigneeUserId: task.assigneeUserId ?? "",
    assigneePartnerId: task.assigneePartnerId ?? "",
  };
}

/** The task with the form's values, as the server takes it. */
export function taskToSave(task: Partial<Task>, values: TaskValues): StoredTask {
  return {
    ...emptyTask,
    ...task,
    title: values.title,
    priority: values.priority,
    memberIds: [...values.memberIds],
    taskEventTypeId: values.taskEventTypeId || undefined,
    description: values.description || undefined,
    taskEventStatusId: (!isGone(task, values) && values.taskEventStatusId) || undefined,
    assigneeUserId: values.assigneeUserId || undefined,
    assigneePartnerId: values.assigneePartnerId || undefined,
    startAt: values.startAt || undefined,
    endAt: toApiDateTime(values.endAt),
  };
}

/** Somebody has deleted the status since the user chose it: the form shows none. */
function isGone(
  { taskEventStatusId: stored }: Partial<Task>,
  { taskEventStatusId: id }: TaskValues,
): boolean {
  const areLoaded = store.taskStatuses.state.isTaskStatusesCollectionLoaded;
  return id !== stored && areLoaded && !selectTaskStatusById(store, id);
}

/** The dates of a task with another start. A due date that would lie before it moves along, so that the task stays as long. */
export function withStart(
  values: Pick<TaskValues, "startAt" | "endAt">,
  startAt: string,
): Pick<TaskValues, "startAt" | "endAt"> {
  const { endAt } = values;
  if (!endsBeforeStart({ startAt, endAt })) return { startAt, endAt };
  const wasInOrder = dayOf(values.startAt) <= dayOf(endAt);
  const days = dayOf(startAt) - dayOf(values.startAt);
  return { startAt, endAt: wasInOrder ? taskTime(readTaskTime(endAt) + days * DAY_LENGTH) : startAt };
}

/** On the timeline, a task without dates could not be seen. */
export function areDatesRequired(): boolean {
  return selectActiveTabKey(store) === "Scheduler";
}

export function checkTask(values: TaskValues): Errors<TaskValues> {
  const { taskEventTypeId, title, startAt, endAt } = values;
  const type = t("tasks.fields.task-type-info.label");
  const isReversed = endsBeforeStart(values);
  return {
    taskEventTypeId: taskEventTypeId ? undefined : t("validation.required", { field: type }),
    title: checkName(title, t("tasks.fields.title.label"), LONGEST_TITLE),
    startAt:
      checkDate(startAt, "start-at") ??
      (isReversed ? t("tasks.fields.start-at.validation.is-after-end-date") : undefined),
    endAt:
      checkDate(endAt, "end-at") ??
      (isReversed ? t("tasks.fields.end-at.validation.is-before-start-date") : undefined),
  };
}

function checkDate(value: string, field: "start-at" | "end-at"): string | undefined {
  if (!value)
    return areDatesRequired()
      ? t("validation.required", { field: t(`tasks.fields.${field}.label`) })
      : undefined;
  if (value === INVALID_DATE) return t("tasks.fields.common.validation.invalid-date");
  if (Date.parse(value) >= Date.parse(MIN_TASK_DATE)) return undefined;
  return t(`tasks.fields.${field}.validation.is-before-min-date`, { date: "01/01/2010" });
}

/** A due date that is a whole day lasts until its end: a task may start at noon of that day. */
function endsBeforeStart({ startAt, endAt }: Pick<TaskValues, "startAt" | "endAt">): boolean {
  const start = Date.parse(startAt);
  return start > Date.parse(endAt) && start >= Date.parse(toApiDateTime(endAt));
}
