import { observableRef } from "mobx";
import type { Collection } from "../../../base/records/Collection";
import type { Message } from "../../records/Message";

/**
 * The messages of one channel, the oldest first. A `View` would read those of all channels again for each that
 * arrives; this looks at the new ones only, because no message changes its channel or its time.
 */
export class ChannelMessages {
  @observableRef accessor records: readonly Message[] = [];

  constructor(
    readonly channelId: string,
    all: Collection<Message>,
    until: AbortSignal,
  ) {
    this.#add(all.records);
    all.events.on("add", (added) => this.#add(added), until);
    all.events.on("remove", (removed) => this.#drop(removed), until);
    all.events.on("clear", (removed) => this.#drop(removed), until);
  }

  #add(messages: readonly Message[]): void {
    const own = messages.filter(({ channelId }) => channelId === this.channelId).sort(byTime);
    if (!own.length) return;
    const last = this.records.at(-1);
    const joined = this.records.concat(own);
    this.records = last && byTime(last, own[0]) > 0 ? joined.sort(byTime) : joined;
  }

  #drop(messages: readonly Message[]): void {
    const gone = new Set(messages);
    this.records = this.records.filter((message) => !gone.has(message));
  }
}

function byTime(a: Message, b: Message): number {
  return Number(a.createdAt) - Number(b.createdAt);
}
