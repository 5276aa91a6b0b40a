/** A collection, whatever its records are. */
export interface Loadable {
  readonly isLoaded: boolean;
  readonly isLoading: boolean;
  readonly events: { once(name: "load", listener: (success: boolean) => void): unknown };
  load(): Promise<unknown>;
}

/** Resolves when all collections are loaded; starts the loads that nobody has started. Fails with the first that fails. */
export async function ensureStoresLoaded(...collections: readonly Loadable[]): Promise<void> {
  await Promise.all(collections.map(ensureLoaded));
}

async function ensureLoaded(collection: Loadable): Promise<void> {
  if (collection.isLoaded && !collection.isLoading) return;
  if (!collection.isLoading) await collection.load();
  if (!collection.isLoading) return;
  // Somebody else's load, or one that has taken the place of ours.
  await new Promise<void>((resolve, reject) => {
    collection.events.once("load", (success) => (success ? resolve() : reject()));
  });
}
