import { raise } from "../../base/events/raise";
import { reportFailure } from "../../base/events/reportFailure";

/** Reports the page's script errors, and every rejection that nobody handled. */
export function watchPage(page: Window = window): void {
  page.addEventListener("error", (event) => {
    keepQuiet(event);
    if (event.message?.startsWith("ResizeObserver loop")) return; // such sizes are reported a frame later
    const column = event.colno ? ` Col: ${event.colno}` : "";
    raise({
      msg: `${event.message} Line: ${event.lineno}${column}`,
      url: event.filename,
      stack: event.error?.stack ?? "",
    });
  });
  page.addEventListener("unhandledrejection", (event) => {
    keepQuiet(event);
    const { reason } = event;
    if (!reason || reason instanceof Error) reportFailure(reason);
    else raise(typeof reason === "object" ? reason : { msg: String(reason) });
  });
}

/** The browser's own report would only repeat ours; while developing, it is welcome. */
function keepQuiet(event: Event): void {
  if (!import.meta.env.DEV) event.preventDefault();
}
