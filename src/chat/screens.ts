import type { AbstractForm } from "../data/documents/AbstractForm";
import type { Directory } from "../ui/screens";
import type { Target } from "./state/ChatPaths";
import type { VideoCallInputs } from "./video/VideoCallController";
import type { ChatWindowInputs } from "./views/ChatWindowController";
import type { CreateChannelInputs } from "./views/editor/CreateChannelController";

export interface OpenChatOptions {
  channelId?: string;
  /** A message of that channel: the conversation opens on it. */
  highlightMessageId?: string;
  /** The card that opens when no channel is named. */
  defaultTarget?: Target;
}

export type ChatForm = Pick<AbstractForm, "formId" | "chatChannels" | "partnerNames">;

declare module "../core/app" {
  interface AppEvents {
    /** Opens the chat, on a channel if one is named. */
    vexo_open_chat: [options?: OpenChatOptions];
    /** Opens the latest channel about a document, or offers to create the first. */
    openformchat: [form: ChatForm, highlightMessageId?: string];
    /** A document has got a channel, here or elsewhere: its `chatChannels` lack it until they are loaded anew. */
    vexo_form_channel_created: [formId: string, channelId: string];
  }
}

// The chat's controllers open these. Everybody else fires the events above.
declare module "../ui/screens/directory" {
  interface Screens {
    "vexo-chat": { inputs: ChatWindowInputs; answer: undefined };
    "vexo-chat-editor-create": { inputs: CreateChannelInputs; answer: undefined };
    "vexo-videocall": { inputs: VideoCallInputs; answer: undefined };
  }
}

export const chatScreens = {
  "vexo-chat": () => import("./views/ChatWindow"),
  "vexo-chat-editor-create": () => import("./views/editor/CreateChannel"),
  "vexo-videocall": () => import("./video/VideoCall"),
} satisfies Directory;
