import { date, list, text, value } from "../../base/records/fields";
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
    attachments: list(),
  },
  { id: "messageId" },
) {}
