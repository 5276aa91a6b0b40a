import type { ChatMessage, ChatUser } from "../../base/transfer/chatProtocol";
import { type ChannelEntry, isLater, withParticipants } from "./ChannelEntry";
import { type ChatOperation, spreadPeople } from "./chatActions";

/** The one way to change an entry: it is read right before, and only the given fields change. */
export function changeEntry(
  operation: ChatOperation,
  channelId: string,
  changes: Partial<ChannelEntry>,
): void {
  const entry = operation.getItem("userChannels", channelId);
  const names = Object.keys(changes) as (keyof ChannelEntry)[];
  if (entry && names.some((name) => entry[name] !== changes[name]))
    operation.setItem("userChannels", { ...entry, ...changes });
}

/** Stores messages of one channel, and makes their authors its participants. */
export function keepMessages(
  operation: ChatOperation,
  channelId: string,
  messages: readonly ChatMessage[],
  authors: readonly ChatUser[],
): void {
  spreadPeople(operation, authors);
  operation.setItems("messages", messages);
  const held = operation.getItem("userChannels", channelId)?.participants ?? [];
  changeEntry(operation, channelId, { participants: withParticipants(held, authors) });
}

/** A marker never moves backwards, in whatever order events and answers come. */
export function moveReadMarker(operation: ChatOperation, channelId: string, messageId: string): void {
  const read = operation.getItem(
    "messages",
    operation.getItem("userChannels", channelId)?.readMessageId ?? "",
  );
  if (read && !isLater(operation.getItem("messages", messageId), read)) return;
  changeEntry(operation, channelId, { readMessageId: messageId });
}
