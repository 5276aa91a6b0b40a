/*
 * Answers chat requests by way of views and writers that act with the caller's rights. One hub and
 * one set of video rooms are created at registration and shared by the handlers, while chatFor
 * builds the rights, views and writers anew for each request. Handlers that change an existing
 * channel or its messages go through inChannel, which settles the rights, the channel and the
 * agreement of path and body before anything is written. A change to the membership returns a
 * record of its own, and later steps have to go on with that record.
 */
import type { FastifyRequest } from "fastify";
import { Type } from "typebox";
import { MOST_MESSAGE_LENGTH } from "../../src/base/transfer/chatProtocol.ts";
import { Refusal } from "../base/Refusal.ts";
import {
  anything,
  asks,
  count,
  flag,
  list,
  moment,
  number,
  object,
  some,
  takes,
  text,
  texts,
} from "../base/schemas.ts";
import { ChannelWriter } from "../chat/ChannelWriter.ts";
import { ChatHub } from "../chat/ChatHub.ts";
import { authored, ChatViews, chatRole, chatUser } from "../chat/ChatViews.ts";
import { MessageWriter } from "../chat/MessageWriter.ts";
import { VideoRooms } from "../chat/VideoRooms.ts";
import type { Api } from "../http/Api.ts";
import { isCorrected } from "../http/onTopOf.ts";
import { idForNew } from "../http/ownItems.ts";
import type { Server } from "../http/Server.ts";
import type { Channel } from "../records/Channel.ts";
import { worksFor } from "../session/profileOf.ts";

/**
 * Caps the take of channels and of messages alike. A larger number is lowered without an error.
 */
const MOST_PER_PAGE = 1000;

/**
 * The limit on imageUrl counts the characters of the whole data URL. Base64 spends four characters
 * on three bytes, so 50,000 characters hold a picture of roughly 37 KB.
 */
const newChannel = some({
  members: list(object({ tenantId: text, memberId: text }), { maxItems: 1000 }),
  memberRoleIds: texts,
  title: Type.String({ maxLength: 200 }),
  summary: Type.String({ maxLength: 2000 }),
  /** A picture at an address would reveal to its host who looks at the channel. */
  imageUrl: Type.String({ maxLength: 50_000, pattern: "^data:image/(jpeg|png|webp);base64,[\\w+/=]+$" }),
});
const topic = object({ topicId: text, topicType: Type.Enum(["form", "taskEvent"]) });
const newTopicChannel = object({ topics: list(topic, { minItems: 1, maxItems: 20 }) });
/**
 * The fields in the second argument may be left out. A body can repeat the channelId of the path,
 * and inChannel compares the two.
 */
const membership = object({ tenantId: text, userId: text }, { channelId: text });
const roleMembership = object({ tenantId: text, userRoleId: text }, { channelId: text });
/**
 * The pattern asks for at least one character other than white space, so a body of blanks is
 * turned down. A client may send attachments, but only as an empty list.
 */
const newMessage = object(
  { body: Type.String({ maxLength: MOST_MESSAGE_LENGTH, pattern: "\\S" }) },
  {
    channelId: text,
    copyId: text,
    sentAt: number,
    createdAt: moment,
    replyToMessageId: text,
    attachments: list(anything, { maxItems: 0 }),
  },
);

/** Channels, their members and messages, the hub that reports their changes, and the rooms of video calls. */
export function chatRoutes(app: Api, { store }: Server): void {
  // The rooms and the writers of each request are handed this same hub, so it has to exist before
  // them.
  const hub = new ChatHub(store);
  const rooms = new VideoRooms(store, hub);
  hub.serve(app);
  rooms.serve(app);

  // Builds its views without chatFor, which insists on chat: this route also has to answer a
  // tenant whose chat is off.
  app.get("/chat/status", { config: { slow: true } }, async (request) => {
    const { chat, videoCall } = request.caller.tenant.features;
    const views = new ChatViews(store, request);
    // A single unread channel settles the question, hence the limit of 1.
    const unread = await views.access.channels((channel) => views.isUnread(channel), 1);
    // Video calls depend on chat: with chat off and videoCall on, both flags come out false.
    return { isEnabled: chat, isVideoCallEnabled: chat && videoCall, hasUnread: unread.length > 0 };
  });

  app.get("/chat/partners", async (request) => {
    const { access } = chatFor(request);
    const partners = access.partners().map(({ tenantId, name }) => ({
      tenantId,
      tenantName: name,
      canInitiateWith: access.isInvitedBy(tenantId),
    }));
    return { partners };
  });

  app.get("/chat/usersroles", asks({ ids: texts }), async (request) => {
    const { access } = chatFor(request);
    // Repeated ids are answered once, and tenants with whom the caller can't start a chat are left
    // out instead of failing the request.
    const tenantIds = [...new Set(request.query.ids)].filter((tenantId) => access.canInitiateWith(tenantId));
    return { tenants: tenantIds.map(peopleOf) };
  });

  app.get(
    "/chat/channels",
    { ...asks({ skip: count, take: count, unreadOnly: flag, type: text }), config: { slow: true } },
    async (request) => {
      const { skip = 0, take = 100, unreadOnly, type } = request.query;
      const { access, views, describe } = chatFor(request);
      // Whether a channel is unread is worked out only if unreadOnly is set, and only for channels
      // of the wanted type.
      const isWanted = (channel: Channel) =>
        (!type || channel.type === type) && (!unreadOnly || views.isUnread(channel));
      // The limit has to include the skipped channels, as they are cut off only afterwards. With
      // skip 200 and take 5000 it is 1200, which leaves at most 1000 to describe.
      const wanted = await access.channels(isWanted, skip + Math.min(take, MOST_PER_PAGE));
      return { channels: wanted.slice(skip).map(describe) };
    },
  );

  app.get("/chat/channels/:channelId", async (request) => {
    const { access, describe } = chatFor(request);
    return describe(access.get(request.params.channelId));
  });

  for (const type of ["private", "public"] as const)
    app.post(`/chat/channels/${type}`, takes(newChannel), async (request) => {
      const { members = [], memberRoleIds, title, summary, imageUrl } = request.body;
      const { channels, describe } = chatFor(request);
      const invited = members.map(({ tenantId, memberId }) => ({ tenantId, userId: memberId }));
      // A private channel takes only the picture. A title or summary sent along is dropped without
      // an error.
      const draft = type === "public" ? { type, title, summary, imageUrl } : { type, imageUrl };
      const attempt = { channelId: idForNew(request), isCorrected: isCorrected(request.body) };
      return describe(channels.createBetween(draft, invited, memberRoleIds, attempt));
    });

  app.post("/chat/channels/topic", takes(newTopicChannel), async (request) => {
    const { channels, describe } = chatFor(request);
    return describe(channels.createAbout(request.body.topics));
  });

  app.post("/chat/channels/:channelId/members", takes(membership), async (request) => {
    const { channel, channels, messages, describe } = inChannel(request, request.params, request.body);
    // If the very same object comes back, nothing is marked as seen, nor is it when the caller
    // adds somebody else or the channel has no message yet. The steps below use joined, since
    // channel is the record from before the change.
    const joined = channels.addMember(channel, request.body);
    // Whoever joins has been looking at the conversation.
    if (request.body.userId === request.caller.userId && joined !== channel && channel.latestMessageId)
      messages.markSeen(joined, messages.get(joined, channel.latestMessageId));
    return describe(joined);
  });

  app.delete("/chat/channels/:channelId/members", takes(membership), async (request) => {
    const { channel, channels, describe } = inChannel(request, request.params, request.body);
    const left = channels.removeMember(channel, request.body);
    // Needs the record that results from the removal, as the earlier one still lists the member.
    // It also comes before describe, which counts who is in the room.
    rooms.dismissStrangers(left);
    return describe(left);
  });

  app.post("/chat/channels/:channelId/roles", takes(roleMembership), async (request) => {
    // Clients say userRoleId where the writer expects roleId, so the body can't be passed on whole
    // as it is for members.
    const { tenantId, userRoleId: roleId } = request.body;
    const { channel, channels, describe } = inChannel(request, request.params, request.body);
    return describe(channels.addRole(channel, { tenantId, roleId }));
  });

  app.delete("/chat/channels/:channelId/roles", takes(roleMembership), async (request) => {
    const { tenantId, userRoleId: roleId } = request.body;
    const { channel, channels, describe } = inChannel(request, request.params, request.body);
    // Losing a role can end the access of several people at once, so the rooms are checked here as
    // well.
    const left = channels.removeRole(channel, { tenantId, roleId });
    rooms.dismissStrangers(left);
    return describe(left);
  });

  const page = asks({ skip: count, take: count, startFrom: moment, channelId: text });
  app.get("/chat/channels/:channelId/messages", page, async (request) => {
    const { skip, take = 40, startFrom } = request.query;
    const { channel } = inChannel(request, request.params, request.query);
    // Brings the moment to UTC in one notation, so 12:00+02:00 becomes 10:00Z. Without startFrom
    // it stays undefined and sets no bound.
    const before = startFrom && new Date(startFrom).toISOString();
    // Read in descending order so that the limit cuts off older messages, then reversed for the
    // answer. With skip 40 and take 40, a client gets the 41st to 80th newest, the oldest of them
    // first.
    const newest = store.messages
      .by("channel", channel.channelId, {
        before,
        skip,
        limit: Math.min(take, MOST_PER_PAGE),
        descending: true,
      })
      .map((message) => authored(store, message));
    // Keyed by userId, so that the author of several messages is listed once. A message without a
    // user adds nobody.
    const users = new Map(newest.flatMap(({ user }) => (user ? [[user.userId, user]] : [])));
    return { users: [...users.values()], messages: newest.map(({ message }) => message).reverse() };
  });

  app.post("/chat/channels/:channelId/messages", takes(newMessage), async (request) => {
    const { channel, messages } = inChannel(request, request.params, request.body);
    return authored(store, messages.send(channel, request.body));
  });

  app.post("/chat/channels/:channelId/messages/:messageId/lastseen", async (request) => {
    const { channel, messages } = inChannel(request, request.params);
    // The id is looked up within the channel first, and markSeen gets the message found, not the
    // bare id.
    messages.markSeen(channel, messages.get(channel, request.params.messageId));
    return {};
  });

  app.get("/chat/video/access/:channelId", async (request) => {
    const { access, channel } = inChannel(request, request.params);
    return rooms.grantAccess(access, channel);
  });

  /** The caller's rights, and the means to read and write within them. */
  function chatFor(request: FastifyRequest) {
    // Both writers below share the access of these views, so reading and writing follow the same
    // rights.
    const views = new ChatViews(store, request);
    const { access } = views;
    access.mustHaveChat();
    return {
      access,
      views,
      channels: new ChannelWriter(access, hub),
      messages: new MessageWriter(access, hub),
      // The count is taken when describe is called, so changes to a room must come before it.
      describe: (channel: Channel) => views.userChannel(channel, rooms.countIn(channel)),
    };
  }

  /** For a request about one channel that the caller may read. Clients name it twice. */
  function inChannel(
    request: FastifyRequest,
    { channelId }: Record<string, string>,
    sent: { channelId?: string } = {},
  ) {
    // A channelId that is absent or empty in the body passes. Only one that differs from the path
    // is refused, and not before the caller's access to the channel in the path is settled.
    const chat = chatFor(request);
    const channel = chat.access.get(channelId);
    if (sent.channelId && sent.channelId !== channelId)
      throw new Refusal(400, "The request names two channels.");
    return { ...chat, channel };
  }

  // Doesn't check whether the caller may see these people. The tenant ids have to be filtered
  // beforehand.
  function peopleOf(tenantId: string) {
    const users = store.users
      .where((user) => worksFor(user, tenantId))
      .sort((a, b) => a.name.localeCompare(b.name));
    const roles = store.roles.where((role) => role.tenantId === tenantId);
    return {
      tenantId,
      users: users.map(({ userId }) => chatUser(store, { tenantId, userId })),
      roles: roles.map((role) => chatRole(store, role)),
    };
  }
}
