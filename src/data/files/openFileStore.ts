/*
 * Chooses the place for files, the phone's folder before the browser's database, and opens it.
 * Each call chooses and opens anew.
 */
import { raise } from "../../base/events/raise";
import { phoneShell } from "../../platform/phoneShell";
import { DatabaseFileStore } from "./DatabaseFileStore";
import type { FileStore } from "./FileStore";
import { PhoneFileStore } from "./PhoneFileStore";
import { tellStorageFailure } from "./tellStorageFailure";

/** The place for files that this device offers. A failure has been shown to the user. */
export async function openFileStore(): Promise<FileStore> {
  const store = await chooseStore();
  if (!store) {
    const msg = "No valid storage available.";
    raise({ msg, sourceClass: "FileService" });
    throw new Error(msg);
  }
  try {
    await store.open();
    return store;
  } catch (error) {
    // Not awaited, since it ends only when the user closes the alert; the caller gets the error at
    // once.
    void tellStorageFailure(store.label, error);
    throw error;
  }
}

async function chooseStore(): Promise<FileStore | undefined> {
  const shell = phoneShell();
  // Whether the shell offers files is asked only once it is ready.
  await shell?.ready;
  if (shell?.files) return new PhoneFileStore(shell.files);
  return globalThis.indexedDB && new DatabaseFileStore();
}
