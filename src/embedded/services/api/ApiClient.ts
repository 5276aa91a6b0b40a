import type { Answer } from "../../../base/transfer/http";
import { changesBetween } from "../../../base/values/applyChange";
import { isObject } from "../../../base/values/isObject";
import type { New } from "../../records/taskSettings";
import type { FetchApiService } from "../FetchApiService";

/** Addresses one record. */
export interface ById {
  path: { id: string };
}

/** A changed record, and the state that its user has changed. A record of one value needs none. */
export interface Change<T> {
  body: T;
  before?: T;
}

/** A new record, and the key of the editor that makes it: whatever is changed before it is sent again, it is made once. */
export interface Creation<T> {
  body: New<T>;
  key: string;
}

/** The requests for one resource of the server. */
export abstract class ApiClient {
  constructor(protected readonly api: FetchApiService) {}

  protected list<T>(path: string, options: { share?: boolean; params?: object } = {}) {
    return this.api.get<T[]>({ path, ...options, params: { ...options.params }, accepts: Array.isArray });
  }

  protected read<T>(path: string, share = false) {
    return this.api.get<T>({ path, share, accepts: hasId });
  }

  protected create<T>(path: string, { body, key }: Creation<T>) {
    return this.api.post<T>({ path, data: body, once: key, accepts: hasId });
  }

  protected update<T>(path: string, change: Change<object>) {
    return this.api.put<T>({ path, data: dataOf(change), accepts: hasId });
  }

  protected async remove(path: string): Promise<void> {
    await this.api.delete({ path, responseType: "none", mayBeGone: true });
  }

  protected csv(path: string) {
    return this.api.get<string>({ path, responseType: "text", accepts: isNoWebPage });
  }
}

/** The whole record, with what its user has changed in it: what others have changed since stays theirs. */
export function dataOf({ body, before }: Change<object>): object {
  return { ...body, changedFrom: before && changesBetween(before, body) };
}

/** The path of one record of a resource. */
export function pathOf(resource: string, id: string): string {
  return `${resource}/${encodeURIComponent(id)}`;
}

function hasId(data: unknown): boolean {
  return isObject(data) && "id" in data;
}

function isNoWebPage(_text: unknown, { contentType }: Answer): boolean {
  return !contentType.includes("html");
}
