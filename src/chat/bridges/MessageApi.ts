import { reaction } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import type { Message } from "../records/Message";
import type { ChatService } from "../services/ChatService";
import type { Flushable, ViewBridge } from "./ViewBridge";

/** What the windows do with messages, in terms of records. */
export class MessageApi {
  constructor(
    readonly service: ChatService,
    readonly bridge: ViewBridge,
    readonly channels: Flushable,
  ) {}

  /** The record has a `messageId` afterwards only if the server has stored it. */
  async sendChatMessage(message: Message): Promise<Message> {
    const { channelId, body } = message;
    try {
      const stored = await this.service.sendChatMessage({ ...message.toStored(), channelId, body });
      message.commit();
      message.load({ ...stored });
      this.bridge.flush();
    } catch (error) {
      reportFailure(error);
    }
    return message;
  }

  updateLastSeenMessageTo({ channelId, messageId = "" }: Message): Promise<void> {
    const told = this.service.updateLastSeenChatMessage(channelId, messageId);
    this.channels.flush();
    return told;
  }

  /** Lets the first page of a channel's messages pass the batch: somebody is waiting for it. */
  showAtOnce(channelId: string, until: AbortSignal): void {
    reaction(
      () => this.service.state.getItem("userChannels", channelId)?.areMessagesLoaded,
      () => this.bridge.flush(),
      { signal: until },
    );
  }
}
