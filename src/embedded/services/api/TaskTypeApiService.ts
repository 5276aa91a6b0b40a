/*
 * Builds the requests for task types, whose records are changed and deleted under their own paths.
 */
import type { TaskType } from "../../records/taskSettings";
import { ApiClient, type ById, type Change, type Creation, pathOf } from "./ApiClient";

const RESOURCE = "/taskeventtype";

export class TaskTypeApiService extends ApiClient {
  getTaskTypes = () => this.list<TaskType>(RESOURCE, { share: true });
  /**
   * The creation's key goes along, so sending it again makes no second type.
   */
  postTaskType = (creation: Creation<TaskType>) => this.create(RESOURCE, creation);
  putTaskType = (change: Change<TaskType>) => this.update<TaskType>(pathOf(RESOURCE, change.body.id), change);
  deleteTaskType = ({ path }: ById) => this.remove(pathOf(RESOURCE, path.id));
}
