import type { ChatRole, ChatUser } from "../../../base/transfer/chatProtocol";
import type { IconName } from "../../../ui/icons";
import type { Channel } from "../../records/Channel";
import { EventTopic, FormTopic, type Topic } from "../../records/Topic";

/** How a channel is shown. Its texts are plain: React encodes them, in titles and tips too. */
export interface ChannelLook {
  name: string;
  /** The small text above the name; only channels about a topic have one. It says which other companies read along. */
  superscript?: string;
  avatarUrl: string;
  /** Stands in for a missing picture. */
  glyph: IconName;
  hasParticipants: boolean;
}

type CompanyOf = (tenantId: string) => string | undefined;

const topicGlyphs: Partial<Record<string, IconName>> = { form: "receipt", taskEvent: "calendar-days" };

/** With `companyOf`, people and roles of a direct channel are named with their companies, and a topic with those that read. */
export function describeChannel(
  channel: Channel | undefined,
  currentUserId: string | undefined,
  companyOf?: CompanyOf,
): ChannelLook {
  const hasParticipants = channel?.hasParticipants(currentUserId) ?? false;
  const plain: ChannelLook = {
    name: hasParticipants ? (channel?.title ?? "") : "Unknown Channel",
    avatarUrl: channel?.imageUrl ?? "",
    glyph: "earth-europe",
    hasParticipants,
  };
  if (channel?.type === "private") return describeDirect(channel, currentUserId, plain, companyOf);
  if (channel?.type === "topic") return describeTopics(channel, plain, companyOf);
  return plain;
}

export function topicNameText({ details, topicId, topicType }: Topic): string {
  return details ? details.title : `${topicId} (${topicType})`;
}

export function getTopicGlyph(topicType: string | undefined): IconName {
  return topicGlyphs[topicType ?? ""] ?? "comments";
}

function describeDirect(
  { users, roles }: Channel,
  currentUserId: string | undefined,
  plain: ChannelLook,
  companyOf?: CompanyOf,
): ChannelLook {
  const nameOf = ({ name, tenantId }: ChatUser | ChatRole) => {
    const company = companyOf?.(tenantId);
    return company ? `${name} (${company})` : name;
  };
  const others = users.filter(({ userId }) => userId !== currentUserId);
  const only = others.length === 1 ? others[0] : undefined;
  return {
    ...plain,
    name: [...others, ...roles].map(nameOf).join(", ") || "Unknown User",
    avatarUrl: plain.avatarUrl || (only?.imageUrl ?? ""),
    glyph: only && !roles.length ? "user" : "users",
  };
}

function describeTopics(channel: Channel, plain: ChannelLook, companyOf?: CompanyOf): ChannelLook {
  const { topics } = channel;
  const details = topics.at(0)?.details;
  const companies = channel.tenants.flatMap(({ tenantId }) => companyOf?.(tenantId) ?? []);
  const readers = companies.length ? [`With ${companies.join(", ")}`] : [];
  return {
    ...plain,
    name: plain.hasParticipants ? topics.map(topicNameText).join("") : "Unknown Topic",
    superscript: [...readers, ...topics.map(kindOf)].filter(Boolean).join(" · "),
    avatarUrl: details instanceof FormTopic ? details.thumbnailUrl : plain.avatarUrl,
    glyph: getTopicGlyph(topics.at(0)?.topicType),
  };
}

function kindOf({ details }: Topic): string {
  return (details instanceof EventTopic ? details.eventType?.name : details?.templateName) ?? "";
}
