/*
 * Stores file contents in an IndexedDB store under a name, given or newly made, that the caller
 * keeps to find them again. Saving tries the blob itself first and falls back to a data URL, so a
 * stored value may be either. Reading and addressing go through `#content`, which admits just
 * these two kinds, and each turns the value into what its caller needs.
 */
import { IndexedDB } from "../../base/records/database/IndexedDB";
import { blobToDataURL, dataURLToBlob } from "../../base/transfer/files";
import { autoId } from "../../base/values/ids";
import { Info } from "../../core/settings/Info";
import { type FileStore, MissingFileError } from "./FileStore";

/** Keeps files in the browser's object database: as they are, or as data URLs where it doesn't take them. */
export class DatabaseFileStore implements FileStore {
  readonly label = "IndexedDB Error";
  readonly #files = IndexedDB.get({ database: "vexo", id: "files" });

  async open(): Promise<void> {
    // The number itself isn't used: a database that can't answer makes opening fail.
    await this.#files.count();
  }

  async save(name: string | null, file: Blob): Promise<string> {
    const storeId = name || autoId();
    // On iOS no blob is even tried, and the data URL is written at once.
    if (Info.os !== "iOS" && (await this.#takes(storeId, file))) return storeId;
    return this.#files.setItem(storeId, await blobToDataURL(file));
  }

  async saveFromFile(name: string | null, address: string): Promise<string> {
    return this.save(name, await (await fetch(address)).blob());
  }

  async read(name: string): Promise<Blob> {
    const content = await this.#content(name);
    return typeof content === "string" ? dataURLToBlob(content) : content;
  }

  async getURL(name: string, until?: AbortSignal): Promise<string> {
    const content = await this.#content(name);
    // A signal that has aborted during the read fires no further event, so an address made after
    // that would never be revoked.
    until?.throwIfAborted();
    if (typeof content === "string") return content;
    const address = URL.createObjectURL(content);
    // An object URL holds its blob in memory until it is revoked; without `until`, that is left to
    // the caller.
    until?.addEventListener("abort", () => URL.revokeObjectURL(address), { once: true });
    return address;
  }

  exists(name: string): Promise<boolean> {
    return this.#files.hasKey(name);
  }

  remove(name: string): Promise<void> {
    return this.#files.removeItem(name);
  }

  /** False when the database takes no blobs. A full one would not take the longer text either. */
  async #takes(name: string, file: Blob): Promise<boolean> {
    try {
      await this.#files.setItem(name, file);
      return true;
    } catch (error) {
      if (error instanceof Error && isFull(error.cause)) throw error;
      return false;
    }
  }

  async #content(name: string): Promise<Blob | string> {
    const content = await this.#files.getItem(name);
    if (content instanceof Blob || typeof content === "string") return content;
    // Absent and unusable contents end alike, in an error that `FileIO.upload` can tell from a
    // failed transfer.
    throw new MissingFileError(name);
  }
}

function isFull(cause: unknown): boolean {
  return cause instanceof DOMException && cause.name === "QuotaExceededError";
}
