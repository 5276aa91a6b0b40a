import {
  type Answer,
  encodeParams,
  failure,
  type RequestOptions,
  readJson,
  send,
  sendAndRead,
} from "../../base/transfer/http";
import { isBlank } from "../../base/values/isEmpty";
import { Account } from "../../core/session/Account";
import { antiForgeryToken } from "../../core/session/AntiForgeryToken";
import { Config } from "../../core/settings/Config";
import { store } from "../store/store";

type Method = NonNullable<RequestOptions["method"]>;

export interface ApiRequest
  extends Pick<RequestOptions, "mayBeGone" | "accepts" | "once" | "headers" | "priority"> {
  /** Below the server's base address, with its first slash. */
  path: string;
  /** A list repeats its parameter; empty ones are left out. */
  params?: Record<string, unknown>;
  data?: unknown;
  /** How the answer is read; "json" when not given. */
  responseType?: keyof typeof readers;
  /** Joins the same request that is still on its way, unless something was written or the store reset since. */
  share?: boolean;
  /** Doesn't wait for the anti-forgery token. */
  skipXsrf?: boolean;
}

export interface ApiAnswer<T> {
  data: T;
  headers: Headers;
  status: number;
}

const readers = {
  json: readJson,
  none: readJson,
  text: readText,
  blob: (answer: Answer) => responseOf(answer).blob(),
  arrayBuffer: (answer: Answer) => responseOf(answer).arrayBuffer(),
  formData: (answer: Answer) => responseOf(answer).formData(),
  stream: (answer: Answer) => responseOf(answer).body,
};

/** The way from the embedded pages to the server: the application's client, for pages that handle failures themselves. */
export class FetchApiService {
  readonly #shared = new Map<string, Promise<Answer>>();

  get = <T>(request: ApiRequest) => this.request<T>("GET", request);
  post = <T>(request: ApiRequest) => this.request<T>("POST", request);
  put = <T>(request: ApiRequest) => this.request<T>("PUT", request);
  delete = <T>(request: ApiRequest) => this.request<T>("DELETE", request);

  /**
   * Fails with a `RequestError`. One that nobody handles is reported in the end. What meets the end of the session goes on
   * after the next sign-in.
   */
  async request<T>(method: Method, request: ApiRequest): Promise<ApiAnswer<T>> {
    const { path, params, data, responseType = "json", share, skipXsrf, ...passedOn } = request;
    const options: RequestOptions = {
      ...passedOn,
      method,
      url: addressOf(this.addQueryParams(path, params)),
      jsonData: isBlank(data) ? undefined : data,
      binary: !["json", "none", "text"].includes(responseType),
      mayBeEmpty: responseType === "none",
      disableCaching: false,
      leftToCaller: true,
    };
    const read = async (answer: Answer) => {
      const { headers, status } = answer;
      return { data: (await readers[responseType](answer, options)) as T, headers, status };
    };
    return Account.whileSignedIn(options, async () => {
      if (share) return read(await this.#join(options, skipXsrf));

      if (!skipXsrf) await this.ensureXsrfToken();
      const ended = sendAndRead(options, read);
      return method === "GET" ? ended : ended.finally(() => this.#shared.clear());
    });
  }

  addQueryParams(path: string, params: Record<string, unknown> = {}): string {
    const given = Object.entries(params).filter(([, value]) => value !== "" && value !== null);
    const query = encodeParams(Object.fromEntries(given));
    return query ? `${path.replace(/\?$/, "")}?${query}` : path;
  }

  /** The token that requests must carry. It is fetched once, however many wait for it, or anew by force. */
  ensureXsrfToken(force = false): Promise<string> {
    return antiForgeryToken.ensure({ fresh: force });
  }

  unsetXsrfToken(): void {
    antiForgeryToken.drop();
  }

  /** Everybody who joins a request reads its answer anew, and so has a copy. */
  async #join(options: RequestOptions, skipXsrf?: boolean): Promise<Answer> {
    const key = `${store.currentUser.resets}:${options.method}:${options.url}`;
    const start = async () => {
      if (!skipXsrf) await this.ensureXsrfToken();
      return send(options);
    };
    const running = this.#shared.get(key) ?? start();
    this.#shared.set(key, running);
    try {
      return await running;
    } finally {
      if (this.#shared.get(key) === running) this.#shared.delete(key);
    }
  }
}

function addressOf(path: string): string {
  return `${Config.apiUrl}/${path}`.replace(/([^:])\/{2,}/g, "$1/");
}

function readText(answer: Answer, options: RequestOptions): string {
  if (options.accepts?.(answer.responseText, answer) === false) throw failure(answer, options);
  return answer.responseText;
}

function responseOf({ responseBytes, headers }: Answer): Response {
  return new Response(responseBytes, { headers });
}
