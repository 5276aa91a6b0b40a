import { type Answer, decodeJson, RequestError, type RequestOptions, send } from "../../base/transfer/http";
import { Config } from "../settings/Config";

type Method = NonNullable<RequestOptions["method"]>;
type Options = Omit<RequestOptions, "method">;

/** Requests to the server. An address without a scheme is a path of the API. */
export const Request = {
  get: <T = unknown>(options: Options | string) => request<T>("GET", options),
  post: <T = unknown>(options: Options | string) => request<T>("POST", options),
  put: <T = unknown>(options: Options | string) => request<T>("PUT", options),
  delete: <T = unknown>(options: Options | string) => request<T>("DELETE", options),

  /** Sends all requests at once. Answers how each of them ended, in their order; `eachEnded` runs after every one. */
  batch<T = unknown>(
    requests: readonly RequestOptions[],
    eachEnded?: () => void,
  ): Promise<PromiseSettledResult<T>[]> {
    return Promise.allSettled(
      requests.map(({ method = "GET", ...options }) => request<T>(method, options).finally(eachEnded)),
    );
  },
};

/** Answers the parsed body of a JSON answer, else the answer itself. A failure has been reported already. */
async function request<T>(method: Method, options: Options | string): Promise<T> {
  const given = typeof options === "string" ? { url: options } : options;
  const whole: RequestOptions = { ...given, url: addressOf(given.url), method };
  return readBody(await send(whole), whole) as T;
}

function addressOf(url: string): string {
  return /^[a-z][a-z0-9+.-]*:/i.test(url) ? url : Config.apiUrl + url;
}

function readBody(answer: Answer, options: RequestOptions): unknown {
  if (!answer.responseText || !answer.contentType.includes("application/json")) return answer;
  const body = decodeJson(answer.responseText);
  // Not an answer with nothing in it: a caller might take that for an empty list, and delete what it has.
  if (body === undefined) throw new RequestError(answer, options);
  return body;
}
