import { flag, int, list, text } from "../../base/records/fields";
import { record } from "../../base/records/record";

/** A notice from the server to the user. */
export class Notification extends record(
  {
    /** Also says when the notice was made. */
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
    /** The channel in which that message stands. */
    channelId: text(),
  },
  { id: "notificationId", undeclared: "keep" },
) {}
