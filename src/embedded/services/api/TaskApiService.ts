/*
 * Builds the requests for tasks, their linked forms and their summaries. The query of a list
 * arrives with its days already converted to moments by `TaskService`.
 */
import { isObject } from "../../../base/values/isObject";
import type { LinkedForms, StoredTask, TaskQuery, TaskSummary } from "../../records/Task";
import { ApiClient, type ById, type Change, type Creation, pathOf } from "./ApiClient";

const RESOURCE = "/taskevent";

export class TaskApiService extends ApiClient {
  getTasks = ({ query }: { query: TaskQuery }) =>
    this.list<StoredTask>(RESOURCE, { params: query, share: true });
  getTaskById = ({ path }: ById) => this.read<StoredTask>(pathOf(RESOURCE, path.id), true);
  postTask = (creation: Creation<StoredTask>) => this.create(RESOURCE, creation);
  /**
   * The id in the path comes from the body, so the two can't differ.
   */
  putTask = (change: Change<StoredTask>) => this.update<StoredTask>(pathOf(RESOURCE, change.body.id), change);
  deleteTask = ({ path }: ById) => this.remove(pathOf(RESOURCE, path.id));
  /**
   * Has its own check, as the answer is a pair of form lists and no record with an `id`.
   */
  getLinkedFormsByTaskId = ({ path }: ById) =>
    this.api.get<LinkedForms>({ path: `${pathOf(RESOURCE, path.id)}/form`, share: true, accepts: hasForms });
  getTasksSummariesByFormId = ({ query }: { query: { formId: string } }) =>
    this.list<TaskSummary>(`${RESOURCE}/summary`, { params: query });
}

function hasForms(data: unknown): boolean {
  // Only the presence of both keys counts: empty lists pass.
  return isObject(data) && "inputForms" in data && "outputForms" in data;
}
