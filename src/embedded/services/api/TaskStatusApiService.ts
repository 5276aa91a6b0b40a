/*
 * Builds the requests for task statuses; the list may share a request that is under way.
 */
import type { TaskStatus } from "../../records/taskSettings";
import { ApiClient, type ById, type Change, type Creation, pathOf } from "./ApiClient";

const RESOURCE = "/taskeventstatus";

export class TaskStatusApiService extends ApiClient {
  getTaskStatuses = () => this.list<TaskStatus>(RESOURCE, { share: true });
  getTaskStatus = ({ path }: ById) => this.read<TaskStatus>(pathOf(RESOURCE, path.id));
  postTaskStatus = (creation: Creation<TaskStatus>) => this.create(RESOURCE, creation);
  /**
   * Sent to the resource path itself, unlike a task or a type, so the server finds the id in the
   * body.
   */
  putTaskStatus = (change: Change<TaskStatus>) => this.update<TaskStatus>(RESOURCE, change);
  deleteTaskStatus = ({ path }: ById) => this.remove(pathOf(RESOURCE, path.id));
}
