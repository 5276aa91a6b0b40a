import type { New, TaskType } from "../../records/taskSettings";
import { ApiClient, type ById, type Change, pathOf } from "./ApiClient";

const RESOURCE = "/taskeventtype";

export class TaskTypeApiService extends ApiClient {
  getTaskTypes = () => this.list<TaskType>(RESOURCE, { share: true });
  postTaskType = ({ body }: { body: New<TaskType> }) => this.create<TaskType>(RESOURCE, body);
  putTaskType = (change: Change<TaskType>) => this.update<TaskType>(pathOf(RESOURCE, change.body.id), change);
  deleteTaskType = ({ path }: ById) => this.remove(pathOf(RESOURCE, path.id));
}
