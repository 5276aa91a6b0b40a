import { encodeParams } from "../../base/transfer/http";
import { isBlank } from "../../base/values/isEmpty";
import { deployment } from "../../core/settings/deployment";
import type { Environment } from "../environment";
import { selectCurrentUser } from "../store/selectors";
import { store } from "../store/store";
import { ApiError } from "./ApiError";

type Method = "GET" | "POST" | "PUT" | "DELETE";

export interface ApiRequest {
  /** Below the server's base address, with its first slash. */
  path: string;
  /** A list repeats its parameter; empty ones are left out. */
  params?: Record<string, unknown>;
  data?: unknown;
  headers?: Record<string, string>;
  /** How the answer is read; "json" when not given. */
  responseType?: keyof typeof readers;
  /** Whether the answer is what was asked for. A network may answer with a page of its own, and status 200. */
  accepts?: (data: unknown, headers: Headers) => boolean;
  /** Joins the same request that is still on its way, unless something was written or the store reset since. */
  share?: boolean;
  /** Doesn't wait for the anti-forgery token. */
  skipXsrf?: boolean;
  priority?: RequestPriority;
}

export interface ApiAnswer<T> {
  data: T;
  headers: Headers;
  status: number;
}

const readers = {
  json: (response: Response) => response.json(),
  text: (response: Response) => response.text(),
  blob: (response: Response) => response.blob(),
  arrayBuffer: (response: Response) => response.arrayBuffer(),
  formData: (response: Response) => response.formData(),
  stream: async (response: Response) => response.body,
  none: async (response: Response) => {
    const text = await response.text();
    if (text.trim()) JSON.parse(text); // throws for a web page, which the server would not have sent
  },
};

/** The one way from the embedded pages to the server. It holds the anti-forgery token for both layers. */
export class FetchApiService {
  readonly #appInfo: { version: string };
  readonly #environment: Environment;
  readonly #shared = new Map<string, Promise<Response>>();
  #token: Promise<string> | undefined;

  constructor(appInfo: { version: string }, environment: Environment) {
    this.#appInfo = appInfo;
    this.#environment = environment;
  }

  get = <T>(request: ApiRequest) => this.request<T>("GET", request);
  post = <T>(request: ApiRequest) => this.request<T>("POST", request);
  put = <T>(request: ApiRequest) => this.request<T>("PUT", request);
  delete = <T>(request: ApiRequest) => this.request<T>("DELETE", request);

  /** Fails with an `ApiError`. Showing it is the caller's business, or that of the main layer's error handler. */
  async request<T>(method: Method, request: ApiRequest): Promise<ApiAnswer<T>> {
    const response = await this.#roundTrip(method, request);
    if (!response.ok) throw await refusal(response);
    const read = readers[request.responseType ?? "json"];
    const data = (await read(response).catch(failWithoutAnswer)) as T;
    if (request.accepts?.(data, response.headers) === false)
      failWithoutAnswer(new Error("The answer is not the server's."));
    return { data, headers: response.headers, status: response.status };
  }

  addQueryParams(path: string, params: Record<string, unknown> = {}): string {
    const given = Object.entries(params).filter(([, value]) => value !== "" && value !== null);
    const query = encodeParams(Object.fromEntries(given));
    return query ? `${path.replace(/\?$/, "")}?${query}` : path;
  }

  /** The token that requests must carry. It is asked for once, however many wait for it, or anew by force. */
  ensureXsrfToken(force = false): Promise<string> {
    if (this.#token && !force) return this.#token;
    const token = this.#requestToken();
    this.#token = token;
    token.catch(() => {
      if (this.#token === token) this.unsetXsrfToken(); // the next request asks again
    });
    return token;
  }

  unsetXsrfToken(): void {
    this.#token = undefined;
  }

  async #requestToken(): Promise<string> {
    const path = "/account/xsrf";
    const answer = await this.get<string>({ path, responseType: "text", priority: "high", skipXsrf: true });
    // A page about the server's maintenance is none, and no header could hold it.
    if (/[\s<]/.test(answer.data.trim())) failWithoutAnswer(new Error("No token came."));
    return answer.data;
  }

  /** Whoever joins a request reads a copy of its answer. */
  async #roundTrip(method: Method, request: ApiRequest): Promise<Response> {
    const path = this.addQueryParams(request.path, request.params);
    if (!request.share) {
      const answer = this.#send(method, path, request);
      return method === "GET" ? answer : answer.finally(() => this.#shared.clear());
    }

    const key = `${store.currentUser.resets}:${method}:${path}`;
    const running = this.#shared.get(key) ?? this.#send(method, path, request);
    this.#shared.set(key, running);
    try {
      return (await running).clone();
    } finally {
      if (this.#shared.get(key) === running) this.#shared.delete(key);
    }
  }

  async #send(
    method: Method,
    path: string,
    { skipXsrf, priority, data, headers }: ApiRequest,
  ): Promise<Response> {
    const token = skipXsrf ? undefined : await this.ensureXsrfToken();
    return fetch(this.#addressOf(path), {
      method,
      headers: this.#headersFor(headers, token),
      body: isBlank(data) ? undefined : JSON.stringify(data),
      credentials: "include",
      priority: priority ?? "auto",
    }).catch(failWithoutAnswer);
  }

  #addressOf(path: string): string {
    return `${this.#environment.API_URL}/${path}`.replace(/([^:])\/{2,}/g, "$1/");
  }

  #headersFor(own: Record<string, string> | undefined, token: string | undefined): Headers {
    const headers = new Headers(own);
    if (token) headers.set("X-XSRF-Token", token);
    if (!headers.has("Content-Type")) headers.set("Content-Type", "application/json");
    const { tenantId, partnerId } = selectCurrentUser(store) ?? {};
    if (tenantId) headers.set("X-App-Tenant", tenantId);
    if (partnerId) headers.set("X-App-Partner", partnerId);
    headers.set("X-App-Version", this.#appInfo.version);
    return headers;
  }
}

async function refusal(response: Response): Promise<ApiError> {
  const { status, statusText, url } = response;
  const context = await response.text().catch(failWithoutAnswer);
  const responseText = textForUsers(context);
  return new ApiError("HTTP_ERROR", `${status}: ${statusText}`, {
    status,
    statusText,
    url,
    context,
    responseText,
  });
}

function textForUsers(body: string): string {
  try {
    const message = JSON.parse(body)?.message;
    if (typeof message === "string") return message;
  } catch {
    return body;
  }
  const { supportEmail } = deployment;
  return `Internal Error.${supportEmail && ` Please contact ${supportEmail}`}`;
}

function failWithoutAnswer(cause: unknown): never {
  const message = cause instanceof Error ? cause.message : String(cause);
  throw new ApiError("RESPONSE_ERROR", message, { status: 0, cause });
}
