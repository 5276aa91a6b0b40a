import { action, compareShallow, computed, observable } from "mobx";
import { observer } from "mobx-react-lite";
import { useMemo } from "react";
import { reportFailure } from "../../../base/events/reportFailure";
import { GridModel } from "../../../ui/grid/GridModel";
import { RowSelection } from "../../../ui/grid/selection/RowSelection";
import type { ChatViewModel } from "../../bridges/ChatViewModel";
import type { UserChannel } from "../../records/Channel";
import type { Message } from "../../records/Message";
import { MessageBubble } from "../markup/MessageBubble";
import { placeInRun } from "../markup/placeInRun";
import { ChannelMessages } from "./ChannelMessages";

/** The rows of a conversation: where they are scrolled to, and how far they count as read. */
export class MessageList {
  readonly grid: GridModel<Message>;
  readonly #messages: ChannelMessages;
  @observable accessor highlightedId: string | undefined;
  @observable accessor isLoadingOlder = false;
  /** The end was in view when the user last scrolled: new messages may move the list. */
  followsEnd = true;
  /** The message that the chat was opened on, once the list has been scrolled to it. */
  #reached: Message | undefined;
  /** The latest message when the list was last scrolled for one. */
  #latest: Message | undefined;
  /** The ids of the messages that have been on screen. */
  readonly #seen = new Set<string>();

  constructor(
    readonly userChannel: UserChannel,
    readonly chat: ChatViewModel,
    until: AbortSignal,
  ) {
    this.#messages = new ChannelMessages(userChannel.channelId, chat.messageStore, until);
    this.grid = new GridModel({
      source: this,
      selection: new RowSelection({ mode: "none" }),
      columns: [
        {
          dataIndex: "body",
          flex: 1,
          render: (_body, message) => <MessageRow list={this} message={message} />,
        },
      ],
      rowClass: (message) =>
        message.messageId === this.highlightedId ? "vexo-chat-highlight-msg" : undefined,
      rowHeight: "auto",
      growsAtTop: true,
      hideHeaders: true,
    });
  }

  get messages(): readonly Message[] {
    return this.#messages.records;
  }

  /**
   * The messages that are shown. How the first looks depends on the one before it: it waits until that is loaded, and
   * no row changes its height when older ones come.
   */
  @computed get records(): readonly Message[] {
    return this.chat.service.isWhole(this.userChannel.channelId) ? this.messages : this.messages.slice(1);
  }

  /** What others have written last. */
  get latestReply(): Message | undefined {
    return this.messages.findLast(({ userId }) => userId !== this.chat.currentUserId);
  }

  /** The message that the chat was opened on, if it is one of these. */
  @computed get wanted(): Message | undefined {
    const message = this.chat.messageStore.find(this.chat.service.highlightedMessage);
    return message?.channelId === this.userChannel.channelId ? message : undefined;
  }

  /** Scrolls once to a message that is to be highlighted; else on to new messages, if the end was in view. */
  @action
  refresh(): void {
    const { wanted } = this;
    const before = this.#latest;
    const latest = this.messages.at(-1);
    const hasNews = latest !== before;
    const isOwn = latest?.userId === this.chat.currentUserId;
    this.#latest = latest;
    if (wanted && wanted !== this.#reached) {
      this.highlightedId = wanted.messageId;
      this.followsEnd = false;
      this.grid.reveal(wanted, "center");
    } else if (hasNews && before && isOwn) this.scrollToEnd();
    else if (hasNews && this.followsEnd) this.#scrollToNews(before);
    this.#reached = wanted;
  }

  /** Animated only over a short way: rows that are measured in passing would move the goal. */
  scrollToEnd(animated = false): void {
    const last = this.messages.at(-1);
    this.followsEnd = true;
    if (last) this.grid.reveal(last, "end", animated);
  }

  async loadOlder(): Promise<void> {
    const { channelId } = this.userChannel;
    if (this.isLoadingOlder || this.chat.service.isWhole(channelId)) return;
    this.isLoadingOlder = true;
    await this.chat.messageApi.loadOlderMessages(channelId).catch(reportFailure);
    this.isLoadingOlder = false;
  }

  noteSeen(messageIds: readonly string[]): void {
    for (const messageId of messageIds) this.#seen.add(messageId);
  }

  markSeen(): void {
    const last = this.#lastRead;
    if (last && last.messageId !== this.userChannel.readMessageId)
      this.chat.messageApi.updateLastSeenMessageTo(last).catch(reportFailure);
  }

  /**
   * Whoever has seen the newest message has read the talk. Otherwise it counts as read as far as every message has been
   * on screen, or is the user's own.
   */
  get #lastRead(): Message | undefined {
    const { messages, chat } = this;
    const isSeen = ({ messageId = "" }: Message) => this.#seen.has(messageId);
    const newest = messages.at(-1);
    if (newest && isSeen(newest)) return newest;
    const read = this.#readIndex;
    if (read === undefined) return undefined;
    const isUnread = (message: Message) => message.userId !== chat.currentUserId && !isSeen(message);
    const next = messages.findIndex((message, place) => place > read && isUnread(message));
    return messages[(next < 0 ? messages.length : next) - 1];
  }

  /** The place of the last message that counts as read: -1 before the first, undefined for newcomers to a long talk. */
  get #readIndex(): number | undefined {
    const { readMessageId, channelId } = this.userChannel;
    const index = this.messages.findLastIndex(({ messageId }) => messageId === readMessageId);
    return index >= 0 || this.chat.service.isWhole(channelId) ? index : undefined;
  }

  /**
   * What was read last stays at the top, unless all that is new has room. Whoever has passed over unread messages to the
   * end is not taken back to them.
   */
  #scrollToNews(latestBefore: Message | undefined): void {
    const { messages } = this;
    const passed = latestBefore ? messages.lastIndexOf(latestBefore) : -1;
    const read = Math.max(this.#readIndex ?? messages.length - 1, passed);
    const news = messages.length - 1 - read;
    if (news <= 1) this.scrollToEnd(news === 1);
    else {
      this.followsEnd = false; // until the end turns out to be in view
      this.grid.reveal(messages[Math.max(read, 0)], "start");
    }
  }
}

/** Renders again only when the message's place among its neighbors changes, not with every new message. */
const MessageRow = observer(({ list, message }: { list: MessageList; message: Message }) => {
  const { chat } = list;
  const look = useMemo(() => {
    const describe = () => {
      const { name: userName = "", imageUrl = "" } = chat.userStore.find(message.userId) ?? {};
      return { ...placeInRun(list.messages, list.messages.lastIndexOf(message)), userName, imageUrl };
    };
    return computed(describe, { equals: compareShallow });
  }, [list, chat, message]).get();
  return (
    <MessageBubble
      {...look}
      messageId={message.messageId}
      messageText={message.body}
      createdAt={message.createdAt}
      isOwn={message.userId === chat.currentUserId}
    />
  );
});
