import { Const } from "../../base/reference/Const";
import type {
  ChannelAccess,
  ChatChannel,
  ChatMessage,
  ChatRole,
  ChatUser,
  ChatUserChannel,
} from "../../base/transfer/chatProtocol";

/** A channel of the user, as the chat's state keeps it. */
export interface ChannelEntry extends ChatUserChannel {
  channelId: string;
  /** With the members and roles of all its companies. */
  channel: ChatChannel & { users?: ChatUser[]; roles?: ChatRole[] };
  access: ChannelAccess;
  latestMessage?: ChatMessage;
  /** Everybody who was ever seen in it. */
  participants: ChatUser[];
  /** The user is a member by name, not only through a role. */
  isChannelMember: boolean;
  areMessagesLoaded?: boolean;
}

/** The entry for a channel that the server has sent. It keeps what the entry held so far knows better. */
export function processRawUserChannel(
  sent: ChatUserChannel,
  held: ChannelEntry | undefined,
  userId: string | null,
): ChannelEntry {
  const channel = withAuthor(sent.channel);
  const { message, user: author } = channel.latestMessage ?? {};
  const members = membersOf(channel);
  return {
    ...sent,
    channel,
    channelId: channel.channelId,
    latestMessage: isLater(held?.latestMessage, message)
      ? held?.latestMessage
      : (message ?? held?.latestMessage),
    readMessageId: sent.readMessageId || message?.messageId,
    participants: withParticipants(held?.participants ?? [], author ? [author, ...members] : members),
    isChannelMember: members.some((member) => member.userId === userId),
    areMessagesLoaded: held?.areMessagesLoaded,
    access: sent.access ?? { canVideoCall: false, permission: "none" },
  };
}

export function membersOf({ tenants = [] }: ChatChannel): ChatUser[] {
  return tenants.flatMap(({ members }) => members ?? []);
}

/** Appends the users who are not listed yet. Without any, it returns the very same list. */
export function withParticipants(participants: ChatUser[], users: readonly ChatUser[]): ChatUser[] {
  const known = new Set(participants.map(({ userId }) => userId));
  const added = users.filter(({ userId }) => !known.has(userId) && known.add(userId));
  return added.length ? [...participants, ...added] : participants;
}

/** False when a message is missing, or its time can't be read. */
export function isLater(message: ChatMessage | undefined, than: ChatMessage | undefined): boolean {
  return Date.parse(message?.createdAt ?? "") > Date.parse(than?.createdAt ?? "");
}

export function isUnread({
  latestMessage,
  readMessageId,
}: {
  latestMessage?: { messageId?: string };
  readMessageId?: string;
}): boolean {
  return Boolean(latestMessage?.messageId) && String(latestMessage?.messageId) !== String(readMessageId);
}

export function createUnknownUser(userId: string): ChatUser {
  return { userId, name: "Unknown", tenantId: Const.CHAT_UNKNOWN_ENTITY, unknown: true };
}

function withAuthor(channel: ChatChannel): ChatChannel {
  const latest = channel.latestMessage;
  if (!latest || latest.user) return channel;
  return { ...channel, latestMessage: { ...latest, user: createUnknownUser(latest.message.userId) } };
}
