import { clock } from "../../base/dates/clock";
import type { ErrorReport } from "../../base/events/raise";
import { getLocalStorageSize } from "../../base/page/getLocalStorageSize";
import { html, trusted } from "../../base/text/html";
import { plainText } from "../../base/text/plainText";
import { RequestError } from "../../base/transfer/http";
import { isSaid } from "../../ui/boxes/messageBox";
import { notice } from "../../ui/boxes/notice";
import { UI } from "../../ui/UI";
import { Account } from "../session/Account";
import { Info } from "../settings/Info";
import { ClientError } from "./ClientError";
import { Errors } from "./ErrorLog";
import { errorMessage } from "./errorMessage";

const OUTDATED =
  "A newer resource exists already.<br>This usually happens when the server response wasn't received or " +
  "another user uploaded first.<br>If the uploaded data is correct, you can ignore this error or delete your " +
  "local copy.";

/** Begins each message about a lost connection. Those that say more go on in a new line. */
export const NO_CONNECTION = "No internet connection.";

/** What the user is told of a failed request, by its status. */
const notices: Record<number, (message: string, about?: string) => void> = {
  0: () => {
    // What says more of it, such as where a document waits to be sent, stays to be read.
    const saysMore = notice.message?.markup.startsWith(`${NO_CONNECTION}<br>`);
    if (!saysMore) UI.ghostMsg(`${NO_CONNECTION} Are you online?`);
  },
  200: () => UI.ghostMsg("The network answered in place of the server. Are you online?"),
  400: (message) => alertOnce("Bad Request", message),
  401: () => {
    UI.ghostMsg("Signed out or wrong credentials.");
    Account.setLoggedout();
  },
  403: (message, about) => alertOnce("Forbidden", message || "Please contact your administrator.", about),
  404: (message) => UI.ghostMsg(isShort(message) ? message : "Resource not found."),
  409: (message, about) => alertOnce("Conflict", isShort(message) ? message : OUTDATED, about),
  410: (message, about) => alertOnce("Not Found", message, about),
  413: () => UI.ghostMsg("Payload too large."),
  423: (message, about) =>
    UI.ghostMsg(named(isShort(message) ? message : "Resource is locked or read-only.", about)),
  429: (message) =>
    message ? alertOnce("Please Wait", message) : UI.ghostMsg("The server is busy. Please try again later."),
  500: (message) => UI.ghostMsg(message || "Internal Error.<br>We will fix this as soon as possible!"),
  502: () => alertOnce("Bad Internet Gateway", "Please check your network."),
};

/** Of these, only the caller needs to know. */
const silent = [422, 503, 504];

/** The one place where failures end: what the user should know is shown, everything else is logged. */
export function handleError(report: ErrorReport): void {
  const message = errorMessage(report);
  const status = report.response?.status ?? -1;
  const notice = noticeFor(status);
  if (notice) notice(message, report.options?.about);
  else if (!silent.includes(status)) Errors.add(clientError(report, message));
}

/** Whether the user has been told of this failure. Work that must not end without a word tells of the others. */
export function wasShown(error: unknown): boolean {
  return error instanceof RequestError && noticeFor(error.status) !== undefined;
}

/** A success that is reported held something else than what was asked for. */
function noticeFor(status: number): (typeof notices)[number] | undefined {
  return notices[status > 200 && status < 300 ? 200 : status];
}

/** A thousand requests of a batch may fail for one reason. */
function alertOnce(title: string, message: string, about?: string): void {
  const text = named(message, about);
  if (!isSaid(title, text)) void UI.alert(title, text);
}

function named(message: string, about?: string): string {
  return about ? html`${about}: ${trusted(message)}` : message;
}

function isShort(message: string): boolean {
  const { length } = plainText(message);
  return length > 10 && length < 150;
}

function clientError(report: ErrorReport, msg: string): ClientError {
  const { sourceClass, sourceMethod, stack, response, options } = report;
  const { version, browserVersion, browserName, os, device, phoneShell } = Info;
  return new ClientError({
    userName: Account.getUser()?.userName ?? "",
    timestamp: new Date(clock.now()).toISOString(),
    msg,
    status: response?.status,
    httpMethod: options?.method,
    url: options?.url ?? report.url,
    sourceClass,
    sourceMethod,
    stack,
    version,
    browserVersion,
    browserName,
    os,
    device,
    phoneShell,
    localStorageSize: getLocalStorageSize(),
  });
}
