import {
  type ChannelAccess,
  canReadMessages,
  canSendMessages,
  type Permission,
  type TopicReference,
  type UserIdentity,
} from "../../src/base/transfer/chatProtocol.ts";
import { Refusal } from "../base/Refusal.ts";
import { byActivity, type Channel, isNamedMember, memberKey, tenantIdsOf } from "../records/Channel.ts";
import type { Tenant } from "../records/records.ts";
import { Caller } from "../session/Caller.ts";
import { partnersOf, worksFor } from "../session/profileOf.ts";
import { doInPortions } from "../store/inPortions.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipOf } from "../store/partnerNotes.ts";
import { goesOn, isMeantFor, isSwitchedOff, isWithheld, maySeeTopic, ownerOf } from "./topics.ts";

const ranks: readonly Permission[] = ["none", "read", "readReply", "readReplyInitiate"];

/** Which channels a caller has, what may be done in them, and who may be written to. */
export class ChatAccess {
  constructor(
    readonly store: Store,
    readonly caller: Caller,
  ) {}

  /**
   * The channels that the caller is a member of and may read, the latest activity first. Rights are slow to work out:
   * only those of wanted channels are, and only until there are enough.
   */
  async channels(isWanted: (channel: Channel) => boolean, most: number): Promise<Channel[]> {
    const wanted = new Map<string, Pick<Channel, "lastActivity">>();
    await doInPortions(this.store, this.#joined(), (channel) => {
      if (isWanted(channel)) wanted.set(channel.channelId, { lastActivity: channel.lastActivity });
    });
    const latestFirst = [...wanted].sort(([, one], [, other]) => byActivity(one, other));
    const found: Channel[] = [];
    const untilEnough = function* () {
      for (const [channelId] of latestFirst) if (found.length < most) yield channelId;
    };
    await doInPortions(this.store, untilEnough(), (channelId) => {
      const channel = this.store.channels.get(channelId);
      if (channel && this.hears(channel)) found.push(channel);
    });
    return found;
  }

  /** Read one by one: there can be thousands, each with a picture. */
  *#joined(): Generator<Channel> {
    const { channels } = this.store;
    yield* channels.each("member", memberKey(this.caller));
    for (const roleId of this.caller.user.userRoleIds) yield* channels.each("role", roleId);
  }

  /** The channels in which the caller can go on talking about a document, the latest last. */
  channelsAbout(topicId: string): Channel[] {
    return this.store.channels
      .by("topic", topicId)
      .filter((each) => canReadMessages(this.permissionIn(each)) && goesOn(this.store, each));
  }

  /** The channel, if the caller may read it; otherwise the request ends. */
  get(channelId: string): Channel {
    const channel = this.store.channels.get(channelId);
    if (!channel || !canReadMessages(this.permissionIn(channel)))
      throw new Refusal(404, "This channel is not available.");
    return channel;
  }

  mustReply(channel: Channel): void {
    if (!canSendMessages(this.permissionIn(channel)))
      throw new Refusal(403, "You may not write in this channel.");
  }

  mustHaveChat(): void {
    if (!this.caller.tenant.features.chat)
      throw new Refusal(403, "The chat is switched off for your company.");
  }

  accessTo(channel: Channel): ChannelAccess {
    const permission = this.permissionIn(channel);
    return { permission, canVideoCall: this.caller.tenant.features.videoCall && canSendMessages(permission) };
  }

  /**
   * Members write. Others read what is public in their company, and what is about something that they may see.
   * Nobody reads about a document without the right to it, whether a member by name or through a role. Where the chat has
   * been switched off, members read what was written.
   */
  permissionIn(channel: Channel): Permission {
    if (channel.topics.some((topic) => isWithheld(this.store, this.caller, topic))) return "none";
    const isMember = this.isMember(channel);
    if (!isMember && !this.#mayLookInto(channel)) return "none";
    const mayWrite = isMember && !channel.topics.some((topic) => isSwitchedOff(this.store, topic));
    return lowest(mayWrite ? "readReply" : "read", this.#companyLimit(channel));
  }

  /** By name, or through a role. */
  isMember(channel: Channel): boolean {
    const { tenantId, user } = this.caller;
    const hasRole = channel.roles.some(
      (role) => role.tenantId === tenantId && user.userRoleIds.includes(role.roleId),
    );
    return hasRole || isNamedMember(channel, this.caller);
  }

  /** Whether the channel's events are for the caller. */
  hears(channel: Channel): boolean {
    return this.isMember(channel) && canReadMessages(this.permissionIn(channel));
  }

  /** The caller's company and those of its partners that have a chat. */
  partners(): Tenant[] {
    const { tenant } = this.caller;
    return [tenant, ...partnersOf(tenant.tenantId, this.store)].filter(
      ({ features, disabled }) => features.chat && !disabled,
    );
  }

  canInitiateWith(tenantId: string): boolean {
    return this.partners().some((partner) => partner.tenantId === tenantId) && this.isInvitedBy(tenantId);
  }

  /** Whether one of `partners()` lets the caller's company start conversations. */
  isInvitedBy(tenantId: string): boolean {
    return tenantId === this.caller.tenantId || this.#grantedBy(tenantId) === "readReplyInitiate";
  }

  mustInitiateWith(tenantId: string): void {
    if (!this.canInitiateWith(tenantId)) throw notInvited();
  }

  /** A talk among colleagues is one with the company, too, whose document it is about: its people read that. */
  mustInitiateAbout(topic: TopicReference): void {
    if (!this.isInvitedBy(ownerOf(this.store, topic) ?? "")) throw notInvited();
  }

  /** The rights of somebody else, who must work for that company. */
  of({ tenantId, userId }: UserIdentity): ChatAccess | undefined {
    const tenant = this.store.tenants.get(tenantId);
    const user = this.store.users.get(userId);
    if (!tenant || !user || !worksFor(user, tenantId)) return undefined;
    return new ChatAccess(this.store, Caller.of(this.store, user, tenant));
  }

  #mayLookInto(channel: Channel): boolean {
    const { store, caller } = this;
    if (channel.type !== "topic")
      return channel.type === "public" && tenantIdsOf(channel).includes(caller.tenantId);
    return (
      isMeantFor(store, channel, caller.tenantId) &&
      channel.topics.every((topic) => maySeeTopic(store, caller, topic))
    );
  }

  /**
   * The least that the other companies grant which take part in a channel, or whose documents it is about. The founding one
   * can always read what was written.
   */
  #companyLimit(channel: Channel): Permission {
    const own = this.caller.tenantId;
    if (!this.caller.tenant.features.chat) return "none";
    const owners = channel.topics.flatMap((topic) => ownerOf(this.store, topic) ?? []);
    const grants = [...tenantIdsOf(channel), ...owners]
      .filter((tenantId) => tenantId !== own)
      .map((tenantId) => this.#grantedBy(tenantId) ?? (tenantId === channel.tenantId ? "none" : "readReply"));
    const limit = lowest("readReply", ...grants);
    return limit === "none" && channel.tenantId === own ? "read" : limit;
  }

  /** What a company lets the caller's do: everything, until it says otherwise. Nothing when they are no partners. */
  #grantedBy(tenantId: string): Permission | undefined {
    const partnership = partnershipOf(this.store, tenantId, this.caller.tenantId);
    if (!partnership) return undefined;
    if (partnership.connectionDisabled) return "none";
    const noted = partnership.notes[tenantId]?.chatPermission || "readReplyInitiate";
    return ranks.find((rank) => rank === noted) ?? "none";
  }
}

/** Before a document is deleted: whoever may not read its channels now must not get them back once it is gone. */
export function settleMembersAbout(access: ChatAccess, formId: string): void {
  const { channels } = access.store;
  for (const channel of channels.by("topic", formId)) {
    const members = channel.members.filter((member) => access.of(member)?.hears(channel));
    channels.change(channel, { members, roles: [] });
  }
}

function notInvited(): Refusal {
  return new Refusal(403, "You may not start conversations with this company.");
}

function lowest(...permissions: Permission[]): Permission {
  return ranks[Math.min(...permissions.map((permission) => ranks.indexOf(permission)))];
}
