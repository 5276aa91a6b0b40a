/*
 * Loads the task types into the store and writes single ones through the server, touching the
 * store only after the request has succeeded. Loads are held back while nobody is signed in; the
 * writes are exempt from that guard, so that they reach the server and can ask for the sign-in.
 */
import type { New, TaskType } from "../records/taskSettings";
import { store } from "../store/store";
import type { TaskTypeApiService } from "./api/TaskTypeApiService";
import { authGuard, ignoreAuthGuard } from "./authGuard";

/** The store takes what the server answers, not what was sent. */
@authGuard
export class TaskTypeService {
  constructor(private readonly api: TaskTypeApiService) {}

  async loadTaskTypes(force = false): Promise<void> {
    const types = store.taskTypes;
    if (types.state.areTaskTypesLoaded && !force) return;
    // New types in the store make `TaskService` format its loaded tasks again, so a renamed type
    // shows there without a reload of the tasks.
    await types.load(this.api.getTaskTypes(), ({ data }) => types.setTaskTypesDict(data));
  }

  @ignoreAuthGuard
  async createTaskType(body: New<TaskType>, key: string): Promise<void> {
    const { data } = await this.api.postTaskType({ body, key });
    store.taskTypes.createTaskType(data);
  }

  @ignoreAuthGuard
  async updateTaskType(body: TaskType, before: TaskType): Promise<void> {
    const { data } = await this.api.putTaskType({ body, before });
    store.taskTypes.updateTaskType(data);
  }

  @ignoreAuthGuard
  async removeTaskType(type: TaskType): Promise<void> {
    await this.api.deleteTaskType({ path: { id: type.id } });
    store.taskTypes.deleteTaskType(type);
  }
}
