import { action, compareShallow, computed, observable } from "mobx";
import { observer } from "mobx-react-lite";
import { useMemo } from "react";
import { reportFailure } from "../../../base/events/reportFailure";
import { GridModel } from "../../../ui/grid/GridModel";
import { RowSelection } from "../../../ui/grid/selection/RowSelection";
import type { ChatViewModel } from "../../bridges/ChatViewModel";
import type { UserChannel } from "../../records/Channel";
import type { Message } from "../../records/Message";
import { isUnread } from "../../state/ChannelEntry";
import { MessageBubble } from "../markup/MessageBubble";
import { placeInRun } from "../markup/placeInRun";
import { ChannelMessages } from "./ChannelMessages";

/** The rows of a conversation: where they are scrolled to, and how far they count as read. */
export class MessageList {
  readonly grid: GridModel<Message>;
  readonly #messages: ChannelMessages;
  @observable accessor highlightedId: string | undefined;
  /** The messages as they were when the list was last scrolled for them. */
  #shown: readonly Message[] | undefined;

  constructor(
    readonly userChannel: UserChannel,
    readonly chat: ChatViewModel,
    until: AbortSignal,
  ) {
    this.#messages = new ChannelMessages(userChannel.channelId, chat.messageStore, until);
    this.grid = new GridModel({
      source: this.#messages,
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
      hideHeaders: true,
    });
  }

  get messages(): readonly Message[] {
    return this.#messages.records;
  }

  /** The latest of its messages that the chat was opened on. */
  @computed get wanted(): Message | undefined {
    const { highlightedMessages } = this.chat.service;
    if (!highlightedMessages.size) return undefined;
    return this.messages.findLast(({ messageId = "" }) => highlightedMessages.has(messageId));
  }

  /** Scrolls to a message that is to be highlighted, once; else to the end, if messages have come. */
  @action
  refresh(): void {
    const { wanted, messages } = this;
    if (wanted && wanted.messageId !== this.highlightedId) {
      this.highlightedId = wanted.messageId;
      this.grid.reveal(wanted, "center");
    } else if (messages !== this.#shown) this.scrollToEnd(messages.length - 1 === this.#shown?.length);
    this.#shown = messages;
  }

  /** Animated only over a short way: rows that are measured in passing would move the goal. */
  scrollToEnd(animated = false): void {
    const last = this.messages.at(-1);
    if (last) this.grid.reveal(last, "end", animated);
  }

  /** Moves the read marker to a message that the user sees, unless it is there or beyond. */
  markSeen(messageId: string | undefined): void {
    const { messageStore, messageApi } = this.chat;
    const seen = messageStore.find(messageId);
    const read = messageStore.find(this.userChannel.readMessageId);
    if (!seen || !isUnread(this.userChannel)) return;
    if (!read || Number(seen.createdAt) > Number(read.createdAt))
      messageApi.updateLastSeenMessageTo(seen).catch(reportFailure);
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
