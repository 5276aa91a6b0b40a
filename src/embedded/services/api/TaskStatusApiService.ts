import type { New, TaskStatus } from "../../records/taskSettings";
import { ApiClient, type ById, pathOf } from "./ApiClient";

const RESOURCE = "/taskeventstatus";

export class TaskStatusApiService extends ApiClient {
  getTaskStatuses = () => this.list<TaskStatus>(RESOURCE, { share: true });
  getTaskStatus = ({ path }: ById) => this.read<TaskStatus>(pathOf(RESOURCE, path.id));
  postTaskStatus = ({ body }: { body: New<TaskStatus> }) => this.create<TaskStatus>(RESOURCE, body);
  putTaskStatus = ({ body }: { body: TaskStatus }) => this.update<TaskStatus>(RESOURCE, body);
  deleteTaskStatus = ({ path }: ById) => this.remove(pathOf(RESOURCE, path.id));
}
