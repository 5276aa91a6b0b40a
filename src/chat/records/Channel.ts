import { date, derived, flag, int, list, text, value } from "../../base/records/fields";
import { link, links } from "../../base/records/links";
import { record } from "../../base/records/record";
import type {
  ChannelType,
  ChatRole,
  ChatUser,
  Permission,
  TenantMembership,
} from "../../base/transfer/chatProtocol";
import { Message } from "./Message";
import { Topic } from "./Topic";

/** A channel's members stay plain data: as records, a hundred channels would make tens of thousands. */
export class Channel extends record(
  {
    /** None until the server has stored the channel. */
    channelId: text(),
    title: value<string | null>(null),
    summary: value<string | null>(null),
    type: value<ChannelType>("private"),
    isPrivate: derived(({ type }: { type: ChannelType }) => type === "private"),
    createdAt: date(),
    /** Also those whose people only read along. */
    tenants: list<TenantMembership>(),
    users: list<ChatUser>(),
    roles: list<ChatRole>(),
    topics: links(() => Topic),
    imageUrl: text(""),
  },
  { id: "channelId" },
) {
  /** The companies of its roles, then those of its users, each once. */
  getTenantIds(): string[] {
    return [...new Set([...this.roles, ...this.users].map(({ tenantId }) => tenantId))];
  }

  /** Whether there is anybody to write to, or anything to write about. */
  hasParticipants(currentUserId: string | undefined): boolean {
    if (this.type === "topic") return this.topics.length > 0;
    if (this.type !== "private" && this.type !== "public") return false;
    return (
      this.roles.length > 0 || this.users.some(({ userId, hasLeft }) => !hasLeft && userId !== currentUserId)
    );
  }
}

/** A channel as the signed-in user has it. */
export class UserChannel extends record(
  {
    channelId: text(""),
    readMessageId: text(),
    areMessagesLoaded: flag(false),
    isChannelMember: flag(false),
    permission: value<Permission>("none", { from: "access.permission" }),
    canVideoCall: flag(false, { from: "access.canVideoCall" }),
    videoRoomParticipants: int(0),
    latestMessage: link(() => Message),
    channel: link(() => Channel),
    participants: list<ChatUser>(),
  },
  { id: "channelId" },
) {}
