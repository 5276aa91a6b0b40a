import { action, reaction } from "mobx";
import type { Collection } from "../../base/records/Collection";
import type { Entity } from "../../base/records/Entity";
import type { StatefulService } from "../services/StatefulService";
import type { Item } from "../state/Action";
import type { ChatPaths } from "../state/ChatPaths";
import { type CollectionKey, StoreBridge } from "./StoreBridge";

/** For members of a model, the paths of the state that they mirror. */
export type PathMap<Model> = { [Member in keyof Model]?: keyof ChatPaths };

const boundTargets = new WeakSet<object>();

/** Ties the models and collections of one view to a service's state, until the view ends. */
export class ViewBridge {
  readonly #stores: { flush(): void }[] = [];

  constructor(
    readonly service: StatefulService,
    readonly until: AbortSignal,
  ) {}

  bindStore<R extends Entity>(target: Collection<R>, key: CollectionKey): StoreBridge<R> {
    this.#claim(target);
    const bridge = new StoreBridge(target, this.service, key, this.until);
    this.#stores.push(bridge);
    return bridge;
  }

  /** Brings all its collections up to date at once. */
  @action
  flush(): void {
    for (const store of this.#stores) store.flush();
  }

  /** Keeps observable members and paths alike, both ways. The state's values come first. */
  bindViewModel<Model extends object>(target: Model, pathMap: PathMap<Model>): void {
    this.#claim(target);
    for (const [member, path] of Object.entries(pathMap))
      this.#bindMember(target, member, path as keyof ChatPaths);
  }

  #bindMember(target: object, member: string, path: keyof ChatPaths): void {
    const { state } = this.service;
    const options = { signal: this.until };
    reaction(
      () => state.getItem(path),
      (value) => Reflect.set(target, member, value),
      { ...options, fireImmediately: true },
    );
    reaction(
      () => Reflect.get(target, member) as Item<ChatPaths[typeof path]>,
      (value) => {
        if (value === state.getItem(path)) return; // it has come from there
        if (value === undefined || value === null) state.removeItem(path);
        else state.setItem(path, value);
      },
      options,
    );
  }

  #claim(target: object): void {
    if (boundTargets.has(target)) throw new Error("Target has been bound to some bridge already");
    boundTargets.add(target);
    this.until.addEventListener("abort", () => boundTargets.delete(target));
  }
}
