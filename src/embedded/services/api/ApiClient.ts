import type { FetchApiService } from "../FetchApiService";

/** Addresses one record. */
export interface ById {
  path: { id: string };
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

  /** Succeeds only with an answer that names the stored record. */
  protected write<T>(method: "POST" | "PUT", path: string, data: object) {
    return this.api.request<T>(method, { path, data, accepts: hasId });
  }

  protected remove(path: string) {
    return this.api.delete<undefined>({ path, responseType: "none" });
  }

  protected csv(path: string) {
    return this.api.get<string>({ path, responseType: "text", accepts: isNoWebPage });
  }
}

/** The path of one record of a resource. */
export function pathOf(resource: string, id: string): string {
  return `${resource}/${encodeURIComponent(id)}`;
}

function hasId(data: unknown): boolean {
  return typeof data === "object" && data !== null && "id" in data;
}

function isNoWebPage(_text: unknown, headers: Headers): boolean {
  return !headers.get("Content-Type")?.includes("html");
}
