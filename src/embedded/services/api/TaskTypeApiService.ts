import type { New, TaskType } from "../../records/taskSettings";
import { ApiClient, type ById, pathOf } from "./ApiClient";

const resource = "/taskeventtype";

export class TaskTypeApiService extends ApiClient {
  getTaskTypes = () => this.list<TaskType>(resource, { share: true });
  postTaskType = ({ body }: { body: New<TaskType> }) => this.create<TaskType>(resource, body);
  putTaskType = ({ body }: { body: TaskType }) => this.update<TaskType>(pathOf(resource, body.id), body);
  deleteTaskType = ({ path }: ById) => this.remove(pathOf(resource, path.id));
}
