import { action, reaction } from "mobx";
import type { Collection } from "../../base/records/Collection";
import type { Entity } from "../../base/records/Entity";
import type { StatefulService } from "../services/StatefulService";
import type { Item } from "../state/Action";
import type { ChatPaths } from "../state/ChatPaths";
import { type CollectionKey, StoreBridge } from "./StoreBridge";

/** For members of a model, the paths of the state that they mirror. */
export type PathMap<Model> = { [Member in keyof Model]?: keyof ChatPaths };

/** What can show its waiting changes at once. */
export type Flushable = Pick<StoreBridge<Entity>, "flush">;

const boundTargets = new WeakSet<object>();

/** Ties the models and collections of one view to a service's state, until the view ends. */
export class ViewBridge {
  /** By target, what ends its binding. */
  readonly #bindings = new Map<object, AbortController>();
  readonly #stores = new Map<object, Flushable>();

  constructor(
    readonly service: StatefulService,
    until: AbortSignal,
  ) {
    until.addEventListener("abort", () => {
      for (const target of this.#bindings.keys()) this.unbind(target);
    });
  }

  /** A target that is bound here already stays as it is. */
  bindStore<R extends Entity>(target: Collection<R>, key: CollectionKey): Flushable {
    const bridge =
      this.#stores.get(target) ?? new StoreBridge(target, this.service, key, this.#claim(target));
    this.#stores.set(target, bridge);
    return bridge;
  }

  /** Keeps observable members and paths alike, both ways. The state's values come first. */
  bindViewModel<Model extends object>(target: Model, pathMap: PathMap<Model>): void {
    if (this.#bindings.has(target)) return;
    const signal = this.#claim(target);
    for (const [member, path] of Object.entries(pathMap))
      this.#bindMember(target, member, path as keyof ChatPaths, signal);
  }

  /** The target keeps what it holds, and is free for another bridge. */
  unbind(target: object): void {
    this.#bindings.get(target)?.abort();
    this.#stores.delete(target);
    if (this.#bindings.delete(target)) boundTargets.delete(target);
  }

  /** Brings all its collections up to date at once. */
  @action
  flush(): void {
    for (const store of this.#stores.values()) store.flush();
  }

  #bindMember(target: object, member: string, path: keyof ChatPaths, signal: AbortSignal): void {
    const { state } = this.service;
    reaction(
      () => state.getItem(path),
      (value) => Reflect.set(target, member, value),
      { signal, fireImmediately: true },
    );
    reaction(
      () => Reflect.get(target, member) as Item<ChatPaths[typeof path]>,
      (value) => {
        if (value === state.getItem(path)) return; // it has come from there
        if (value === undefined || value === null) state.removeItem(path);
        else state.setItem(path, value);
      },
      { signal },
    );
  }

  /** Returns the signal that ends the binding. */
  #claim(target: object): AbortSignal {
    if (boundTargets.has(target)) throw new Error("Target has been bound to some bridge already");
    const binding = new AbortController();
    boundTargets.add(target);
    this.#bindings.set(target, binding);
    return binding.signal;
  }
}
