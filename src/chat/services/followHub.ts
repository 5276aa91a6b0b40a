import { reportFailure } from "../../base/events/reportFailure";
import type { ChatChannel, ChatUser, TenantMembership } from "../../base/transfer/chatProtocol";
import { Notifications } from "../../data/notifications/Notifications";
import { createUnknownUser } from "../state/ChannelEntry";
import { changeEntry, moveReadMarker } from "../state/chatChanges";
import type { ChatService } from "./ChatService";

/** Lets the hub's events change the chat's state. Those about a channel without an entry are ignored, but for messages. */
export function followHub(service: ChatService): void {
  const { state } = service;
  const { events } = service.api;

  events.on("ReceiveMessage", ({ message, user }) => {
    service.keepMessage({ message, user: user ?? createUnknownUser(message.userId) });
    if (user) takeBack(service, message.channelId, user);
  });
  events.on("ReceiveChannelCreated", (channel) => keepAnnouncedChannel(service, channel));
  events.on("ReceiveLastSeenMessageUpdated", ({ channelId, messageId }) => {
    state.doOperation((operation) => moveReadMarker(operation, channelId, messageId));
    const hasNotice = Notifications.shown.some((notice) => notice.channelId === channelId && !notice.status);
    if (hasNotice) void Notifications.loadNews(); // who has read the message has read its notice
  });
  events.on("ReceiveVideoRoomUpdated", ({ channelId, participants }) =>
    state.doOperation((operation) =>
      changeEntry(operation, channelId, { videoRoomParticipants: participants?.length ?? 0 }),
    ),
  );

  events.on("ReceiveMemberAdded", ({ channelId, ...user }) =>
    changeMembers(service, channelId, user.tenantId, ({ members }) => ({
      members: withItem(members, user, "userId"),
    })),
  );
  events.on("ReceiveMemberRemoved", ({ channelId, tenantId, userId }) => {
    changeMembers(service, channelId, tenantId, ({ members }) => ({
      members: members?.filter((member) => member.userId !== userId),
    }));
    if (userId === state.getItem("currentUserId")) service.dropIfLost(channelId).catch(reportFailure);
  });
  events.on("ReceiveMemberRoleAdded", ({ channelId, ...role }) =>
    changeMembers(service, channelId, role.tenantId, ({ memberRoles }) => ({
      memberRoles: withItem(memberRoles, role, "roleId"),
    })),
  );
  events.on("ReceiveMemberRoleRemoved", ({ channelId, tenantId, roleId }) => {
    changeMembers(service, channelId, tenantId, ({ memberRoles }) => ({
      memberRoles: memberRoles?.filter((role) => role.roleId !== roleId),
    }));
    service.dropIfLost(channelId).catch(reportFailure);
  });
}

/** The event says nothing about this user's access: what is held stays until the real entry has come. */
function keepAnnouncedChannel(service: ChatService, channel: ChatChannel): void {
  const { channelId } = channel;
  const { access, videoRoomParticipants = 0 } = service.state.getItem("userChannels", channelId) ?? {};
  // The channel's id marks its start: whatever it holds already is new to this user.
  const readMessageId = service.state.hasItem("userChannels", channelId) ? undefined : channelId;
  service.addUserChannelToState({ channel, access, videoRoomParticipants, readMessageId });
  service.announceTopics(channel);
  service.getUserChannel({ channelId, force: true }).catch(reportFailure);
}

/** A deleted member who writes has been recovered, and can be answered. */
function takeBack(service: ChatService, channelId: string, user: ChatUser): void {
  const hadLeft = (member: ChatUser) => member.userId === user.userId && member.hasLeft;
  if (!service.state.getItem("userChannels", channelId)?.channel.users?.some(hadLeft)) return;
  changeMembers(service, channelId, user.tenantId, ({ members }) => ({
    members: members?.map((member) => (hadLeft(member) ? user : member)),
  }));
}

function changeMembers(
  service: ChatService,
  channelId: string,
  tenantId: string,
  change: (membership: TenantMembership) => Partial<TenantMembership>,
): void {
  const entry = service.state.getItem("userChannels", channelId);
  if (!entry?.channel.tenants?.some((membership) => membership.tenantId === tenantId)) return;
  const tenants = entry.channel.tenants.map((membership) =>
    membership.tenantId === tenantId ? { ...membership, ...change(membership) } : membership,
  );
  service.addUserChannelToState({ ...entry, channel: { ...entry.channel, tenants } });
}

/** The list with the item in place of the one that has its id, or at the end. */
function withItem<Item>(items: readonly Item[] | undefined, item: Item, id: keyof Item): Item[] {
  const place = items?.findIndex((other) => other[id] === item[id]) ?? -1;
  return place < 0
    ? [...(items ?? []), item]
    : (items ?? []).map((other, index) => (index === place ? item : other));
}
