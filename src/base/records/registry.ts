import type { Collection } from "./Collection";
import type { Entity } from "./Entity";

const byId = new Map<string, Collection<Entity>>();

/** There is exactly one collection for each id. */
export function registerCollection<R extends Entity>(id: string, collection: Collection<R>): void {
  if (byId.has(id)) throw new Error(`There is a collection "${id}" already.`);
  byId.set(id, collection as unknown as Collection<Entity>);
}

/** The shared collection of that id, or nothing. */
export function collectionById(id: string): Collection<Entity> | undefined {
  return byId.get(id);
}

export function sharedCollections(): Collection<Entity>[] {
  return [...byId.values()];
}
