import { flag, int, list, text } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** Something that the server tells the user. */
export class Notification extends record(
  {
    /** Tells when it was made, too. */
    notificationId: text(),
    deleted: flag(),
    lastChange: text(),
    action: text(),
    /** 0 unread, 1 read. */
    status: int(),
    /** Lines with "<br>" between them. */
    text: text(),
    /** The documents that it is about. */
    formIds: list<string>(),
    eventIds: list<string>(),
    /** The chat message that it is about. */
    messageId: text(),
  },
  { id: "notificationId", undeclared: "keep" },
) {}
