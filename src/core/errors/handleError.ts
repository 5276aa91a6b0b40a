import { clock } from "../../base/dates/clock";
import type { ErrorReport } from "../../base/events/raise";
import { getLocalStorageSize } from "../../base/page/getLocalStorageSize";
import { UI } from "../../ui/UI";
import { Account } from "../session/Account";
import { Info } from "../settings/Info";
import { ClientError } from "./ClientError";
import { Errors } from "./ErrorLog";
import { errorMessage } from "./errorMessage";

const outdated =
  "A newer resource exists already.<br>This usually happens when the server response wasn't received or " +
  "another user uploaded first.<br>If the uploaded data is correct, you can ignore this error or delete your " +
  "local copy.";

/** What the user is told of a failed request, by its status. Of some, only the caller needs to know. */
const notices: Record<number, (message: string) => void> = {
  0: () => UI.ghostMsg("No internet connection. Are you online?"),
  400: (message) => UI.alert("Bad Request", message),
  401: () => {
    UI.ghostMsg("Signed out or wrong credentials.");
    Account.setLoggedout();
  },
  403: (message) => UI.alert("Forbidden", message || "Please contact your administrator."),
  404: (message) => UI.ghostMsg(isShort(message) ? message : "Resource not found."),
  409: (message) => UI.alert("Conflict", isShort(message) ? message : outdated),
  413: () => UI.ghostMsg("Payload too large."),
  422: () => {},
  423: () => UI.ghostMsg("Resource is locked or read-only."),
  500: (message) => UI.ghostMsg(message || "Internal Error.<br>We will fix this as soon as possible!"),
  502: () => UI.alert("Bad Internet Gateway", "Please check your network."),
  503: () => {},
  504: () => {},
};

/** The one place where failures end: what the user should know is shown, everything else is logged. */
export function handleError(report: ErrorReport): void {
  const message = errorMessage(report);
  const status = report.response?.status;
  if (status !== undefined && status in notices) notices[status](message);
  else Errors.add(clientError(report, message));
}

function isShort(message: string): boolean {
  return message.length > 10 && message.length < 150;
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
