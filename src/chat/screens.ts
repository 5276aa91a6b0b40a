import type { AbstractForm } from "../data/documents/AbstractForm";
import type { Directory } from "../ui/screens";

export interface OpenChatOptions {
  channelId?: string;
  /** A message of that channel: the conversation opens on it. */
  highlightMessageId?: string;
  /** The card that opens when no channel is named. */
  defaultTarget?: "private" | "public" | "topic" | "feed" | "settings";
}

declare module "../core/app" {
  interface AppEvents {
    /** Opens the chat, on a channel if one is named. */
    vexo_open_chat: [options?: OpenChatOptions];
    /** Opens the latest channel about a document, or offers to create the first. */
    openformchat: [form: Pick<AbstractForm, "formId" | "chatChannels">, highlightMessageId?: string];
    /** A document has got a channel, here or elsewhere: its `chatChannels` lack it until they are loaded anew. */
    vexo_form_channel_created: [formId: string, channelId: string];
  }
}

export const chatScreens: Directory = {};
