import { isObject } from "../../../base/values/isObject";
import type { LinkedForms, StoredTask, TaskQuery, TaskSummary } from "../../records/Task";
import type { New } from "../../records/taskSettings";
import { ApiClient, type ById, pathOf } from "./ApiClient";

const resource = "/taskevent";

export class TaskApiService extends ApiClient {
  getTasks = ({ query }: { query: TaskQuery }) =>
    this.list<StoredTask>(resource, { params: query, share: true });
  getTaskById = ({ path }: ById) => this.read<StoredTask>(pathOf(resource, path.id), true);
  postTask = ({ body }: { body: New<StoredTask> }) => this.create<StoredTask>(resource, body);
  putTask = ({ body }: { body: StoredTask }) => this.update<StoredTask>(pathOf(resource, body.id), body);
  deleteTask = ({ path }: ById) => this.remove(pathOf(resource, path.id));
  getLinkedFormsByTaskId = ({ path }: ById) =>
    this.api.get<LinkedForms>({ path: `${pathOf(resource, path.id)}/form`, share: true, accepts: hasForms });
  getTasksSummariesByFormId = ({ query }: { query: { formId: string } }) =>
    this.list<TaskSummary>(`${resource}/summary`, { params: query });
}

function hasForms(data: unknown): boolean {
  return isObject(data) && "inputForms" in data && "outputForms" in data;
}
