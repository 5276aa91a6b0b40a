import type { Collection } from "../base/records/Collection";
import type { Entity } from "../base/records/Entity";
import { collectionById } from "../base/records/registry";
import type { FileRef } from "../data/files/FileRef";
import { releaseFiles } from "../data/files/releaseFiles";

const globalStores = [
  "AttachmentTypes",
  "DataViewLists",
  "FormFilters",
  "FormGroups",
  "FormsRemote",
  "FormsRemoteChildren",
  "Partners",
  "Roles",
  "Tags",
  "TaskEventTypes",
  "UserProfiles",
];

/** The collections that the device keeps: it can work with them offline. */
export function getIdbStores(): Collection<Entity>[] {
  return existing(["Lists", "Templates", "Forms"]);
}

/** Forgets what the server told the user before. Nothing is deleted there. */
export function resetGlobalStores(): void {
  for (const store of existing(globalStores)) store.reset();
}

/** Makes room for a new user. What nobody but this device has stays: it would be lost. */
export async function clearIdbStores(): Promise<void> {
  // Documents can't be opened without their templates and lists, and there may be no line to fetch them again.
  if (collectionById("Forms")?.records.length) return;
  const stores = getIdbStores().filter(mayBeCleared);
  const files = stores.flatMap(({ records }) => records.flatMap(filesOf));
  await Promise.all(stores.map(clear));
  releaseFiles(files);
}

/** Afterwards the collection is known to be empty, not unknown. */
async function clear(store: Collection<Entity>): Promise<void> {
  store.reset();
  await store.storage?.clear?.();
  await store.load();
}

function filesOf(record: Entity): FileRef[] {
  return (record.get("files") as FileRef[] | undefined) ?? [];
}

/** One that is unknown may hold anything, and one that was empty may have been filled by another tab since. */
function mayBeCleared({ id, isLoaded, records }: Collection<Entity>): boolean {
  if (!isLoaded || !records.length || id === "Forms") return false;
  return !records.some((record) => record.get("dirty") || record.get("phantom"));
}

function existing(ids: readonly string[]): Collection<Entity>[] {
  return ids.map(collectionById).filter((store) => store !== undefined);
}
