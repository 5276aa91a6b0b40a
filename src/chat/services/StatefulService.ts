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
  /** The events that are dropped during a silent write. */
  #suspended: readonly string[] = [];

  constructor(
    readonly state = ServiceManager.get(ChatState),
    readonly api = ServiceManager.get(ChatFacade),
  ) {
    for (const kind of changeKinds)
      state.events.on(kind, (path, value) => {
        const name = `${path}.${kind}` as keyof PathEvents;
        if (!this.#suspended.includes(name)) this.changes.fire(name, ...([value] as never));
      });
  }

  /** Silent, this service emits no event for that key. Other services still do. */
  setStateItem<Key extends keyof ChatPaths>(
    key: Key,
    value: Item<ChatPaths[Key]>,
    id?: string,
    silent = false,
  ) {
    return this.#write(silent ? [`${key}.add`, `${key}.replace`] : [], () =>
      this.state.setItem(key, value, id),
    );
  }

  removeStateItem(key: keyof ChatPaths, id?: string, silent = false): Promise<void> {
    return this.#write(silent ? [`${key}.remove`, `${key}.clear`] : [], () => this.state.removeItem(key, id));
  }

  /** Follows a key of the state, also when the cache is re-created. */
  protected watch<Key extends keyof ChatPaths>(key: Key): WatchedValue<ChatPaths[Key]> {
    return new WatchedValue(() => this.state.getItem(key));
  }

  async #write<T>(suspended: readonly string[], write: () => T): Promise<T> {
    await Promise.resolve(); // called by a listener, its events would come only after it has ended
    this.#suspended = suspended;
    try {
      return write();
    } finally {
      this.#suspended = [];
    }
  }
}
