import { clock } from "../../src/base/dates/clock.ts";
import type { UserIdentity } from "../../src/base/transfer/chatProtocol.ts";
import { Refusal } from "../base/Refusal.ts";
import type { ChatAccess } from "../forms/ChatAccess.ts";
import { timeOfNews } from "../forms/notify.ts";
import { type Channel, copyKey, type Message, markerId, memberKey } from "../records/Channel.ts";
import { laterThan } from "../store/laterThan.ts";
import { newId } from "../store/newId.ts";
import type { ChatHub } from "./ChatHub.ts";
import { authored } from "./ChatViews.ts";

interface SentMessage {
  body: string;
  /** The author's copy comes again when its answer was lost, and its text may have been changed. */
  copyId?: string;
  sentAt?: number;
  replyToMessageId?: string;
}

const PREVIEW_LENGTH = 120;
const previewOf = (body: string) => body.slice(0, PREVIEW_LENGTH);

/** Stores messages and read markers, in the name of one caller. */
export class MessageWriter {
  constructor(
    readonly access: ChatAccess,
    readonly hub: ChatHub,
    /** Examples are written as if in the past. */
    readonly present: () => number = clock.now,
  ) {}

  send(channel: Channel, { body, copyId, sentAt = 0, replyToMessageId }: SentMessage): Message {
    const { store, caller } = this.access;
    const { channelId } = channel;
    this.access.mustReply(channel);
    if (replyToMessageId) this.get(channel, replyToMessageId);
    const earlier = copyId && store.messages.last("copy", copyKey(caller, copyId));
    // An attempt that was held up on the line must not undo the one that overtook it.
    if (earlier && sentAt < (earlier.sentAt ?? 0)) return earlier;
    if (earlier && earlier.body === body) return store.messages.change(earlier, { sentAt });
    if (earlier && this.#isUnseen(channel, earlier)) return this.#correct(channel, earlier, { body, sentAt });

    // Clients order messages by their times, so no two of a channel have the same.
    const createdAt = laterThan(channel.lastActivity, this.present());
    const message = store.messages.put({
      messageId: newId(),
      channelId,
      tenantId: caller.tenantId,
      userId: caller.userId,
      body,
      replyToMessageId: replyToMessageId || null,
      attachments: [],
      createdAt,
      copyId,
      sentAt,
    });
    const hadReadAll = this.#hasReadAll(channel, caller);
    store.channels.change(channel, { latestMessageId: message.messageId, lastActivity: createdAt });
    this.hub.tellMembers(channel, "ReceiveMessage", authored(store, message));
    this.#notifyAbsent(channel, message);
    // An answer to the first of many messages doesn't mean that the others were seen.
    if (hadReadAll) this.markSeen(channel, message);
    return message;
  }

  /** Whoever has seen a text, or has written after it, goes by what it said: a changed one is news to them. */
  #isUnseen(channel: Channel, { messageId }: Message): boolean {
    const own = markerId(channel, this.access.caller);
    const markers = this.access.store.readMarkers.by("message", messageId);
    return channel.latestMessageId === messageId && markers.every((marker) => marker.markerId === own);
  }

  #correct(channel: Channel, message: Message, changes: Pick<Message, "body" | "sentAt">): Message {
    const { store } = this.access;
    const { body } = changes;
    const corrected = store.messages.change(message, changes);
    for (const news of store.notifications.by("message", message.messageId))
      store.notifications.change(news, {
        text: news.text.slice(0, -previewOf(message.body).length) + previewOf(body),
        lastChange: timeOfNews(store, news.userId),
      });
    this.hub.tellMembers(channel, "ReceiveMessage", authored(store, corrected));
    return corrected;
  }

  get({ channelId }: Channel, messageId: string): Message {
    const message = this.access.store.messages.get(messageId);
    if (message?.channelId !== channelId) throw new Refusal(404, "This message doesn't exist.");
    return message;
  }

  /** A marker never moves backwards. */
  markSeen(channel: Channel, { messageId, createdAt }: Message): void {
    const { store, caller } = this.access;
    const id = markerId(channel, caller);
    const readBefore = store.readMarkers.get(id)?.createdAt;
    if (readBefore && readBefore >= createdAt) return;
    store.readMarkers.put({ markerId: id, messageId, createdAt });
    this.#markNoticeRead(channel, readBefore);
    this.hub.tellUser(caller, "ReceiveLastSeenMessageUpdated", { channelId: channel.channelId, messageId });
  }

  /** Only the first message after what was read has a notice. */
  #markNoticeRead({ channelId }: Channel, readBefore: string | undefined): void {
    const { store, caller } = this.access;
    const [first] = store.messages.by("channel", channelId, { after: readBefore, limit: 1 });
    for (const notice of store.notifications.by("message", first.messageId))
      if (memberKey(notice) === memberKey(caller))
        store.notifications.change(notice, { status: 1, lastChange: timeOfNews(store, caller.userId) });
  }

  #hasReadAll(channel: Channel, reader: UserIdentity): boolean {
    const marker = this.access.store.readMarkers.get(markerId(channel, reader));
    return marker?.messageId === channel.latestMessageId;
  }

  /** Members who are away find the first unread message about a document in their inbox. */
  #notifyAbsent(channel: Channel, { messageId, body, createdAt }: Message): void {
    const { store, caller } = this.access;
    const topic = channel.topics.find(({ topicType }) => topicType === "form");
    const form = topic && store.forms.get(topic.topicId);
    if (!form) return;
    for (const member of channel.members) {
      if (
        !this.#hasReadAll(channel, member) ||
        member.userId === caller.userId ||
        this.hub.isListening(member)
      )
        continue;
      if (!this.access.of(member)?.hears(channel)) continue;
      store.notifications.put({
        ...member,
        notificationId: newId(),
        status: 0,
        text: `${form.content.title}<br>${caller.user.name}: ${previewOf(body)}`,
        formIds: [form.formId],
        messageId,
        deleted: false,
        lastChange: timeOfNews(store, member.userId, Date.parse(createdAt)),
      });
    }
  }
}
