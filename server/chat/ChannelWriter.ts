import { clock } from "../../src/base/dates/clock.ts";
import {
  canReadMessages,
  type TopicReference,
  type UserIdentity,
} from "../../src/base/transfer/chatProtocol.ts";
import { Refusal } from "../base/Refusal.ts";
import type { ChatAccess } from "../forms/ChatAccess.ts";
import { contributorsOf, maySeeTopic, mustAllowChat, peopleAtPartner } from "../forms/topics.ts";
import {
  byActivity,
  type Channel,
  isNamedMember,
  memberKey,
  type RoleIdentity,
  signatureOf,
  tenantIdsOf,
} from "../records/Channel.ts";
import { newId } from "../store/newId.ts";
import type { ChatHub } from "./ChatHub.ts";
import { chatRole, chatUser } from "./ChatViews.ts";

/** So many people are members of a new channel about documents. A partner can have a thousand. */
const MOST_AT_FIRST = 50;

type Draft = Pick<Channel, "type" | "title" | "summary" | "imageUrl">;

/**
 * Creates channels and changes their members, in the name of one caller. Asked for a channel that is there already, it
 * returns that one: an answer may have been lost, and two people need only one conversation.
 */
export class ChannelWriter {
  constructor(
    readonly access: ChatAccess,
    readonly hub: ChatHub,
    /** Examples are written as if in the past. */
    readonly present: () => number = clock.now,
  ) {}

  createBetween(
    draft: Draft,
    invited: readonly UserIdentity[],
    roleIds: readonly string[] = [],
    { channelId = newId(), isCorrected = false } = {},
  ): Channel {
    for (const member of invited) this.#mustInvite(member);
    const roles = [...new Set(roleIds)].map((roleId) => this.#invitedRole(roleId));
    const channel = this.#draft(draft, invited, { roles });
    if (channel.members.length + roles.length < 2) throw new Refusal(400, "Choose somebody to write to.");
    const { channels } = this.access.store;
    const earlier = channels.get(channelId);
    // An attempt that was held up on the line must not undo the correction that overtook it.
    if (earlier && !isCorrected && earlier.type === draft.type) return earlier;
    const unwritten = earlier?.latestMessageId ? undefined : earlier;
    const [twin] = channels
      .by("signature", signatureOf(channel))
      .filter((other) => other.channelId !== unwritten?.channelId && this.access.hears(other))
      .sort(byActivity);
    if (unwritten) this.#tellThoseLeftOut(unwritten, twin ? undefined : channel);
    if (unwritten && twin) channels.remove(channelId);
    return twin ?? this.#create(earlier && !unwritten ? channel : { ...channel, channelId });
  }

  /**
   * Those who have worked on the topics are members from the start. Of several partners, only those of the one that did so
   * last. Where nobody of the only one has, all are whom the documents were shared with.
   */
  createAbout(given: readonly TopicReference[]): Channel {
    const { store, caller } = this.access;
    const topics = given.map(({ topicId, topicType }) => ({ topicId, topicType }));
    for (const topic of topics) mustAllowChat(store, caller, topic);
    const channel = this.#draft({ type: "topic" }, [], { topics });
    const twin = this.access
      .channelsAbout(topics[0].topicId)
      .findLast((other) => signatureOf(other) === signatureOf(channel));
    if (twin) return this.addMember(twin, caller);
    for (const topic of topics) this.access.mustInitiateAbout(topic);

    const contributors = topics.flatMap((topic) => contributorsOf(store, topic));
    this.#bringIn(channel, contributors.reverse());
    const people = topics.flatMap((topic) => peopleAtPartner(store, topic));
    if (!people.some(({ tenantId }) => tenantIdsOf(channel).includes(tenantId)))
      this.#bringIn(channel, people);
    return this.#create(channel);
  }

  /** Whoever may read a channel may join it. Members bring in others, unless it is private. */
  addMember(channel: Channel, { tenantId, userId }: UserIdentity): Channel {
    const member = { tenantId, userId };
    if (isNamedMember(channel, member)) return channel;
    const members = [...channel.members, member];
    if (!this.#isCaller(member)) {
      this.#mustExtend(channel);
      const invited = this.#mustInvite(member);
      const isAllowed = seesTopics(invited, channel) && mayRead(invited, { ...channel, members });
      if (channel.type === "topic" && !isAllowed)
        throw new Refusal(403, "This user may not see what the channel is about.");
    }
    const changed = this.#change(channel, { members });
    const user = chatUser(this.access.store, member);
    if (user) this.hub.tellMembers(changed, "ReceiveMemberAdded", { ...user, channelId: channel.channelId });
    return changed;
  }

  removeMember(channel: Channel, { tenantId, userId }: UserIdentity): Channel {
    const member = { tenantId, userId };
    if (!this.#isCaller(member)) this.#mustAdminister(channel, tenantId);
    if (!isNamedMember(channel, member)) return channel;
    this.hub.tellMembers(channel, "ReceiveMemberRemoved", { ...member, channelId: channel.channelId });
    return this.#change(channel, {
      members: channel.members.filter((other) => memberKey(other) !== memberKey(member)),
    });
  }

  addRole(channel: Channel, { tenantId, roleId }: RoleIdentity): Channel {
    this.#mustExtend(channel);
    const role = this.#invitedRole(roleId);
    const isAllowed =
      role.tenantId === tenantId && (channel.type !== "topic" || tenantId === this.access.caller.tenantId);
    if (!isAllowed) throw new Refusal(403, "This role can't be added to the channel.");
    if (channel.roles.some((other) => other.roleId === roleId)) return channel;
    const changed = this.#change(channel, { roles: [...channel.roles, role] });
    const added = chatRole(this.access.store, role);
    if (added)
      this.hub.tellMembers(changed, "ReceiveMemberRoleAdded", { ...added, channelId: channel.channelId });
    return changed;
  }

  removeRole(channel: Channel, { tenantId, roleId }: RoleIdentity): Channel {
    this.#mustAdminister(channel, tenantId);
    const roles = channel.roles.filter((role) => role.roleId !== roleId || role.tenantId !== tenantId);
    if (roles.length === channel.roles.length) return channel;
    this.hub.tellMembers(channel, "ReceiveMemberRoleRemoved", {
      channelId: channel.channelId,
      tenantId,
      roleId,
    });
    return this.#change(channel, { roles });
  }

  /** Makes those members of a new channel who may read it and be written to. */
  #bringIn(channel: Channel, people: readonly UserIdentity[]): void {
    for (const user of people) {
      if (channel.members.length === MOST_AT_FIRST) return;
      if (
        !isNamedMember(channel, user) &&
        this.access.canInitiateWith(user.tenantId) &&
        mayRead(this.access.of(user), channel)
      )
        channel.members.push(user);
    }
  }

  #draft(
    draft: Draft,
    others: readonly UserIdentity[],
    rest: Partial<Pick<Channel, "roles" | "topics">>,
  ): Channel {
    const { caller } = this.access;
    const members = new Map(
      [caller, ...others].map(({ tenantId, userId }) => [
        memberKey({ tenantId, userId }),
        { tenantId, userId },
      ]),
    );
    const createdAt = new Date(this.present()).toISOString();
    return {
      ...draft,
      channelId: newId(),
      tenantId: caller.tenantId,
      createdAt,
      lastActivity: createdAt,
      members: [...members.values()],
      roles: [],
      topics: [],
      ...rest,
    };
  }

  #create(channel: Channel): Channel {
    this.hub.tellOfChannel(channel, "ReceiveChannelCreated");
    return this.access.store.channels.put(channel);
  }

  /** Its founder has chosen other people before the answer came, and before anybody has written in it. */
  #tellThoseLeftOut(earlier: Channel, channel: Channel = { ...earlier, members: [], roles: [] }): void {
    const { channelId } = earlier;
    for (const member of earlier.members)
      if (!isNamedMember(channel, member))
        this.hub.tellMembers(earlier, "ReceiveMemberRemoved", { ...member, channelId });
    for (const role of earlier.roles)
      if (!channel.roles.some(({ roleId }) => roleId === role.roleId))
        this.hub.tellMembers(earlier, "ReceiveMemberRoleRemoved", { ...role, channelId });
  }

  /** To those who have just come in, the channel is a new one. */
  #change(channel: Channel, changes: Partial<Channel>): Channel {
    const changed = this.access.store.channels.change(channel, changes);
    this.hub.tellOfChannel(changed, "ReceiveChannelCreated", (listener) => !listener.isMember(channel));
    this.hub.tellOfChannel(changed, "ReceiveChannelUpdated", (listener) => listener.isMember(channel));
    return changed;
  }

  #isCaller(user: UserIdentity): boolean {
    return memberKey(user) === memberKey(this.access.caller);
  }

  #mustExtend(channel: Channel): void {
    this.access.mustReply(channel);
    if (channel.type === "private")
      throw new Refusal(403, "No new members can be added to a private channel.");
  }

  /** Others are taken out only by an administrator of their own company who is in the channel. */
  #mustAdminister(channel: Channel, tenantId: string): void {
    const { caller } = this.access;
    if (!this.access.isMember(channel) || !caller.has() || caller.tenantId !== tenantId)
      throw new Refusal(403, "You may not take others out of this channel.");
  }

  #mustInvite(user: UserIdentity): ChatAccess {
    this.access.mustInitiateWith(user.tenantId);
    const invited = this.access.of(user);
    if (!invited) throw new Refusal(404, "One of these users doesn't exist any more.");
    return invited;
  }

  #invitedRole(roleId: string): RoleIdentity {
    const tenantId = this.access.store.roles.get(roleId)?.tenantId ?? "";
    this.access.mustInitiateWith(tenantId);
    return { tenantId, roleId };
  }
}

function seesTopics({ store, caller }: ChatAccess, { topics }: Channel): boolean {
  return topics.every((topic) => maySeeTopic(store, caller, topic));
}

function mayRead(access: ChatAccess | undefined, channel: Channel): boolean {
  return canReadMessages(access?.permissionIn(channel));
}
