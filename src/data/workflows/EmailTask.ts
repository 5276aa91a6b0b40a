import { flag, list, text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { LONGEST_PROSE } from "../../base/text/longest";
import { AbstractTrigger, recipients, workflowStorage } from "./TaskBase";

/** Sends an e-mail. Each list of addresses has one of data keys beside it, under which documents name more. */
export class EmailTask extends record(
  {
    ...recipients,
    to: list<string>(),
    toKeys: list<string>(),
    cc: list<string>(),
    ccKeys: list<string>(),
    replyTo: list<string>(),
    replyToKeys: list<string>(),
    /** May hold {title}, {template}, {user}, {owners}, {authorized} and {link}, as may the message, which is markup. */
    subject: text(),
    message: text(undefined, { longest: LONGEST_PROSE }),
    attachPdfPrint: flag(false),
    attachAll: flag(false),
    pdfPrintRangePageIds: list<string>(),
    /** "Create Child" counts for children of these templates only; for all when empty. */
    childTemplateIds: list<string>(),
  },
  {},
  AbstractTrigger,
) {
  static storage(): RestStorage<EmailTask> {
    return workflowStorage("task/email/");
  }
}
