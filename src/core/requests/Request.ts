import { type Answer, type RequestOptions, send } from "../../base/transfer/http";
import { Account } from "../session/Account";
import { callApi, type Method, type Options, whole } from "./callApi";

/**
 * Requests to the server. An address without a scheme is a path of the API. Each returns the answered JSON, or
 * fails; the user has been told of a failure by then. One that meets the end of the session goes on after the next
 * sign-in.
 */
export const Request = {
  get: <T = unknown>(options: Options | string) => request<T>("GET", options),
  post: <T = unknown>(options: Options | string) => request<T>("POST", options),
  put: <T = unknown>(options: Options | string) => request<T>("PUT", options),
  /** A deletion may be answered with nothing. */
  delete: <T = unknown>(options: Options | string) => request<T>("DELETE", options),

  /** For a request from whose answer nothing is read: an empty one is a success too. */
  async send(method: Method, options: Options | string): Promise<void> {
    await request(method, { ...whole(method, options), mayBeEmpty: true });
  },

  /** The answer as it came, whatever it holds: the caller judges it. */
  raw(options: RequestOptions): Promise<Answer> {
    return Account.whileSignedIn(options, () => send(whole(options.method ?? "GET", options)));
  },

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

function request<T>(method: Method, options: Options | string): Promise<T> {
  const asked = { mayBeEmpty: method === "DELETE", ...whole(method, options) };
  return Account.whileSignedIn(asked, () => callApi<T>(method, asked));
}
