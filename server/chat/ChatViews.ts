/*
 * Turns stored channels, messages, users and roles into what the chat pages receive, for the
 * caller of one request. The core is the description of a channel, which looks up its people,
 * roles, topics and latest message in the store; the list entry of a user adds permission and
 * reading state to it. Records that can't be found become undefined and are dropped from lists, so
 * one missing user or role doesn't spoil a channel. The functions for messages, users and roles
 * need no request and also serve the writers and the hub.
 */
import type { FastifyRequest } from "fastify";
import type {
  AuthoredMessage,
  ChatChannel,
  ChatRole,
  ChatUser,
  ChatUserChannel,
  TopicReference,
  UserIdentity,
} from "../../src/base/transfer/chatProtocol.ts";
import { ChatAccess } from "../forms/ChatAccess.ts";
import { FormViews } from "../forms/FormViews.ts";
import { maySeeTopic, onlookersOf } from "../forms/topics.ts";
import { type Channel, type Message, markerId, type RoleIdentity, tenantIdsOf } from "../records/Channel.ts";
import type { Item } from "../records/Item.ts";
import type { Store } from "../store/openStore.ts";

/** Channels as the sender of a request sees them. */
export class ChatViews {
  readonly access: ChatAccess;

  constructor(
    readonly store: Store,
    readonly request: FastifyRequest,
  ) {
    this.access = new ChatAccess(store, request.caller);
  }

  userChannel(channel: Channel, videoRoomParticipants: number): ChatUserChannel {
    const access = this.access.accessTo(channel);
    // Without a marker a channel counts as read. A member who has read nothing gets the channel's id as one.
    const start = this.access.isMember(channel) ? channel.channelId : undefined;
    // The description itself doesn't ask for the permission, so the latest message is taken out
    // below when the permission is "none".
    const described = this.channel(channel);
    return {
      channel: access.permission === "none" ? { ...described, latestMessage: undefined } : described,
      readMessageId: this.#readMessageId(channel) ?? start,
      access,
      videoRoomParticipants,
    };
  }

  channel(channel: Channel): ChatChannel {
    const { store, request } = this;
    const { channelId, title, summary, type, createdAt, imageUrl, members, roles, topics } = channel;
    const latest = store.messages.get(channel.latestMessageId ?? "");
    // A company that is both a member's and an onlooker's is listed once. One that only looks on
    // appears with empty lists unless it has members or roles here.
    const tenantIds = new Set([...tenantIdsOf(channel), ...onlookersOf(store, channel, request.caller)]);
    // An empty array adds nothing in flatMap. That drops the people and roles of other companies
    // as well as those that chatUser or chatRole can't find.
    const tenants = [...tenantIds].map((tenantId) => ({
      tenantId,
      members: members.flatMap((member) => (member.tenantId === tenantId && chatUser(store, member)) || []),
      memberRoles: roles.flatMap((role) => (role.tenantId === tenantId && chatRole(store, role)) || []),
    }));
    return {
      channelId,
      title,
      summary,
      type,
      createdAt,
      imageUrl,
      tenants,
      topics: topics.map((topic) => ({ ...topic, topicDetails: topicDetails(store, request, topic) })),
      latestMessage: latest && authored(store, latest),
    };
  }

  /**
   * Compares ids and not times. A channel without messages is never unread; one with a message but
   * without a marker is, although userChannel may send no marker for it.
   */
  isUnread(channel: Channel): boolean {
    return channel.latestMessageId !== undefined && channel.latestMessageId !== this.#readMessageId(channel);
  }

  #readMessageId(channel: Channel): string | undefined {
    return this.store.readMarkers.get(markerId(channel, this.request.caller))?.messageId;
  }
}

/**
 * The company is taken out of the message and used to describe the author. The message itself goes
 * out without it.
 */
export function authored(store: Store, { tenantId, ...message }: Message): AuthoredMessage {
  return { message, user: chatUser(store, { tenantId, userId: message.userId }) };
}

export function chatUser(store: Store, { tenantId, userId }: UserIdentity): ChatUser | undefined {
  const user = store.users.get(userId);
  // A user who is gone from the users may still have a name among the former ones. Such a person
  // is shown with an empty image and hasLeft true, so old messages keep their author's name.
  const name = (user ?? store.formerUsers.get(userId))?.name;
  if (name === undefined) return undefined;
  // A person also counts as gone when the whole company is disabled, even if the user record is
  // intact.
  const hasLeft = !user || user.del || store.tenants.get(tenantId)?.disabled;
  return { userId, tenantId, name, imageUrl: String(user?.photoUrl ?? ""), hasLeft };
}

export function chatRole(store: Store, { tenantId, roleId }: RoleIdentity): ChatRole | undefined {
  const role = store.roles.get(roleId);
  return role && { roleId, tenantId, name: role.name };
}

/** Nothing for a task that is gone, or for what the caller may no longer see. A deleted document keeps its title. */
function topicDetails(store: Store, request: FastifyRequest, topic: TopicReference): Item | undefined {
  const deleted = store.deletedForms.get(topic.topicId);
  if (deleted?.templateId) return { ...deleted, contributorIds: [] };
  if (!maySeeTopic(store, request.caller, topic)) return undefined;
  // The id alone decides, not the topic's type: tasks are tried first, then forms.
  const task = store.tasks.get(topic.topicId);
  if (task) {
    const { id, tenantId, title, description, startAt, endAt, taskEventTypeId } = task;
    return {
      eventId: id,
      taskEventId: id,
      tenants: [tenantId],
      title,
      description,
      startAt,
      endAt,
      taskEventTypeId,
    };
  }
  const form = store.forms.get(topic.topicId);
  if (!form) return undefined;
  const { formId, templateId, title, templateName, thumbnail } = new FormViews(store, request).listed(form);
  // Owner and last editor only: reading every version would slow each list of channels down.
  const editors = [form.ownerId, store.formVersions.last("form", form.formId)?.userId];
  // An owner who was also the last editor appears once: u1 and u1 give one id. A form without
  // versions has no last editor, and that undefined is filtered out.
  const contributorIds = [...new Set(editors.filter((userId) => userId !== undefined))];
  return {
    formId,
    tenantId: form.tenantId,
    templateId,
    title,
    templateName,
    thumbnailUrl: thumbnail,
    contributorIds,
  };
}
