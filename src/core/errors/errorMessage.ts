import type { ErrorReport, FailedResponse } from "../../base/events/raise";
import { html } from "../../base/text/html";
import { decodeJson } from "../../base/transfer/http";
import { isObject } from "../../base/values/isObject";

/** What a report has to say to the user, as markup. Empty when there is nothing. */
export function errorMessage({ msg, response }: ErrorReport): string {
  const text = msg || (response && reasonIn(response));
  return html`${String(text ?? "").split(/[\r\n]+/)}`;
}

/** What a failed answer gives as its reason: a text, unless the server has sent something else. */
export function reasonIn(response: FailedResponse): unknown {
  const text = response.responseBytes ? bytesToText(response.responseBytes) : response.responseText;
  const body = decodeJson(text ?? "", true);
  if (body === undefined) return text || response.statusText;
  if (!isObject(body)) return body;
  const problems = body.errors ?? body.ModelState;
  if (!isObject(problems)) return body.title ?? body.message ?? body.Message;
  const lists = Object.values(problems);
  return lists.every(Array.isArray) ? lists.map((list) => `${list.join("\n")}\n`).join("") : text;
}

function bytesToText(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => String.fromCharCode(byte)).join("");
}
