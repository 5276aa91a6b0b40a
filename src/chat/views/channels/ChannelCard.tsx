/*
 * Ties the list of one type of channel to the conversations opened from it. A picked row goes to
 * the frame, and what the frame then records as selected for this type comes back through a
 * reaction, which marks the row and creates the conversation if there is none yet. A conversation
 * is kept when another is selected, and ends once its channel is no longer in the store. The frame
 * must have its chat and its map of selected channels before it builds a card, as the constructor
 * reads both.
 */
import { action, autorun, computed, observable, reaction, runInAction } from "mobx";
import { reportFailure } from "../../../base/events/reportFailure";
import { View } from "../../../base/records/View";
import { app } from "../../../core/app";
import { GridModel } from "../../../ui/grid/GridModel";
import { RowSelection } from "../../../ui/grid/selection/RowSelection";
import type { MenuItem } from "../../../ui/menus/MenuEntry";
import { ViewController } from "../../../ui/screens";
import type { UserChannel } from "../../records/Channel";
import { Conversation, type MenuAction } from "../conversation/Conversation";
import { ChannelRow } from "../markup/ChannelRow";
import { getTopicGlyph, topicNameText } from "../markup/describeChannel";
import type { ChatFrame } from "./ChatFrame";

interface Kind {
  placeholder: string;
  emptyText: string;
  rowHeight: number;
  menuActions: readonly MenuAction[];
}

const kinds: Record<"private" | "topic", Kind> = {
  private: {
    placeholder: "Select Direct Message",
    emptyText: "No direct messages yet.",
    rowHeight: 60,
    menuActions: [],
  },
  topic: {
    placeholder: "Select Topic Channel",
    emptyText: "No topic channels yet. Start one from the menu of a document.",
    rowHeight: 76,
    menuActions: ["unjoinChannel", "openTopicAction"],
  },
};

declare module "../../../ui/screens/ViewController" {
  interface Inherited {
    openTopicAction: MenuItem;
  }
}

/** The user's channels of one type, and a conversation for each that was visited. */
export class ChannelCard extends ViewController {
  /**
   * A conversation is a child of this card and finds the entry by its name through `inherited`;
   * the `menuActions` of the kind decide whether it is in the menu.
   */
  override readonly model = {
    openTopicAction: {
      text: "Topics",
      glyph: "arrow-up-right-from-square",
      menu: () => this.#topicMenu(),
    } as MenuItem,
  };
  readonly kind: Kind;
  readonly list: GridModel<UserChannel>;
  readonly conversations = observable.map<string, Conversation>({}, { deep: false });
  readonly #selection = new RowSelection<UserChannel>();

  constructor(
    readonly channelType: keyof typeof kinds,
    readonly frame: ChatFrame,
  ) {
    super(undefined, frame);
    this.kind = kinds[channelType];
    this.list = this.#createList();
    // When the grid reports an empty selection, the active row is marked again, so the list and
    // the conversation beside it keep agreeing.
    this.list.events.on("selectionchange", ([picked]) =>
      picked ? frame.showChannel(picked) : this.#showActive(),
    );
    // This needn't run at once: the window builds its cards before it records its first selected
    // channel, which therefore arrives as a change.
    reaction(
      () => this.activeUserChannel,
      () => this.#showActive(),
      { signal: this.ended },
    );
    autorun(() => this.#endLost(), { signal: this.ended });
  }

  @computed get activeUserChannel(): UserChannel | undefined {
    return this.frame.selectedUserChannel.get(this.channelType);
  }

  get mayCreate(): boolean {
    return this.channelType === "private" && !this.frame.chat.forbidChannelCreation;
  }

  createChannel = () => app.fire("vexo_create_chat_channel", this.channelType);

  loadNext = () => this.frame.chat.service.loadNextChannels(this.channelType).catch(reportFailure);

  #createList(): GridModel<UserChannel> {
    const { chat } = this.frame;
    const source = new View(chat.userChannelStore, {
      filter: ({ channel }) => channel?.type === this.channelType,
      sort: [{ by: activityOf, descending: true }],
    });
    return new GridModel({
      source,
      selection: this.#selection,
      columns: [
        {
          dataIndex: "channelId",
          flex: 1,
          render: (_id, record) => <ChannelRow userChannel={record} chat={chat} />,
        },
      ],
      hideHeaders: true,
      trackOver: true,
      rowHeight: this.kind.rowHeight,
      emptyText: this.kind.emptyText,
    });
  }

  @action
  #showActive(): void {
    const active = this.activeUserChannel;
    // Silent, because the frame has made this choice already and needn't be told of it again.
    // Without an active channel, the empty array clears the mark.
    this.#selection.select(active ?? [], { silent: true });
    if (!active || this.conversations.has(active.channelId)) return;
    const inputs = { userChannel: active, menuActions: this.kind.menuActions, frame: this.frame };
    this.conversations.set(active.channelId, new Conversation(inputs, this));
  }

  /** A conversation goes with its channel. */
  #endLost(): void {
    for (const [channelId, conversation] of this.conversations) {
      if (this.frame.chat.userChannelStore.find(channelId)) continue;
      // Out of the map before it ends, so that the view can't draw a conversation that has ended.
      runInAction(() => this.conversations.delete(channelId));
      conversation.end();
    }
  }

  #topicMenu(): MenuItem[] {
    return (this.activeUserChannel?.channel?.topics ?? []).map((topic) => ({
      text: topicNameText(topic) || "\u00a0",
      glyph: getTopicGlyph(topic.topicType),
      disabled: topic.topicType === "taskEvent",
      run: () => app.fire("vexo_chat_open_topic_event", topic),
    }));
  }
}

function activityOf({ latestMessage, channel }: UserChannel): number {
  // A channel without messages counts from its creation: made at 9:30, it stands below one whose
  // latest message came at 10:00. With neither time, 0 puts it last.
  return (latestMessage?.createdAt ?? channel?.createdAt)?.getTime() ?? 0;
}
