import { computed, observable } from "mobx";
import { Collection } from "../../base/records/Collection";
import type { ViewportModel } from "../../core/ViewportModel";
import { UserChannel } from "../records/Channel";
import { Message } from "../records/Message";
import { Partner, Role, User } from "../records/people";
import type { ChatService } from "../services/ChatService";
import type { ChannelList, Target } from "../state/ChatPaths";
import { ChannelApi } from "./ChannelApi";
import { IdentityApi } from "./IdentityApi";
import { MessageApi } from "./MessageApi";
import { ViewBridge } from "./ViewBridge";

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

  isLoading(list: ChannelList): boolean {
    return this.service.state.getItem(`channels.${list}.loading`);
  }
}
