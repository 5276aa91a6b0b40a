import { email, emails, present } from "../../base/records/checks";
import { flag, list, text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { LONGEST_PROSE } from "../../base/text/longest";

/** An e-mail with prints of documents. */
export class Email extends record({
  id: text(undefined, { readOnly: true }),
  from: text(undefined, { checks: [email] }),
  to: list<string>({ checks: [present(), emails] }),
  cc: list<string>({ checks: [emails] }),
  bcc: list<string>({ checks: [emails] }),
  /** The sender gets a blind copy, and nobody else does. */
  bccself: flag(true, { readOnly: true }),
  subject: text(),
  message: text(undefined, { longest: LONGEST_PROSE }),
  /** Of the prints. */
  language: text(),
  /** The pages to print; all when empty. */
  printRangePageIds: list<string>(),
  /** The documents' attachments, to choose from. */
  attachments: list({ readOnly: true }),
}) {}
