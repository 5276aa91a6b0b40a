import type { New, TaskStatus } from "../../records/taskSettings";
import { ApiClient, type ById, pathOf } from "./ApiClient";

const resource = "/taskeventstatus";

export class TaskStatusApiService extends ApiClient {
  getTaskStatuses = () => this.list<TaskStatus>(resource, { share: true });
  getTaskStatus = ({ path }: ById) => this.read<TaskStatus>(pathOf(resource, path.id));
  postTaskStatus = ({ body }: { body: New<TaskStatus> }) => this.create<TaskStatus>(resource, body);
  putTaskStatus = ({ body }: { body: TaskStatus }) => this.update<TaskStatus>(resource, body);
  deleteTaskStatus = ({ path }: ById) => this.remove(pathOf(resource, path.id));
}
