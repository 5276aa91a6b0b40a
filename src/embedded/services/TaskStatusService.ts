/*
 * Loads the task statuses into the store and writes single ones through the server. Each write
 * awaits the request before it touches the store, so a failed one throws and leaves the store as
 * it was.
 */
import type { New, TaskStatus } from "../records/taskSettings";
import { store } from "../store/store";
import type { TaskStatusApiService } from "./api/TaskStatusApiService";

/** The store takes what the server answers, not what was sent. */
export class TaskStatusService {
  constructor(private readonly api: TaskStatusApiService) {}

  async loadTaskStatuses(force = false): Promise<void> {
    const statuses = store.taskStatuses;
    // `refreshTasks` comes here with `force`, a plain `loadTasks` without it, and then statuses
    // that are loaded cost no request.
    if (statuses.state.isTaskStatusesCollectionLoaded && !force) return;
    await statuses.load(this.api.getTaskStatuses(), ({ data }) => statuses.setTaskStatusesDict(data));
  }

  async createTaskStatus(body: New<TaskStatus>, key: string): Promise<void> {
    const { data } = await this.api.postTaskStatus({ body, key });
    store.taskStatuses.addTaskStatus(data);
  }

  /**
   * `before` lets the client tell the server which values this user has changed.
   */
  async updateTaskStatus(body: TaskStatus, before: TaskStatus): Promise<void> {
    const { data } = await this.api.putTaskStatus({ body, before });
    store.taskStatuses.updateTaskStatus(data);
  }

  async removeTaskStatus({ id }: TaskStatus): Promise<void> {
    await this.api.deleteTaskStatus({ path: { id } });
    store.taskStatuses.deleteTaskStatus(id);
  }
}
