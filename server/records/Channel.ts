import type {
  ChannelType,
  ChatMessage,
  TopicReference,
  UserIdentity,
} from "../../src/base/transfer/chatProtocol.ts";
import { hashSecret } from "../base/secrets.ts";
import type { Item } from "./Item.ts";
import type { Owned } from "./records.ts";

/** A channel of the chat. Its `tenantId` is the company in which it was created. */
export interface Channel extends Owned {
  channelId: string;
  type: ChannelType;
  title?: string;
  summary?: string;
  imageUrl?: string;
  createdAt: string;
  /** Whoever works for two companies is a member for one of them. */
  members: UserIdentity[];
  roles: RoleIdentity[];
  topics: TopicReference[];
  latestMessageId?: string;
  /** The time of the latest message, or else of its creation. */
  lastActivity: string;
}

export interface RoleIdentity {
  tenantId: string;
  roleId: string;
}

export interface Message extends Item, ChatMessage {
  /** The company that the author wrote for. */
  tenantId: string;
}

/** How far one user has read one channel. */
export interface ReadMarker extends Item {
  markerId: string;
  messageId: string;
  createdAt: string;
}

export function memberKey({ tenantId, userId }: UserIdentity): string {
  return `${tenantId} ${userId}`;
}

/** Authors name their copies themselves. */
export function copyKey(author: UserIdentity, copyId: string): string {
  return `${memberKey(author)} ${copyId}`;
}

export function markerId({ channelId }: Channel, reader: UserIdentity): string {
  return `${channelId} ${memberKey(reader)}`;
}

export function isNamedMember({ members }: Channel, { tenantId, userId }: UserIdentity): boolean {
  return members.some((member) => member.userId === userId && member.tenantId === tenantId);
}

/** The companies that take part, the founding one first. */
export function tenantIdsOf({ tenantId, members, roles }: Channel): string[] {
  return [...new Set([tenantId, ...[...members, ...roles].map((each) => each.tenantId)])];
}

/** What makes two channels the same one. */
export function signatureOf({ type, title, members, roles, topics }: Channel): string {
  const telling =
    type === "topic"
      ? topics.map(({ topicId }) => topicId).sort()
      : [type, title, members.map(memberKey).sort(), roles.map(({ roleId }) => roleId).sort()];
  return hashSecret(JSON.stringify(telling));
}

/** The latest first. */
export function byActivity(one: Pick<Channel, "lastActivity">, other: Pick<Channel, "lastActivity">): number {
  return other.lastActivity.localeCompare(one.lastActivity);
}
