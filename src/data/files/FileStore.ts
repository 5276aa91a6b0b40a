/** Where this device keeps files, by name. */
export interface FileStore {
  /** What stands before its reported failures. */
  readonly label: string;
  /** Fails when nothing can be kept here. */
  open(): Promise<void>;
  /** Returns the name that the file has got. */
  save(name: string | null, file: Blob): Promise<string>;
  /** Takes over a file that the camera or the album has put on the device. */
  saveFromFile(name: string | null, address: string): Promise<string>;
  read(name: string): Promise<Blob>;
  /** An address that the page can show. One that takes memory is released when `until` is aborted. */
  getURL(name: string, until?: AbortSignal): Promise<string>;
  exists(name: string): Promise<boolean>;
  remove(name: string): Promise<void>;
}

/** The store works, but has no such file. */
export class MissingFileError extends Error {
  override name = "MissingFileError";

  constructor(file: string) {
    super(`There is no file "${file}" on this device.`);
  }
}
