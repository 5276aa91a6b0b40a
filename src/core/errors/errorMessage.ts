import type { ErrorReport, FailedResponse } from "../../base/events/raise";
import { html } from "../../base/text/html";
import { decodeJson } from "../../base/transfer/http";

type Members = Record<string, unknown>;

/** What a report has to say to the user, as markup. Empty when there is nothing. */
export function errorMessage({ msg, response }: ErrorReport): string {
  const text = msg || (response && textOf(response));
  return html`${String(text ?? "").split(/[\r\n]+/)}`;
}

function textOf(response: FailedResponse): unknown {
  const text = response.responseBytes ? bytesToText(response.responseBytes) : response.responseText;
  const body = decodeJson(text ?? "", true);
  if (body === undefined) return text || response.statusText;
  if (!isMembers(body)) return body;
  const problems = body.errors ?? body.ModelState;
  if (!isMembers(problems)) return body.title ?? body.message ?? body.Message;
  const lists = Object.values(problems);
  return lists.every(Array.isArray) ? lists.map((list) => `${list.join("\n")}\n`).join("") : text;
}

function isMembers(value: unknown): value is Members {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

function bytesToText(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => String.fromCharCode(byte)).join("");
}
