import type {
  ChannelType,
  ChatMessage,
  ChatPartner,
  ChatRole,
  ChatUser,
  UsersRoles,
} from "../../base/transfer/chatProtocol";
import type { ChannelEntry } from "./ChannelEntry";

/** A list of channels: those of one type, or all of them. */
export type ChannelList = ChannelType | "feed";
/** What the chat window can show. */
export type Target = ChannelList | "settings";

/** What the chat knows, by path. Null stands for "not known yet". */
export type ChatPaths = {
  currentUserId: string | null;
  currentTenantId: string | null;
  /** The hub is connected and the user's groups are joined. */
  chatIsReady: boolean | null;
  chatAvailable: boolean | null;
  videoCallAvailable: boolean | null;
  unreadMessages: boolean | null;
  "selected.targetType": Target;
  "selected.channelId": string | null | undefined;
  partners: ChatPartner[];
  usersroles: UsersRoles[];
  userChannels: ChannelEntry[];
  messages: ChatMessage[];
  users: ChatUser[];
  roles: ChatRole[];
  partnersAreLoaded: boolean;
  forbidChannelCreation: boolean;
} & Record<`channels.${ChannelList}.${"loading" | "loaded"}`, boolean>;
