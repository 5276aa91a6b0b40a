/** A failed answer of the server, as far as an error report needs it. */
export interface FailedResponse {
  status: number;
  statusText?: string;
  responseText?: string;
  responseBytes?: Uint8Array;
}

/** What is known of a failure when it is reported. */
export interface ErrorReport {
  msg?: string;
  sourceClass?: string;
  sourceMethod?: string;
  url?: string;
  stack?: string;
  response?: FailedResponse;
  options?: { method?: string; url?: string; binary?: boolean; about?: string };
}

type Handler = (report: ErrorReport) => void;

let handle: Handler = (report) => console.error(report.msg ?? report.response ?? report);

/** Reports a failure. It never interrupts: whoever raises goes on with the next step. */
export function raise(report: ErrorReport): void {
  handle(report);
}

/** Puts the application's one error handler in place; returns the one before. */
export function handleErrorsWith(handler: Handler): Handler {
  const before = handle;
  handle = handler;
  return before;
}
