import { flag, text } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** One job of an import. */
export class ImportLog extends record({
  /** Only while the job runs. */
  sessionId: text(),
  isCancelled: flag(),
  user: text(),
  timestamp: text(),
  /** How the job has ended, in one or more lines. */
  msg: text(),
}) {}
