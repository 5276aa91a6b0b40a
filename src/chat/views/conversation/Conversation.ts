import { action, computed, observable, observableRef, reaction } from "mobx";
import { clock } from "../../../base/dates/clock";
import { reportFailure } from "../../../base/events/reportFailure";
import { canReadMessages, canSendMessages, MOST_MESSAGE_LENGTH } from "../../../base/transfer/chatProtocol";
import { app } from "../../../core/app";
import type { MenuItem } from "../../../ui/menus/MenuEntry";
import { type AnyController, ViewController } from "../../../ui/screens";
import type { Membership } from "../../controllers/chatEvents";
import type { UserChannel } from "../../records/Channel";
import { Message } from "../../records/Message";
import type { ChatFrame } from "../channels/ChatFrame";
import type { ChannelLook } from "../markup/describeChannel";
import { Draft } from "./Draft";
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
  readonly list = new MessageList(this.userChannel, this.chat, this.ended);
  override readonly model = { unjoinChannel: leaveAction(this) };
  /** A text stays here until the server has stored it as a message. */
  readonly draft = Draft.of(this.membership);
  /** The texts at the start of the draft that are under way. They are sent one after the other. */
  @observableRef accessor outgoing: readonly string[] = [];
  @observable accessor sendFailed = false;

  constructor(inputs: ConversationInputs, parent: AnyController) {
    super(inputs, parent);
    this.chat.messageApi.showAtOnce(this.userChannel.channelId, this.ended);
    reaction(
      () => (this.outgoing.length ? undefined : this.#arrived),
      (arrived) => arrived && this.#endSending(arrived),
      { signal: this.ended, fireImmediately: true },
    );
  }

  @computed get look(): ChannelLook {
    return this.chat.lookOf(this.#channel);
  }

  @computed get isVisible(): boolean {
    return this.frame.visibleChannel === this.userChannel;
  }

  @computed get isMember(): boolean {
    return this.userChannel.isChannelMember;
  }

  @computed get mayWrite(): boolean {
    return this.isMember && this.look.hasParticipants && canSendMessages(this.userChannel.permission);
  }

  /** What stands in the box. */
  @computed get text(): string {
    return this.draft.body.slice(this.outgoing.reduce((length, sent) => length + sent.length + 1, 0));
  }

  @computed get isTooLong(): boolean {
    return this.text.trim().length > MOST_MESSAGE_LENGTH;
  }

  @computed get loadState(): "loading" | "failed" | "loaded" {
    const { areMessagesLoaded, permission, channelId } = this.userChannel;
    if (!canReadMessages(permission)) return "loaded";
    const { service } = this.chat;
    if (service.failedChannels.has(channelId)) return "failed";
    return areMessagesLoaded && !service.isSearching(channelId) ? "loaded" : "loading";
  }

  /** Until then, nobody knows which messages are the first new ones. */
  @computed get isFillingGap(): boolean {
    return this.chat.service.isFillingGap(this.userChannel.channelId);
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

  reload = (): Promise<void> => {
    const { service } = this.chat;
    const { channelId } = this.userChannel;
    const load = service.loadNews(channelId).then(() => service.refreshMessages(channelId));
    return load.catch(reportFailure);
  };

  type = (text: string) =>
    this.draft.keep([...this.outgoing, text].filter(Boolean).join("\n")).catch(reportFailure);

  async send(): Promise<void> {
    const text = this.text.trim();
    if (!text || this.isTooLong || !this.mayWrite) return;
    void this.type(text);
    this.outgoing = [...this.outgoing, text];
    if (this.outgoing.length === 1) while (this.outgoing.length) await this.#sendFirst();
  }

  async #sendFirst(): Promise<void> {
    const [body] = this.outgoing;
    this.draft.noteAttempt().catch(reportFailure);
    const { copyId, sentAt } = this.draft;
    const { channelId } = this.userChannel;
    const message = new Message({ channelId, body, copyId, sentAt, createdAt: new Date(clock.now()) });
    await this.chat.messageApi.sendChatMessage(message);
    this.#endSending(message.messageId ? body : undefined);
  }

  /** Without a stored text, all that was under way is back in the box, before what was typed since. */
  @action
  #endSending(stored: string | undefined): void {
    this.outgoing = stored ? this.outgoing.slice(1) : [];
    this.sendFailed = !stored;
    if (stored) this.draft.forget(stored).catch(reportFailure);
  }

  /** The text of the draft that is among the messages by now: only the answer got lost. */
  get #arrived(): string | undefined {
    const { draft, list } = this;
    const isIn = ({ copyId, body }: Message) => copyId === draft.copyId && draft.startsWith(body);
    return draft.copyId && list.messages.find(isIn)?.body;
  }

  // Apart from the rest of the record, which changes with every message.
  @computed get #channel() {
    return this.userChannel.channel;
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
