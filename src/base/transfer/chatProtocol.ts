export type ChannelType = "private" | "public" | "topic";
export type TopicType = "form" | "taskEvent";
export type Permission = "none" | "read" | "readReply" | "readReplyInitiate";

export interface ChatUser {
  userId: string;
  name: string;
  imageUrl?: string;
  tenantId: string;
  /** Stands in for an author whom the server didn't name. */
  unknown?: boolean;
  /** Deleted, or of a closed company: the name is left, but nobody reads what is written to them. */
  hasLeft?: boolean;
}

export interface ChatRole {
  roleId: string;
  name: string;
  tenantId: string;
}

export interface ChatPartner {
  tenantId: string;
  tenantName: string;
  /** The signed-in user may start conversations with its people. */
  canInitiateWith: boolean;
}

/** In characters. */
export const MOST_MESSAGE_LENGTH = 20_000;

export interface ChatMessage {
  messageId: string;
  channelId: string;
  userId: string;
  /** Plain text. */
  body: string;
  replyToMessageId?: string | null;
  createdAt: string;
  /** Names the author's copy, which is one message, however often it is sent. */
  copyId?: string;
  /** Grows with each attempt to send that copy. */
  sentAt?: number;
  attachments?: unknown[] | null;
}

export interface AuthoredMessage {
  message: ChatMessage;
  user?: ChatUser;
}

/** The members that a channel has in one company. */
export interface TenantMembership {
  tenantId: string;
  members?: ChatUser[];
  memberRoles?: ChatRole[];
}

/** Names a document or a task. */
export interface TopicReference {
  topicId: string;
  topicType: TopicType;
}

interface ChatTopic extends TopicReference {
  /** Those of a task are known by their `eventId`. */
  topicDetails?: Record<string, unknown>;
}

export interface ChatChannel {
  channelId: string;
  title?: string | null;
  summary?: string | null;
  type: ChannelType;
  createdAt: string;
  imageUrl?: string;
  tenants?: TenantMembership[];
  topics?: ChatTopic[];
  latestMessage?: AuthoredMessage;
}

export interface ChannelAccess {
  permission: Permission;
  canVideoCall: boolean;
}

/** A channel as one user has it. */
export interface ChatUserChannel {
  channel: ChatChannel;
  /** The last message that the user has seen. Without it, the channel counts as read. */
  readMessageId?: string;
  access?: ChannelAccess;
  videoRoomParticipants?: number;
}

export interface NewChannel {
  members?: { tenantId: string; memberId: string }[];
  memberRoleIds?: string[];
  title?: string | null;
  summary?: string | null;
  /** A picture as a data URL. */
  imageUrl?: string;
}

/** The people and roles of one company. */
export interface UsersRoles {
  tenantId: string;
  users?: ChatUser[];
  roles?: ChatRole[];
}

export interface ChatStatus {
  isEnabled: boolean;
  isVideoCallEnabled: boolean;
  hasUnread: boolean;
}

export interface UserIdentity {
  tenantId: string;
  userId: string;
}

export interface VideoRoom {
  roomId: string;
  channelId: string;
  participants?: (UserIdentity & { name: string })[];
}

export interface RoomAccess {
  token: string;
  room: VideoRoom;
}

type InChannel<T> = T & { channelId: string };

/** What the chat hub tells its clients. */
export interface ChatHubEvents {
  ReceiveMessage: [AuthoredMessage];
  ReceiveMemberAdded: [InChannel<ChatUser>];
  ReceiveMemberRemoved: [InChannel<UserIdentity>];
  ReceiveMemberRoleAdded: [InChannel<ChatRole>];
  ReceiveMemberRoleRemoved: [InChannel<{ tenantId: string; roleId: string }>];
  ReceiveChannelCreated: [ChatChannel];
  ReceiveChannelUpdated: [ChatChannel];
  ReceiveVideoRoomUpdated: [VideoRoom];
  ReceiveLastSeenMessageUpdated: [InChannel<{ messageId: string }>];
}

export function canReadMessages(permission: Permission | undefined): boolean {
  return permission === "read" || canSendMessages(permission);
}

export function canSendMessages(permission: Permission | undefined): boolean {
  return permission === "readReply" || permission === "readReplyInitiate";
}
