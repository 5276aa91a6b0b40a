import type { New, TaskType } from "../records/taskSettings";
import { store, unlessReset } from "../store/store";
import type { TaskTypeApiService } from "./api/TaskTypeApiService";
import { authGuard, writes } from "./authGuard";

/** The store takes what the server answers, not what was sent. */
@authGuard
export class TaskTypeService {
  constructor(private readonly api: TaskTypeApiService) {}

  async loadTaskTypes(force = false): Promise<void> {
    const types = store.taskTypes;
    if (types.state.areTaskTypesLoaded && !force) return;
    await types.load(this.api.getTaskTypes(), ({ data }) => types.setTaskTypesDict(data));
  }

  @writes
  async createTaskType(body: New<TaskType>, key: string): Promise<void> {
    await unlessReset(this.api.postTaskType({ body, key }), ({ data }) =>
      store.taskTypes.createTaskType(data),
    );
  }

  @writes
  async updateTaskType(body: TaskType, before: TaskType): Promise<void> {
    await unlessReset(this.api.putTaskType({ body, before }), ({ data }) =>
      store.taskTypes.updateTaskType(data),
    );
  }

  @writes
  async removeTaskType(type: TaskType): Promise<void> {
    await this.api.deleteTaskType({ path: { id: type.id } });
    store.taskTypes.deleteTaskType(type);
  }
}
