import { date, int, list, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";

export class Message extends record(
  {
    /** None until the server has stored the message. */
    messageId: text(),
    channelId: text(""),
    userId: text(""),
    body: text(""),
    replyToMessageId: value<string | null>(null),
    createdAt: date(),
    /** Names the author's copy, which is one message, however often it is sent. */
    copyId: text(),
    /** Grows with each attempt to send it. */
    sentAt: int(),
    attachments: list(),
  },
  { id: "messageId" },
) {}
