import { type RequestOptions, sendForJson } from "../../base/transfer/http";
import { Config } from "../settings/Config";

export type Method = NonNullable<RequestOptions["method"]>;
export type Options = Omit<RequestOptions, "method">;

/** A request for which nobody needs to be signed in, such as the sign-in itself. All others are a `Request`. */
export function callApi<T = unknown>(method: Method, options: Options | string): Promise<T> {
  return sendForJson(whole(method, options)) as Promise<T>;
}

/** An address without a scheme is a path of the API. */
export function whole(method: Method, options: Options | string): RequestOptions {
  const given = typeof options === "string" ? { url: options } : options;
  return { ...given, url: addressOf(given.url), method };
}

/** Addresses of files begin with a slash: they lie on the API's host, and name the whole path. */
function addressOf(url: string): string {
  if (url.startsWith("/")) return new URL(url, Config.apiUrl).href;
  const hasScheme = /^[a-z][a-z0-9+.-]*:/i.test(url);
  return hasScheme ? url : Config.apiUrl + url;
}
