import type { Message } from "../../records/Message";

/** How a message stands among those that its author wrote one after the other. */
export interface PlaceInRun {
  isFirst: boolean;
  /** Of the messages of one minute, only the last does. */
  showsTime: boolean;
}

export function placeInRun(messages: readonly Message[], index: number): PlaceInRun {
  const [before, message, next] = [messages[index - 1], messages[index], messages[index + 1]];
  return {
    isFirst: before?.userId !== message?.userId,
    showsTime: next?.userId !== message?.userId || minuteOf(next) !== minuteOf(message),
  };
}

function minuteOf(message: Message | undefined): number {
  return Math.floor((message?.createdAt?.getTime() ?? 0) / 60_000);
}
