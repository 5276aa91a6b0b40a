import { reportFailure } from "../../base/events/reportFailure";
import { isUnanswered } from "../../base/transfer/http";
import { app } from "../../core/app";
import { toApiDateTime } from "../dates";
import { assigneeOf } from "../people";
import { memberKey } from "../records/directory";
import type { DateCondition, LinkedForms, StoredTask, Task, TaskQuery, TaskSummary } from "../records/Task";
import type { New } from "../records/taskSettings";
import {
  selectCurrentUser,
  selectIsTasksCollectionLoaded,
  selectProfiles,
  selectProfilesByMemberKey,
  selectTaskById,
  selectTasks,
  selectTasksLoadQuery,
  selectTaskTypeById,
  selectTaskTypes,
} from "../store/selectors";
import { store, subscribeToSelector } from "../store/store";
import type { TaskApiService } from "./api/TaskApiService";
import { authGuard, ignoreAuthGuard } from "./authGuard";
import { reloadIfFailed } from "./reloadIfFailed";
import type { TaskStatusService } from "./TaskStatusService";
import type { TaskTypeService } from "./TaskTypeService";
import type { TenantUserService } from "./TenantUserService";

/** The one way in which pages read and change tasks. A write has succeeded once it is stored. */
@authGuard
export class TaskService {
  #stopWaiting?: () => void;

  constructor(
    private readonly api: TaskApiService,
    private readonly users: TenantUserService,
    private readonly statuses: TaskStatusService,
    private readonly types: TaskTypeService,
  ) {
    subscribeToSelector(selectProfiles, () => this.onRelatedDataChange());
    subscribeToSelector(selectTaskTypes, () => this.onRelatedDataChange());
  }

  async loadTasks({ query = {} }: { query?: TaskQuery } = {}): Promise<void> {
    store.tasks.setIsTasksCollectionLoaded(false);
    await this.#load(query);
  }

  /** Asks again for what the task page shows. */
  async reloadTasks(): Promise<void> {
    await this.loadTasks({ query: selectTasksLoadQuery(store) });
  }

  /** Loads what others have changed of that, while the page goes on showing what it has. */
  async refreshTasks(): Promise<void> {
    await this.#load(selectTasksLoadQuery(store), true);
  }

  /** The people, statuses and types that tasks name. */
  async loadRelatedData(isAnew = false): Promise<void> {
    await Promise.all([
      this.users.loadUserProfiles(isAnew),
      this.statuses.loadTaskStatuses(isAnew),
      this.types.loadTaskTypes(isAnew),
    ]);
  }

  @ignoreAuthGuard
  async createTask(task: New<StoredTask>, key: string): Promise<Task> {
    const { data } = await this.#write(this.api.postTask({ body: convertToTaskApiModel(task), key }));
    await this.#refreshAfterWrite();
    return formatTasks([data])[0];
  }

  @ignoreAuthGuard
  async updateTask(task: StoredTask, before: StoredTask): Promise<void> {
    const change = { body: convertToTaskApiModel(task), before: convertToTaskApiModel(before) };
    // The list shows what is stored, also when the reload fails.
    const { data } = await this.#write(this.api.putTask(change));
    const [stored] = formatTasks([data]);
    store.tasks.setTasks(selectTasks(store).map((other) => (other.id === stored.id ? stored : other)));
    await this.#refreshAfterWrite();
  }

  @ignoreAuthGuard
  async removeTask(id: string): Promise<void> {
    await this.#write(this.api.deleteTask({ path: { id } }));
    store.tasks.setTasks(selectTasks(store).filter((task) => task.id !== id));
    await this.#refreshAfterWrite();
  }

  async fetchTaskById(id: string): Promise<Task | undefined> {
    const [{ data }] = await Promise.all([this.api.getTaskById({ path: { id } }), this.loadRelatedData()]);
    return formatTasks([data])[0];
  }

  async fetchLinkedFormsByTaskId(id: string): Promise<LinkedForms | undefined> {
    return (await this.api.getLinkedFormsByTaskId({ path: { id } })).data;
  }

  async fetchTasksSummariesByFormId(request: {
    query: { formId: string };
  }): Promise<TaskSummary[] | undefined> {
    const summaries = this.api.getTasksSummariesByFormId(request);
    const [{ data }] = await Promise.all([summaries, this.statuses.loadTaskStatuses()]);
    return data;
  }

  /** Not guarded: whoever goes on to save the task must hear that the session has ended. */
  @ignoreAuthGuard
  selectTaskById(id: string): Task | undefined {
    return selectTaskById(store, id);
  }

  /** Lets the loaded tasks follow their people and types. */
  @ignoreAuthGuard
  onRelatedDataChange(): void {
    if (selectIsTasksCollectionLoaded(store)) store.tasks.setTasks(formatTasks(selectTasks(store)));
  }

  async #load(query: TaskQuery, isAnew = false): Promise<void> {
    const { tasks } = store;
    const request = this.api.getTasks({ query: convertToTaskQuery(query) });
    const answers = Promise.all([request, this.loadRelatedData(isAnew)]);
    try {
      await tasks.load(answers, ([{ data }]) => {
        tasks.setTasks(formatTasks(data));
        tasks.setIsTasksCollectionLoaded(true);
      });
    } catch (error) {
      if (isUnanswered(error)) this.#refreshWhenBack();
      throw error;
    }
  }

  /** What the page shows, or lacks, is put right as soon as the server answers again. */
  #refreshWhenBack(): void {
    this.#stopWaiting?.();
    this.#stopWaiting = app.once("serverback", () => void this.refreshTasks().catch(reportFailure));
  }

  #write<T>(request: Promise<T>): Promise<T> {
    return reloadIfFailed(request, () => this.refreshTasks());
  }

  #refreshAfterWrite(): Promise<void> {
    return this.refreshTasks().catch(reportFailure);
  }
}

/** The tasks with the people and types that the store knows for their ids. */
export function formatTasks(tasks: readonly StoredTask[]): Task[] {
  const profiles = selectProfilesByMemberKey(store);
  const tenantId = selectCurrentUser(store)?.tenantId;
  return tasks.map((task) => ({
    ...task,
    taskMembers: (task.memberIds ?? []).flatMap((userId) => profiles[memberKey({ tenantId, userId })] ?? []),
    taskTypeInfo: selectTaskTypeById(store, task.taskEventTypeId),
    assignee: assigneeOf(task),
  }));
}

function convertToTaskApiModel<T extends Partial<Task>>(task: T) {
  const { taskMembers: _members, taskTypeInfo: _type, assignee: _assignee, ...stored } = task;
  return stored;
}

/** Days become moments: a start its midnight, an end the midnight after. */
function convertToTaskQuery(query: TaskQuery): TaskQuery {
  const converted = { ...query };
  for (const field of ["startAt", "endAt"] as const)
    for (const comparison of ["eq", "gte", "lte"] as const) {
      const key: DateCondition = `${field}.${comparison}`;
      if (query[key]) converted[key] = toApiDateTime(query[key], field === "endAt");
    }
  return converted;
}
