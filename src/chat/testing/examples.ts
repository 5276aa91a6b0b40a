import type { ChatChannel, ChatMessage, ChatUser, ChatUserChannel } from "../../base/transfer/chatProtocol";

export const me: ChatUser = { userId: "me", name: "Ingrid Solberg", tenantId: "own" };
export const minh: ChatUser = { userId: "minh", name: "Minh Tran", tenantId: "own" };

/** The message of that number, written so many seconds after the channel was created. */
export function message(number: number, changes: Partial<ChatMessage> = {}): ChatMessage {
  const createdAt = new Date(Date.UTC(2026, 0, 1, 10, 0, number)).toISOString();
  return {
    messageId: `m${number}`,
    channelId: "c",
    userId: "minh",
    body: `Text ${number}`,
    createdAt,
    ...changes,
  };
}

/** A direct channel between two, as the server sends it. */
export function userChannel(
  channel: Partial<ChatChannel> = {},
  changes: Partial<ChatUserChannel> = {},
): ChatUserChannel {
  return {
    channel: {
      channelId: "c",
      type: "private",
      createdAt: message(0).createdAt,
      tenants: [{ tenantId: "own", members: [me, minh] }],
      ...channel,
    },
    readMessageId: "m0",
    access: { permission: "readReply", canVideoCall: true },
    ...changes,
  };
}
