/*
 * Ties the chat's collections and flags together, so that one write keeps them in step within its
 * operation. A channel entry passes its people and latest message on to their own collections, and
 * a newer message comes back to the entry through a listener. The two flags wait until the changes
 * are in the bag, because an operation reads a whole collection from there.
 */
import { compareShallow } from "mobx";
import type {
  ChatMessage,
  ChatPartner,
  ChatRole,
  ChatUser,
  UsersRoles,
} from "../../base/transfer/chatProtocol";
import { Action, type Listeners } from "./Action";
import { type ChannelEntry, isLater, isUnread, membersOf } from "./ChannelEntry";
import type { ChatPaths } from "./ChatPaths";
import type { Actions, Operation } from "./Operation";

export type ChatOperation = Operation<ChatPaths>;

/** Keeps items under one of their members. */
class ItemAction<Value extends Record<Id, string>, Id extends keyof Value> extends Action<ChatPaths, Value> {
  constructor(readonly idMember: Id) {
    super();
  }

  override getId(value: Value): string {
    return value[this.idMember];
  }
}

class UserChannelAction extends Action<ChatPaths, ChannelEntry> {
  override readonly listeners: Listeners<ChatPaths> = { messages: takeAsLatest };

  override getId(entry: ChannelEntry): string {
    return entry.channelId ?? entry.channel.channelId;
  }

  /**
   * Derives `users` and `roles` from the tenants, over whatever a new channel object brought. A
   * write that passes the held channel on keeps that very object, which is how `spread` can tell
   * that nothing changed.
   */
  override prepare(value: ChannelEntry, held: ChannelEntry | undefined): ChannelEntry | null {
    const entry = super.prepare(value, held);
    if (!entry || entry.channel === held?.channel) return entry;
    const { channel } = entry;
    const roles = channel.tenants?.flatMap(({ memberRoles }) => memberRoles ?? []) ?? [];
    return { ...entry, channel: { ...channel, users: membersOf(channel), roles } };
  }

  // Most writes move a marker or a latest message: they leave the members alone.
  override spread(operation: ChatOperation, { channel }: ChannelEntry, held: ChannelEntry | undefined): void {
    if (channel === held?.channel) return;
    const { message, user } = channel.latestMessage ?? {};
    spreadPeople(operation, [...(user ? [user] : []), ...(channel.users ?? [])], channel.roles);
    // This can set off `takeAsLatest`, which finds the entry recorded already and writes it with
    // the same channel, so the nested `spread` returns at once.
    if (message) operation.setItem("messages", message);
  }
}

class UsersrolesAction extends ItemAction<UsersRoles, "tenantId"> {
  override spread(operation: ChatOperation, { users, roles }: UsersRoles): void {
    spreadPeople(operation, users, roles);
  }
}

/**
 * Ten entries changed in one operation cost one count, since the set holds the same function once;
 * a new closure for each write would run ten times.
 */
class UnreadMessagesAction extends Action<ChatPaths, boolean | null> {
  override readonly listeners: Listeners<ChatPaths> = {
    userChannels: ({ afterwards }) => afterwards.add(afterChannelLoad),
  };
}

class ForbidChannelCreationAction extends Action<ChatPaths, boolean> {
  override readonly listeners: Listeners<ChatPaths> = {
    partners: ({ afterwards }) => afterwards.add(afterPartnersLoad),
  };
}

/** The keys of the chat's state that have rules of their own. */
export const chatActions: Actions<ChatPaths> = {
  partners: new ItemAction<ChatPartner, "tenantId">("tenantId"),
  userChannels: new UserChannelAction(),
  usersroles: new UsersrolesAction("tenantId"),
  messages: new ItemAction<ChatMessage, "messageId">("messageId"),
  users: new ItemAction<ChatUser, "userId">("userId"),
  roles: new ItemAction<ChatRole, "roleId">("roleId"),
  unreadMessages: new UnreadMessagesAction(),
  forbidChannelCreation: new ForbidChannelCreationAction(),
};

/** Writes those who are new or have changed. A stand-in never replaces somebody who is known. */
export function spreadPeople(
  operation: ChatOperation,
  users: readonly ChatUser[] = [],
  roles: readonly ChatRole[] = [],
): void {
  for (const user of users) {
    const held = operation.getItem("users", user.userId);
    if (!held || (!user.unknown && !compareShallow(user, held))) operation.setItem("users", user);
  }
  for (const role of roles)
    if (!compareShallow(role, operation.getItem("roles", role.roleId))) operation.setItem("roles", role);
}

/**
 * Message times decide, not the order of arrival: with 10:05 held, one from 10:03 or 10:05 changes
 * nothing. A removal comes without a message and leaves the entry alone.
 */
function takeAsLatest(operation: ChatOperation, message: ChatMessage | undefined): void {
  const entry = message && operation.getItem("userChannels", message.channelId);
  if (entry && (!entry.latestMessage || isLater(message, entry.latestMessage)))
    operation.setItem("userChannels", { ...entry, latestMessage: message });
}

function afterChannelLoad(operation: ChatOperation): void {
  // Latest "7" against read "5" is unread, against "7" it isn't. One such channel is enough; no
  // channels give false.
  operation.setItem("unreadMessages", operation.getItem("userChannels").some(isUnread));
}

function afterPartnersLoad(operation: ChatOperation): void {
  // Without partners this is false, so creation is forbidden, as by default.
  const mayInitiate = operation.getItem("partners").some((partner) => partner.canInitiateWith);
  operation.setItem("forbidChannelCreation", !mayInitiate);
}
