import { type ErrorReport, raise } from "../../base/events/raise";
import { RequestError } from "../../base/transfer/http";
import { failedResponseOf } from "./failedResponseOf";

/** Reports the page's script errors, and every rejection that nobody handled. */
export function watchPage(page: Window = window): void {
  page.addEventListener("error", (event) => {
    keepQuiet(event);
    if (event.message?.startsWith("ResizeObserver loop")) return; // sizes that it tells of a frame later
    const column = event.colno ? ` Col: ${event.colno}` : "";
    raise({
      msg: `${event.message} Line: ${event.lineno}${column}`,
      url: event.filename,
      stack: event.error?.stack ?? "",
    });
  });
  page.addEventListener("unhandledrejection", (event) => {
    keepQuiet(event);
    const report = reportOf(event.reason);
    if (report) raise(report);
  });
}

/** Nothing for what has been reported already, or has no reason: the user turned back. */
function reportOf(reason: unknown): ErrorReport | undefined {
  if (!reason || reason instanceof RequestError) return undefined;
  const response = failedResponseOf(reason);
  if (response) return { response };
  if (reason instanceof Error) return { msg: reason.message || reason.name, stack: reason.stack };
  return typeof reason === "object" ? reason : { msg: String(reason) };
}

/** The browser's own report would only repeat ours; while developing, it is welcome. */
function keepQuiet(event: Event): void {
  if (!import.meta.env.DEV) event.preventDefault();
}
