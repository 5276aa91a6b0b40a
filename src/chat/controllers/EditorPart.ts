/*
 * Creates channels in two ways: `onCreateChannel` hands a starter to the wizard's window, while
 * `createTopicChannel` asks, validates and sends the request itself. Both run inside `use`, so the
 * view model lasts until the wizard's promise or the request has settled.
 */
import { raise } from "../../base/events/raise";
import type { ChannelType, TopicReference } from "../../base/transfer/chatProtocol";
import { UI } from "../../ui/UI";
import type { ViewData } from "./ViewData";

/** Creates channels: those between people in the wizard, those about a topic after a question. */
export class EditorPart {
  constructor(readonly viewData: ViewData) {}

  onCreateChannel(type: ChannelType): Promise<void> {
    return this.viewData.use((chat) => {
      const channel = chat.channelApi.createChannelStarter(type);
      return this.viewData.viewport.open("vexo-chat-editor-create", { chat, channel });
    });
  }

  async createTopicChannel(topics: readonly Partial<TopicReference>[]): Promise<void> {
    if (!(await UI.confirm("Create chat channel", "Are you sure you want to create a chat channel?"))) return;
    // Checked after the user has agreed but before `use`, so malformed topics cause neither a
    // login nor a request.
    if (topics.some(({ topicId, topicType }) => !topicId || !topicType))
      return raise({ msg: "Can't create topic channel: data is malformed" });
    await this.viewData.use(async ({ channelApi }) => {
      const starter = channelApi.createChannelStarter("topic", topics);
      const channel = await this.viewData.masked(() => channelApi.createChannel(starter));
      if (!channel.channelId) raise({ msg: "Error during channel creation" });
    });
  }
}
