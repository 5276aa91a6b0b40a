import type { ChannelType, TopicReference, UserIdentity } from "../../base/transfer/chatProtocol";

export type Membership = UserIdentity & { channelId: string };

/** What the chat's windows ask its controllers for. */
declare module "../../core/app" {
  interface AppEvents {
    vexo_create_chat_channel: [type: ChannelType];
    /** Names the companies that read along, too. */
    vexo_chat_create_topic_channel: [
      topics: Partial<TopicReference> | readonly Partial<TopicReference>[],
      readers?: readonly string[],
    ];
    vexo_join_user_to_channel: [membership: Membership];
    vexo_unjoin_user_from_channel: [membership: Membership];
    vexo_chat_open_topic_event: [topic: TopicReference];
    vexo_chat_videocall_start: [channelId: string, channelName: string];
    /** Brings the window of the call to the front. */
    vexo_chat_videocall_show: [];
  }
}
