import { action, computed, observable, observableRef, runInAction } from "mobx";
import { clock } from "../../../base/dates/clock";
import { reportFailure } from "../../../base/events/reportFailure";
import { canReadMessages, canSendMessages } from "../../../base/transfer/chatProtocol";
import { app } from "../../../core/app";
import type { MenuItem } from "../../../ui/menus/MenuEntry";
import { type AnyController, ViewController } from "../../../ui/screens";
import type { Membership } from "../../controllers/chatEvents";
import type { UserChannel } from "../../records/Channel";
import { Message } from "../../records/Message";
import type { ChatFrame } from "../channels/ChatFrame";
import { type ChannelLook, describeChannel } from "../markup/describeChannel";
import { MessageList } from "./MessageList";

/** The name of an action that the conversation, or a screen around it, has in its model. */
export type MenuAction = "unjoinChannel" | "openTopicAction";

interface ConversationInputs {
  userChannel: UserChannel;
  menuActions: readonly MenuAction[];
  frame: ChatFrame;
}

declare module "../../../ui/screens/ViewController" {
  interface Inherited {
    unjoinChannel: MenuItem;
  }
}

/** The messages of one channel, and the one that the user is writing. */
export class Conversation extends ViewController<ConversationInputs> {
  readonly userChannel = this.inputs.userChannel;
  readonly frame = this.inputs.frame;
  readonly chat = this.frame.chat;
  readonly list = new MessageList(this.userChannel, this.chat);
  override readonly model = { unjoinChannel: leaveAction(this) };
  /** The outgoing message. It stays until the server has stored it. */
  @observableRef accessor message = this.#newMessage();
  @observable accessor sendingMessage = false;
  @observable accessor sendFailed = false;

  constructor(inputs: ConversationInputs, parent: AnyController) {
    super(inputs, parent);
    this.chat.messageApi.showAtOnce(this.userChannel.channelId, this.ended);
  }

  @computed get look(): ChannelLook {
    return describeChannel(this.#channel, this.chat.currentUserId);
  }

  @computed get isVisible(): boolean {
    return this.frame.visibleChannel === this.userChannel;
  }

  @computed get isMember(): boolean {
    return this.userChannel.isChannelMember;
  }

  @computed get mayWrite(): boolean {
    return this.isMember && canSendMessages(this.userChannel.permission);
  }

  @computed get loadState(): "loading" | "failed" | "loaded" {
    const { areMessagesLoaded, permission, channelId } = this.userChannel;
    if (!canReadMessages(permission)) return "loaded";
    if (this.chat.service.failedChannels.has(channelId)) return "failed";
    return areMessagesLoaded ? "loaded" : "loading";
  }

  @computed get allowVideoCallControls(): boolean {
    return Boolean(this.inherited("videoCallAvailable")) && this.isMember && this.userChannel.canVideoCall;
  }

  @computed get isVideoCallDisabled(): boolean {
    return Boolean(this.inherited("isActiveVideoCall")) || !this.look.hasParticipants;
  }

  get membership(): Membership {
    const { tenantId = "", userId = "" } = this.chat.root.currentUser;
    return { channelId: this.userChannel.channelId, tenantId, userId };
  }

  menu = (): MenuItem[] => this.inputs.menuActions.flatMap((name) => this.inherited(name) ?? []);

  join = () => app.fire("vexo_join_user_to_channel", this.membership);

  startVideoCall = () => app.fire("vexo_chat_videocall_start", this.userChannel.channelId, this.look.name);

  reload = () => this.chat.service.refreshMessages(this.userChannel.channelId).catch(reportFailure);

  @action
  type(body: string): void {
    this.message.set({ body, createdAt: null }, "edit");
    this.chat.service.drafts.set(this.userChannel.channelId, { body });
  }

  async send(): Promise<void> {
    const { message } = this;
    const body = message.body.trim();
    if (!body || !this.mayWrite || this.sendingMessage) return;
    // Sent again as it was, it keeps its time: the server knows by that whether it has the message already.
    const draft = { body, createdAt: message.createdAt ?? new Date(clock.now()) };
    const { drafts } = this.chat.service;
    drafts.set(message.channelId, draft);
    runInAction(() => {
      message.set(draft);
      this.sendingMessage = true;
    });
    await this.chat.messageApi.sendChatMessage(message);
    runInAction(() => {
      this.sendingMessage = false;
      this.sendFailed = !message.messageId;
      if (this.sendFailed) return;
      // The window may have been closed meanwhile, and another text begun in the next.
      if (drafts.get(message.channelId) === draft) drafts.delete(message.channelId);
      this.message = this.#newMessage();
    });
  }

  // Apart from the rest of the record, which changes with every message.
  @computed get #channel() {
    return this.userChannel.channel;
  }

  #newMessage(): Message {
    const { channelId } = this.userChannel;
    return new Message({ channelId, ...this.chat.service.drafts.get(channelId) });
  }
}

function leaveAction(conversation: Conversation): MenuItem {
  return {
    text: "Leave channel",
    glyph: "arrow-right-from-bracket",
    get hidden(): boolean {
      return !conversation.isMember;
    },
    run: () => app.fire("vexo_unjoin_user_from_channel", conversation.membership),
  };
}
