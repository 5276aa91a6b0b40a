import { type Answer, type RequestOptions, send, sendForJson } from "../../base/transfer/http";
import { Config } from "../settings/Config";

type Method = NonNullable<RequestOptions["method"]>;
type Options = Omit<RequestOptions, "method">;

/**
 * Requests to the server. An address without a scheme is a path of the API. Each returns the answered JSON, or
 * fails; the user has been told of a failure by then.
 */
export const Request = {
  get: <T = unknown>(options: Options | string) => request<T>("GET", options),
  post: <T = unknown>(options: Options | string) => request<T>("POST", options),
  put: <T = unknown>(options: Options | string) => request<T>("PUT", options),
  /** A deletion may be answered with nothing. */
  delete: <T = unknown>(options: Options | string) => request<T>("DELETE", options),

  /** For a request from whose answer nothing is read: an empty one is a success too. */
  async send(method: Method, options: Options | string): Promise<void> {
    await sendForJson({ ...whole(method, options), mayBeEmpty: true });
  },

  /** The answer as it came, whatever it holds: the caller judges it. */
  raw(options: RequestOptions): Promise<Answer> {
    return send(whole(options.method ?? "GET", options));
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
  return sendForJson({ mayBeEmpty: method === "DELETE", ...whole(method, options) }) as Promise<T>;
}

function whole(method: Method, options: Options | string): RequestOptions {
  const given = typeof options === "string" ? { url: options } : options;
  return { ...given, url: addressOf(given.url), method };
}

/** Addresses of files begin with a slash: they lie on the API's host, and name the whole path. */
function addressOf(url: string): string {
  if (url.startsWith("/")) return new URL(url, Config.apiUrl).href;
  const hasScheme = /^[a-z][a-z0-9+.-]*:/i.test(url);
  return hasScheme ? url : Config.apiUrl + url;
}
