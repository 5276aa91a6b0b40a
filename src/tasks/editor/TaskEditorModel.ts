import { action, observable, observableRef, runInAction } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import { showGhostMessage } from "../../embedded/EventName";
import type { StoredTask, Task } from "../../embedded/records/Task";
import { service } from "../../embedded/services";
import { selectTaskTypeById, selectTaskTypes } from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import { translate as t } from "../../embedded/translations/useTranslate";
import { type Confirmation, showConfirmDialog } from "../frames/showConfirmDialog";
import type { SelectedForm } from "../screens";
import { TaskForm } from "./TaskForm";
import { TaskTypeChoice } from "./TaskTypeChoice";
import { taskToSave, valuesOf } from "./taskValues";

export type Step = "SelectType" | "View" | "Edit";

interface TaskEditorSettings {
  /** The documents that a new task is made of. */
  selectedForms?: readonly SelectedForm[];
  onAfterTaskCreate?(task: Task): void;
  onAfterTaskDelete?(taskId: string): void;
  /** The task was saved or deleted, or the user has left the editor. */
  onEditorClose(): void;
}

/** Creates, shows, changes and deletes one task. Failures are left to the application's error handler. */
export class TaskEditorModel {
  /** In shown form. A new one has no id, and whatever is known of it beforehand. */
  @observableRef accessor task: Partial<Task>;
  /** A question about the task is open. */
  @observable accessor isAsking = false;
  @observable private accessor hasType: boolean;
  @observable private accessor isDeleting = false;
  readonly form: TaskForm;
  readonly typeChoice: TaskTypeChoice;

  constructor(
    task: Partial<Task>,
    private readonly settings: TaskEditorSettings,
  ) {
    this.task = task;
    this.hasType = Boolean(task.id);
    this.form = new TaskForm(task);
    this.typeChoice = new TaskTypeChoice(settings.selectedForms ?? []);
  }

  get step(): Step {
    if (!this.hasType || this.#isTypeGone) return "SelectType";
    return this.task.id && !this.form.isDirty ? "View" : "Edit";
  }

  get isBusy(): boolean {
    return this.form.isSubmitting || this.isDeleting;
  }

  /** Asks for the types and statuses as they are now. An editor that can't offer any type is closed. */
  async loadTypes(): Promise<void> {
    try {
      await Promise.all([
        service("ITaskTypeService").loadTaskTypes(true),
        service("ITaskStatusService").loadTaskStatuses(true),
      ]);
    } catch (error) {
      if (!selectTaskTypes(store).length) this.close();
      throw error;
    }
  }

  @action
  confirmType(): void {
    this.hasType = true;
    this.follow({ ...this.task, taskEventTypeId: this.typeChoice.selected?.id });
  }

  /** Takes over a newer record of the same task. What the user has typed stays. */
  @action
  follow(task: Partial<Task>): void {
    this.task = task;
    this.form.follow(valuesOf(task));
  }

  async submit(): Promise<void> {
    if (!this.form.canSubmit) return;
    await this.form.submit((values, before) => {
      const task = taskToSave(this.task, values);
      return task.id ? this.#update(task, taskToSave(this.task, before)) : this.#create(task);
    });
    this.close();
  }

  async delete(): Promise<void> {
    const { id, title = "" } = this.task;
    const isConfirmed = await this.#ask({
      title: t("tasks.editor.confirmation.delete-task-confirmation-title"),
      content: title && t("tasks.editor.confirmation.delete-task-confirmation-content", { taskTitle: title }),
      primaryAction: t("dialog.deletion.actions.primary"),
      secondaryAction: t("dialog.deletion.actions.secondary"),
      isDestructive: true,
    });
    if (!isConfirmed || !id) return;
    await this.#while("isDeleting", service("ITaskService").removeTask(id));
    this.settings.onAfterTaskDelete?.(id);
    this.close();
    showGhostMessage(t("ghost-message.delete-success", { type: t("tasks.title.singular"), name: title }));
  }

  /** Closes without a question. */
  close(): void {
    this.settings.onEditorClose();
  }

  async askToClose(): Promise<void> {
    if (await this.showCancelEditDialog()) this.close();
  }

  /** Returns whether the editor may go: at once when nothing would be lost, else as the user answers. */
  async showCancelEditDialog(reason: "default" | "switch" = "default"): Promise<boolean> {
    return this.#askToDiscard({
      title: t(`tasks.editor.confirmation.cancel-task-${this.task.id ? "edit" : "creation"}-title`),
      content: t(`tasks.editor.confirmation.cancel-edit-content-${reason}`),
      primaryAction: t("tasks.editor.confirmation.cancel-edit-primary-label"),
      secondaryAction: t("tasks.editor.confirmation.cancel-edit-secondary-label"),
    });
  }

  /** The same question, for leaving the task page. */
  async showBeforeExitDialog(): Promise<boolean> {
    return this.#askToDiscard({
      title: t("tasks.editor.confirmation.before-exit-title"),
      content: t("tasks.editor.confirmation.before-exit-content"),
      primaryAction: t("tasks.editor.confirmation.before-exit-primary-label"),
      secondaryAction: t("tasks.editor.confirmation.before-exit-secondary-label"),
    });
  }

  async #update(task: StoredTask, before: StoredTask): Promise<void> {
    const name = this.task.title;
    await service("ITaskService").updateTask(task, before);
    showGhostMessage(t("ghost-message.update-success", { type: t("tasks.title.singular"), name }));
  }

  async #create(task: StoredTask): Promise<void> {
    const created = await this.#sendNew(task);
    this.settings.onAfterTaskCreate?.(created);
    showGhostMessage(t("ghost-message.create-success", { type: t("tasks.title.singular") }));
  }

  #sendNew({ id: _none, workflowId: _serversOwn, ...task }: StoredTask): Promise<Task> {
    const inputFormIds = (this.settings.selectedForms ?? []).map(({ formId }) => formId);
    return service("ITaskService").createTask({ ...task, inputFormIds }, this.form.key);
  }

  async #askToDiscard(question: Confirmation): Promise<boolean> {
    if (!this.form.isDirty) return true;
    if (!(await this.#ask(question))) return false;
    this.#takeBack().catch(reportFailure);
    return true;
  }

  /** A new task that is given up may be stored all the same. Sent again, it isn't made twice, and tells what to delete. */
  async #takeBack(): Promise<void> {
    const sent = this.task.id ? undefined : this.form.perhapsStored;
    if (!sent) return;
    const { id } = await this.#sendNew(taskToSave(this.task, sent));
    await service("ITaskService").removeTask(id);
  }

  /** Somebody has deleted the type of the new task since it was chosen. */
  get #isTypeGone(): boolean {
    const { id, taskEventTypeId } = this.task;
    return !id && store.taskTypes.state.areTaskTypesLoaded && !selectTaskTypeById(store, taskEventTypeId);
  }

  #ask(confirmation: Confirmation): Promise<boolean> {
    return this.#while("isAsking", showConfirmDialog(confirmation));
  }

  async #while<T>(flag: "isAsking" | "isDeleting", work: Promise<T>): Promise<T> {
    const set = (value: boolean) => runInAction(() => Object.assign(this, { [flag]: value }));
    set(true);
    return work.finally(() => set(false));
  }
}
