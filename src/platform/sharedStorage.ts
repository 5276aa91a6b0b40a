/** The files of a phone that the user sees in other applications, too. */
export interface SharedStorage {
  /** Fails when the user doesn't allow it. */
  open(): Promise<SharedFolders>;
}

interface SharedFolders {
  /** Where the application keeps documents for the user: an address. */
  readonly documents: string;
  folderAt(address: string): Promise<SharedFolder>;
}

export interface SharedFolder {
  /** The folder of this name in it, made when there is none. */
  ensureFolder(name: string): Promise<SharedFolder>;
  has(name: string): Promise<boolean>;
  /** Makes an empty file. */
  create(name: string): Promise<SharedFile>;
}

interface SharedFile {
  write(content: Blob): Promise<void>;
}
