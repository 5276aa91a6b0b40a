import type { New, TaskStatus, TaskType } from "../../embedded/records/taskSettings";
import { selectTaskStatusById, selectTaskStatuses } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { translate as t } from "../../embedded/translations/useTranslate";
import { checkName, FormModel } from "../controls/FormModel";

/** A row of the statuses tab. Its key stays when a status is chosen for it. */
export interface StatusEntry {
  key: string;
  /** Empty until one is chosen. */
  taskEventStatusId: string;
  isCompleted: boolean;
}

type TaskTypeValues = ReturnType<typeof valuesOf>;

/** The values of a task type's editor, and the changes of its list of statuses. */
export class TaskTypeForm extends FormModel<TaskTypeValues> {
  #added = 0;

  constructor(type: TaskType | undefined) {
    super(
      valuesOf(type),
      ({ name }) => ({ name: checkName(name, t("task-types.fields.name.label")) }),
      Boolean(type),
    );
  }

  get canAddStatus(): boolean {
    return this.values.statuses.length < selectTaskStatuses(store).length;
  }

  /** The statuses that an entry can take: its own, and those of no other. */
  statusesFor({ key }: StatusEntry): TaskStatus[] {
    const used = this.values.statuses
      .filter((other) => other.key !== key)
      .map((other) => other.taskEventStatusId);
    return selectTaskStatuses(store).filter(({ id }) => !used.includes(id));
  }

  /** Returns the new entry's key. */
  addStatus(): string {
    this.#added += 1;
    const entry = { key: `new ${this.#added}`, taskEventStatusId: "", isCompleted: false };
    this.change({ statuses: [...this.values.statuses, entry] });
    return entry.key;
  }

  changeStatus({ key }: StatusEntry, changes: Partial<StatusEntry>): void {
    this.change({
      statuses: this.values.statuses.map((entry) => (entry.key === key ? { ...entry, ...changes } : entry)),
    });
  }

  removeStatus({ key }: StatusEntry): void {
    this.change({ statuses: this.values.statuses.filter((entry) => entry.key !== key) });
  }

  orderStatuses(keys: readonly string[]): void {
    this.change({
      statuses: [...this.values.statuses].sort((a, b) => keys.indexOf(a.key) - keys.indexOf(b.key)),
    });
  }
}

/** Entries that name no status are left out, and the others numbered from 0. */
export function typeToSave(values: TaskTypeValues): New<TaskType> {
  return {
    name: values.name,
    icon: values.icon || undefined,
    titleTpl: values.titleTpl || undefined,
    inputTemplateIds: [...values.inputTemplateIds],
    outputTemplateIds: [...values.outputTemplateIds],
    taskEventStatuses: values.statuses
      .filter(({ taskEventStatusId }) => selectTaskStatusById(store, taskEventStatusId))
      .map(({ taskEventStatusId, isCompleted }, index) => ({ taskEventStatusId, isCompleted, index })),
  };
}

function valuesOf(type: TaskType | undefined) {
  const statuses = [...(type?.taskEventStatuses ?? [])].sort((a, b) => a.index - b.index);
  return {
    name: type?.name ?? "",
    icon: type?.icon ?? "",
    titleTpl: type?.titleTpl ?? "",
    inputTemplateIds: (type?.inputTemplateIds ?? []) as readonly string[],
    outputTemplateIds: (type?.outputTemplateIds ?? []) as readonly string[],
    statuses: statuses.map(
      ({ taskEventStatusId, isCompleted }): StatusEntry => ({
        key: taskEventStatusId,
        taskEventStatusId,
        isCompleted,
      }),
    ),
  };
}
