import { action, autorun, computed, observable, reaction, runInAction, when } from "mobx";
import { app } from "../../core/app";
import { Region } from "../../ui/layouts/Region";
import { type AnyController, ViewController } from "../../ui/screens";
import type { ChatViewModel } from "../bridges/ChatViewModel";
import type { UserChannel } from "../records/Channel";
import { isUnread } from "../state/ChannelEntry";
import type { Target } from "../state/ChatPaths";
import { ChannelCard } from "./channels/ChannelCard";
import { hasRoomForTwo, isNarrow, windowWidth } from "./windowSize";

export interface ChatWindowInputs {
  chat: ChatViewModel;
}

const CONTROL_BAR_WIDTH = 52;
/** A window needs so many pixels to show a list and a conversation beside each other. */
const WIDTH_FOR_BOTH = 700;

/** Shows what the chat's state has selected. Every choice in the window goes through that state. */
export class ChatWindowController extends ViewController<ChatWindowInputs> {
  readonly chat = this.inputs.chat;
  /** The hub has been ready once. The window stays usable when it is lost. */
  @observable accessor isReadyChatView = false;
  /** For each target, the channel that was last selected there. */
  readonly selectedUserChannel = observable.map<Target, UserChannel>({}, { deep: false });
  /** The lists of all cards have one width. */
  readonly channelList = new Region({ size: listWidth(), min: 220, max: 500 });
  readonly cards = { private: new ChannelCard("private", this), topic: new ChannelCard("topic", this) };

  constructor(inputs: ChatWindowInputs, parent?: AnyController) {
    super(inputs, parent);
    const options = { signal: this.ended };
    this.setInherited("chatIsOpen", true);
    this.whenEnded(() => this.setInherited("chatIsOpen", false));
    when(() => Boolean(this.chat.chatIsReady), this.#becomeReady, options);
    reaction(() => this.#selected, this.#remember, { ...options, fireImmediately: true });
    // Phones are turned while the window is open.
    reaction(listWidth, (width) => this.channelList.resize(width), options);
    autorun(() => this.#forgetLost(), options);
    autorun(() => this.#selectRemembered(), options);
    when(
      () => this.inherited("chatAvailable") === false,
      () => this.end(),
      options,
    );
    // Filling the page, it would hide the document that it has opened.
    app.on("openform", () => void (isNarrow() && this.end()), this.ended);
  }

  get isBesideCall(): boolean {
    return Boolean(this.inherited("isActiveVideoCall")) && hasRoomForTwo();
  }

  get hidesCall(): boolean {
    return Boolean(this.inherited("isActiveVideoCall")) && !hasRoomForTwo();
  }

  /** Either the list or a conversation shows. */
  @computed get hasOnePane(): boolean {
    return isNarrow() || (this.isBesideCall && windowWidth(true) < WIDTH_FOR_BOTH);
  }

  /** The channel on screen. */
  @computed get visibleChannel(): UserChannel | undefined {
    return this.selectedUserChannel.get(this.chat.targetType);
  }

  hasUnread(target: Target): boolean {
    return this.chat.userChannelStore.records.some(
      (userChannel) => userChannel.channel?.type === target && isUnread(userChannel),
    );
  }

  showTarget(target: Target): void {
    this.chat.service.updateChannelSelection(target, this.selectedUserChannel.get(target)?.channelId);
  }

  showChannel({ channel, channelId }: UserChannel): void {
    this.chat.service.updateChannelSelection(channel?.type, channelId);
  }

  /** Goes back from a conversation, where the page has no room for both. */
  @action
  showList(): void {
    this.selectedUserChannel.delete(this.chat.targetType);
    this.chat.channelId = undefined;
  }

  /** The id can be known before its record has arrived. */
  get #selected(): UserChannel | undefined {
    return this.chat.userChannelStore.find(this.chat.channelId ?? undefined);
  }

  #remember = action((selected: UserChannel | undefined) => {
    if (selected?.channel) this.selectedUserChannel.set(selected.channel.type, selected);
  });

  #forgetLost(): void {
    for (const [target, { channelId }] of this.selectedUserChannel)
      if (!this.chat.userChannelStore.find(channelId))
        runInAction(() => this.selectedUserChannel.delete(target));
  }

  /** Opened without a channel, the window goes on showing the one that it has. */
  #selectRemembered(): void {
    if (!this.chat.channelId && this.visibleChannel) this.chat.channelId = this.visibleChannel.channelId;
  }

  #becomeReady = action(() => {
    this.isReadyChatView = true;
  });
}

function listWidth(): number {
  return (windowWidth(false) - CONTROL_BAR_WIDTH) * 0.4;
}
