import { Emitter } from "../../base/events/Emitter";
import type { Item } from "../state/Action";
import { changeKinds } from "../state/Bag";
import type { ChatPaths } from "../state/ChatPaths";
import { ChatState } from "../state/ChatState";
import { ChatFacade } from "./ChatFacade";
import { ServiceManager } from "./ServiceManager";
import { WatchedValue } from "./WatchedValue";

/** The changes of the state, named after their paths: "messages.add". */
export type PathEvents = {
  [Key in keyof ChatPaths as `${Key}.${"add" | "replace" | "remove"}`]: [value: Item<ChatPaths[Key]>];
} & Record<`${keyof ChatPaths}.clear`, [items: unknown[]]>;

/** A service that keeps its data in the chat's state, and emits each change of that as an event of its own. */
export abstract class StatefulService {
  readonly changes = new Emitter<PathEvents>();

  constructor(
    readonly state = ServiceManager.get(ChatState),
    readonly api = ServiceManager.get(ChatFacade),
  ) {
    for (const kind of changeKinds)
      state.events.on(kind, (path, value) => {
        this.changes.fire(`${path}.${kind}` as keyof PathEvents, ...([value] as never));
      });
  }

  /** Follows a key of the state, also when the cache is re-created. */
  protected watch<Key extends keyof ChatPaths>(key: Key): WatchedValue<ChatPaths[Key]> {
    return new WatchedValue(() => this.state.getItem(key));
  }
}
