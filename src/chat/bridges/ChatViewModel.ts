import { compareShallow, compareStructural, computed, observable, reaction } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import { Collection } from "../../base/records/Collection";
import type { ChannelType, TopicReference } from "../../base/transfer/chatProtocol";
import type { ViewportModel } from "../../core/ViewportModel";
import { Channel, UserChannel } from "../records/Channel";
import { Message } from "../records/Message";
import { Partner, Role, User } from "../records/people";
import { buildTopicData, Topic } from "../records/Topic";
import type { ChatService } from "../services/ChatService";
import type { ChannelList, Target } from "../state/ChatPaths";
import { type ChannelLook, describeChannel } from "../views/markup/describeChannel";
import { type Flushable, ViewBridge } from "./ViewBridge";

/** The chat's state as its windows see it: records and flags that follow the service while a window needs them. */
export class ChatViewModel {
  @observable accessor chatIsReady: boolean | null = null;
  @observable accessor forbidChannelCreation = true;
  @observable accessor targetType: Target = "private";
  @observable accessor channelId: string | null | undefined;

  readonly userChannelStore = new Collection(UserChannel);
  readonly messageStore = new Collection(Message);
  readonly partnerStore = new Collection(Partner);
  readonly userStore = new Collection(User);
  readonly roleStore = new Collection(Role);

  readonly channelApi: ChannelApi;
  readonly messageApi: MessageApi;
  readonly identityApi: IdentityApi;

  constructor(
    readonly service: ChatService,
    readonly root: Pick<ViewportModel, "currentUser">,
    until: AbortSignal,
  ) {
    const bridge = new ViewBridge(service, until);
    bridge.bindViewModel<ChatViewModel>(this, {
      chatIsReady: "chatIsReady",
      forbidChannelCreation: "forbidChannelCreation",
      targetType: "selected.targetType",
      channelId: "selected.channelId",
    });
    const channels = bridge.bindStore(this.userChannelStore, "userChannels");
    bridge.bindStore(this.messageStore, "messages");
    bridge.bindStore(this.partnerStore, "partners");
    bridge.bindStore(this.userStore, "users");
    bridge.bindStore(this.roleStore, "roles");
    this.channelApi = new ChannelApi(service, bridge, this.userChannelStore);
    this.messageApi = new MessageApi(service, bridge, channels);
    this.identityApi = new IdentityApi(service, bridge);
  }

  get currentUserId(): string | undefined {
    return this.root.currentUser.userId;
  }

  /** The user's own company among the partners. */
  @computed get currentTenant(): Partner | undefined {
    return this.partnerStore.find(this.root.currentUser.tenantId);
  }

  /**
   * How a channel is shown. One about a topic always says which other companies read it; direct ones name them where they
   * would have one name.
   */
  lookOf(channel: Channel | undefined): ChannelLook {
    const look = describeChannel(channel, this.currentUserId);
    if (channel?.type !== "topic" && !this.#sharedNames.has(look.name)) return look;
    const own = this.root.currentUser.tenantId;
    return describeChannel(channel, this.currentUserId, (id) =>
      id === own ? undefined : this.partnerStore.find(id)?.tenantName,
    );
  }

  @computed({ equals: compareStructural }) get #sharedNames(): ReadonlySet<string> {
    const [names, shared] = [new Set<string>(), new Set<string>()];
    for (const { channel } of this.userChannelStore.records) {
      const { name } = describeChannel(channel, this.currentUserId);
      (names.has(name) ? shared : names).add(name);
    }
    return shared;
  }

  isLoading(list: ChannelList): boolean {
    return this.service.state.getItem(`channels.${list}.loading`);
  }
}

/** What the windows do with channels, in terms of records. */
class ChannelApi {
  constructor(
    readonly service: ChatService,
    readonly bridge: ViewBridge,
    readonly channels: Collection<UserChannel>,
  ) {}

  /** Returns nothing when the channel can't be had. The request has given its notice then. */
  async getUserChannel({ channelId, force }: { channelId?: string; force?: boolean }) {
    if (!channelId) return undefined;
    try {
      await this.service.getUserChannel({ channelId, force });
    } catch (error) {
      reportFailure(error);
      return undefined;
    }
    this.bridge.flush();
    return this.channels.find(channelId);
  }

  /** The record that a new channel starts from. Topics of unknown types are left out. */
  createChannelStarter(type: ChannelType, given: readonly Partial<TopicReference>[] = []): Channel {
    const topics = given.flatMap(({ topicId, topicType }) => buildTopicData(topicId, topicType) ?? []);
    return new Channel({
      type,
      topics: type === "topic" ? topics.map((topic) => new Topic({ ...topic })) : [],
    });
  }

  /** The record has a `channelId` afterwards only if the server has stored it. */
  async createChannel(channel: Channel): Promise<Channel> {
    const { type, title, summary, imageUrl, users, roles } = channel;
    const topics = channel.topics.map(({ topicId, topicType }) => ({ topicId, topicType }));
    try {
      const stored = await this.service.createChannel({
        type,
        title,
        summary,
        imageUrl,
        users,
        roles,
        topics,
        once: channel.key,
      });
      channel.commit();
      channel.load({ ...stored });
    } catch (error) {
      reportFailure(error);
    }
    return channel;
  }
}

/** What the windows do with messages, in terms of records. */
class MessageApi {
  constructor(
    readonly service: ChatService,
    readonly bridge: ViewBridge,
    readonly channels: Flushable,
  ) {}

  /** The record has a `messageId` afterwards only if the server has stored it. */
  async sendChatMessage(message: Message): Promise<Message> {
    const { channelId, body } = message;
    try {
      const stored = await this.service.sendChatMessage({ ...message.toStored(), channelId, body });
      message.commit();
      message.load({ ...stored });
      this.bridge.flush();
    } catch (error) {
      reportFailure(error);
    }
    return message;
  }

  updateLastSeenMessageTo({ channelId, messageId = "" }: Message): Promise<void> {
    const told = this.service.updateLastSeenChatMessage(channelId, messageId);
    this.channels.flush();
    return told;
  }

  /** Loads the page before the messages that are there. */
  async loadOlderMessages(channelId: string): Promise<void> {
    await this.service.loadOlderMessages(channelId);
    this.bridge.flush();
  }

  /** Lets what a conversation opens with pass the batch: somebody is waiting for it. */
  showAtOnce(channelId: string, until: AbortSignal): void {
    const { service } = this;
    reaction(
      () => [
        service.state.getItem("userChannels", channelId)?.areMessagesLoaded,
        service.isSearching(channelId),
        service.isFillingGap(channelId),
      ],
      () => this.bridge.flush(),
      { signal: until, equals: compareShallow, fireImmediately: true },
    );
  }
}

/** Loads companies and their people. Their records are in place when a call returns. */
class IdentityApi {
  constructor(
    readonly service: ChatService,
    readonly bridge: ViewBridge,
  ) {}

  /** Returns whether the partners are there. */
  async loadPartners(): Promise<boolean> {
    const partners = await this.service.loadPartners();
    this.bridge.flush();
    return partners !== undefined;
  }

  async getUsersAndRoles(tenantIds: readonly string[], force: boolean): Promise<void> {
    await this.service.getUsersAndRoles(tenantIds, force);
    this.bridge.flush();
  }
}
