import type { Collection } from "../base/records/Collection";
import type { Entity } from "../base/records/Entity";

/** Resolves when all collections are loaded; starts the loads that nobody has started. Fails with the first that fails. */
export async function ensureStoresLoaded(...collections: readonly Collection<Entity>[]): Promise<void> {
  await Promise.all(collections.map(ensureLoaded));
}

async function ensureLoaded(collection: Collection<Entity>): Promise<void> {
  if (collection.isLoaded && !collection.isLoading) return;
  if (!collection.isLoading) {
    await collection.load();
    return;
  }
  await new Promise<void>((resolve, reject) => {
    collection.events.once("load", (success) => (success ? resolve() : reject()));
  });
}
