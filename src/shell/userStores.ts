import { reportFailure } from "../base/events/reportFailure";
import { deviceNotes } from "../base/page/deviceNotes";
import { deviceOwner } from "../base/page/deviceOwner";
import type { Collection } from "../base/records/Collection";
import type { Entity } from "../base/records/Entity";
import { RestStorage } from "../base/records/RestStorage";
import { sharedCollections } from "../base/records/registry";
import { counted } from "../base/text/counted";
import { html } from "../base/text/html";
import { accountOf, isNewOwner, presentOwner } from "../core/session/presentOwner";
import { storedUser } from "../core/session/storedUser";
import { Forms, formsStorage } from "../data/documents/Forms";
import { neededByForms } from "../data/documents/neededByForms";
import type { FileRef } from "../data/files/FileRef";
import { releaseFiles } from "../data/files/releaseFiles";
import { isHeldForOwner } from "../data/heldFor";
import { Lists } from "../data/lists/Lists";
import { Templates } from "../data/templates/Templates";
import { UI } from "../ui/UI";

/** The collections that the device keeps: it can work with them offline. */
export function getIdbStores(): Collection<Entity>[] {
  const ids = [Lists.id, Templates.id, Forms.id];
  return sharedCollections().filter(({ id }) => ids.includes(id));
}

/** Forgets what the server has sent for the previous user. Nothing is deleted on the server. */
export function resetGlobalStores({ isSameUser = false } = {}): void {
  for (const store of serverStores()) if (!isSameUser || !mayBeShown(store)) store.reset();
}

/** The same user has signed in again: the windows that have stayed open show what others have changed meanwhile. */
export function reloadGlobalStores(): void {
  for (const store of serverStores().filter(mayBeShown)) store.load().catch(reportFailure);
}

function serverStores(): Collection<Entity>[] {
  return sharedCollections().filter(({ storage }) => storage instanceof RestStorage);
}

/** Somebody may be typing in a window of these when the session ends. */
function mayBeShown({ isLoaded, lastParams }: Collection<Entity>): boolean {
  return isLoaded && !lastParams;
}

/** Empties a device that remembers no user. What nobody but this device has stays: it would be lost. */
export async function clearIdbStores(): Promise<void> {
  // Documents can't be opened without their templates and lists, and there may be no line to fetch them again.
  if (!Forms.records.length) releaseFiles(await eraseCopies());
}

/**
 * Makes the stored user the device's owner. The former one's unsent documents, templates and lists stay in the
 * storage, where only that account finds them again. All else of theirs goes.
 */
export async function handDeviceOver(formerName = ""): Promise<void> {
  const next = presentOwner();
  if (!isNewOwner()) {
    if (next) deviceOwner.changeTo(next);
    return;
  }
  const stores = getIdbStores();
  await Promise.all(stores.map((store) => store.load())); // other tabs may have added to them
  const unsent = Forms.records.filter(({ begunAs }) => !begunAs).length;
  const ownIds = [accountOf(next).userId, ...(storedUser.get()?.formerIds ?? [])];
  const isSameUser = ownIds.includes(accountOf(deviceOwner.current).userId);
  const files = await eraseCopies();
  await Promise.all(stores.map(claimUnmarked));
  if (deviceOwner.changeTo(next)) deviceNotes.clear();
  if (!isSameUser) deviceOwner.noteShared();
  for (const store of stores) store.reset();
  await Promise.all(stores.map((store) => store.load()));
  releaseFiles(files);
  if (unsent && !isSameUser) tellOfUnsent(unsent, formerName || "the previous account");
}

/** What is stored without an owner would be shown to everybody: it is that of the one who leaves. */
async function claimUnmarked(store: Collection<Entity>): Promise<void> {
  const { data = [] } = (await store.storage?.read({})) ?? {};
  for (const { id, heldFor } of data) {
    const record = heldFor ? undefined : store.find(String(id));
    record?.setByName({ heldFor: deviceOwner.current });
    record?.touch("heldFor");
  }
}

/**
 * Erases the templates and lists that the server can give again, and returns their files. What unsent documents need
 * stays with them: the server may have withdrawn it by the time their account comes back.
 */
async function eraseCopies(): Promise<FileRef[]> {
  const { data: documents } = await formsStorage.read();
  const needed = neededByForms(documents.filter(isHeldForOwner));
  const isUnneeded = (record: Entity) => isCopy(record) && !needed.has(record);
  return (await Promise.all([...eraseIn(Lists, isUnneeded), ...eraseIn(Templates, isUnneeded)])).flat();
}

function eraseIn<R extends Entity>(store: Collection<R>, test: (record: R) => boolean): Promise<FileRef[]>[] {
  return store.records.filter(test).map(async (record) => {
    await store.erase(record);
    return (record.get("files") as FileRef[] | undefined) ?? [];
  });
}

function isCopy(record: Entity): boolean {
  return !record.get("dirty") && !record.get("phantom");
}

function tellOfUnsent(count: number, owner: string): void {
  void UI.alert(
    "Documents In Progress",
    html`This device keeps ${counted(count, "unsent document")} for ${owner}. Go back to that account to finish the work.`,
  );
}
