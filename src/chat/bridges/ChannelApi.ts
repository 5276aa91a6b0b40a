import { reportFailure } from "../../base/events/reportFailure";
import type { Collection } from "../../base/records/Collection";
import type { ChannelType, TopicReference } from "../../base/transfer/chatProtocol";
import { Channel, type UserChannel } from "../records/Channel";
import { buildTopicData, Topic } from "../records/Topic";
import type { ChatService } from "../services/ChatService";
import type { ViewBridge } from "./ViewBridge";

/** What the windows do with channels, in terms of records. */
export class ChannelApi {
  constructor(
    readonly service: ChatService,
    readonly bridge: ViewBridge,
    readonly channels: Collection<UserChannel>,
  ) {}

  /** Returns nothing when the channel can't be had. The request has given its notice then. */
  async getUserChannel({ channelId, force }: { channelId?: string; force?: boolean }) {
    if (!channelId) return undefined;
    try {
      await this.service.getUserChannel({ channelId, force });
    } catch (error) {
      reportFailure(error);
      return undefined;
    }
    this.bridge.flush();
    return this.channels.find(channelId);
  }

  /** The record that a new channel starts from. Topics of unknown types are left out. */
  createChannelStarter(type: ChannelType, given: readonly Partial<TopicReference>[] = []): Channel {
    const topics = given.flatMap(({ topicId, topicType }) => buildTopicData(topicId, topicType) ?? []);
    return new Channel({
      type,
      topics: type === "topic" ? topics.map((topic) => new Topic({ ...topic })) : [],
    });
  }

  /** The record has a `channelId` afterwards only if the server has stored it. */
  async createChannel(channel: Channel): Promise<Channel> {
    const { type, title, summary, imageUrl, users, roles } = channel;
    const topics = channel.topics.map(({ topicId, topicType }) => ({ topicId, topicType }));
    try {
      const stored = await this.service.createChannel({
        type,
        title,
        summary,
        imageUrl,
        users,
        roles,
        topics,
      });
      channel.commit();
      channel.load({ ...stored });
    } catch (error) {
      reportFailure(error);
    }
    return channel;
  }
}
