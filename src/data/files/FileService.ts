import { raise } from "../../base/events/raise";
import { loaded } from "../../base/records/records";
import { handleStorageFailuresWith } from "../../base/records/storageFailures";
import { dataURLToBlob } from "../../base/transfer/files";
import { resizeImage } from "../../core/device/images";
import { phoneShell } from "../../platform/phoneShell";
import { UI } from "../../ui/UI";
import { Forms, formsStorage } from "../documents/Forms";
import { Template } from "../templates/Template";
import { Templates, templatesStorage } from "../templates/Templates";
import { DatabaseFileStore } from "./DatabaseFileStore";
import type { FileRef } from "./FileRef";
import { type FileStore, MissingFileError } from "./FileStore";
import { keptFileNames } from "./keptFiles";
import { PhoneFileStore } from "./PhoneFileStore";
import { releaseFilesWith } from "./releaseFiles";
import { UnreadablePictureError } from "./UnreadablePictureError";

type Property = NonNullable<FileRef["property"]>;

const ADVICE =
  "Please make sure you are not in Private/Incognito mode, allow data to be stored and your device's storage " +
  "is not full.<br>确保您不处于私人/隐身模式，允许存储数据，硬盘驱动器不满。";

let opened: Promise<FileStore> | undefined;
let isAdviceShown = false;

/** The photos, videos and drawings on this device. */
export const FileService = {
  /** Ends when files can be kept. Fails, once the user has been notified, when they can't. */
  async isReady(): Promise<void> {
    await store();
  },

  async exists(storeId: string): Promise<boolean> {
    const files = await store();
    return files.exists(storeId).catch(() => false);
  },

  /** An address that the page can show. It holds until `until` is aborted, else as long as the page lives. */
  getURL(storeId: string, until?: AbortSignal): Promise<string> {
    return tellingFailures((files) => files.getURL(storeId, until));
  },

  /** The file with its MIME type. */
  read(storeId: string): Promise<Blob> {
    return tellingFailures((files) => files.read(storeId));
  },

  /** Keeps a file, a data URL or what lies at an address; returns its `storeId`. Without a name, it gets a new one. */
  async save(name: string | null, data: Blob | string): Promise<string> {
    const file = await toBlob(data);
    return tellingFailures((files) => files.save(name, file));
  },

  /** Takes over a file that the phone's camera or album has put on the device; returns its `storeId`. */
  saveFromFile(name: string | null, address: string): Promise<string> {
    return tellingFailures((files) => files.saveFromFile(name, address));
  },

  /** Keeps a picture, reduced to fit; returns its `storeId`. Without a limit, that side may have any length. */
  async resizeImageAndSave(
    image: Blob | string,
    maxWidth?: number,
    maxHeight?: number,
    format?: string,
  ): Promise<string> {
    const fits = !maxWidth && !maxHeight;
    return FileService.save(null, fits ? image : await reduce(image, maxWidth, maxHeight, format));
  },

  /** A component's reference to one of its files; with `create`, a new one is added where there is none. */
  getRef: findRef,

  /** Deletes the stored files of references that are dropped, unless a template or document still names them. */
  async remove(dropped: readonly FileRef[]): Promise<void> {
    const names = unusedNames(new Set(dropped));
    if (!names.length) return;
    const [files, elsewhere] = await Promise.all([store(), namesElsewhere()]);
    const unused = names.filter((name) => !elsewhere.has(name));
    await Promise.allSettled(unused.map((name) => files.remove(name)));
  },
};

releaseFilesWith((files) => void FileService.remove(files).catch(() => undefined));
handleStorageFailuresWith((error) => void tellStorageFailure("Storage Error", error));

function findRef(files: FileRef[], key: string, property: Property, create: true): FileRef;
function findRef(files: FileRef[], key: string, property: Property, create?: boolean): FileRef | undefined;
function findRef(files: FileRef[], key: string, property: Property, create = false): FileRef | undefined {
  const known = files.find((file) => file.key === key && (file.property ?? "src") === property);
  if (known || !create) return known;
  const reference: FileRef = { key, property };
  files.push(reference);
  return reference;
}

/** Chosen at the first use. What couldn't be opened is tried again. */
function store(): Promise<FileStore> {
  opened ??= openFileStore().catch((error) => {
    opened = undefined;
    throw error;
  });
  return opened;
}

/** The place for files that this device offers. A failure has been shown to the user. */
async function openFileStore(): Promise<FileStore> {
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
    void tellStorageFailure(store.label, error);
    throw error;
  }
}

async function chooseStore(): Promise<FileStore | undefined> {
  const shell = phoneShell();
  await shell?.ready;
  if (shell?.files) return new PhoneFileStore(shell.files);
  return globalThis.indexedDB && new DatabaseFileStore();
}

async function tellingFailures<T>(work: (files: FileStore) => Promise<T>): Promise<T> {
  const files = await store();
  try {
    return await work(files);
  } catch (error) {
    if (!(error instanceof MissingFileError) && !isAborted(error))
      void tellStorageFailure(files.label, error);
    throw error;
  }
}

function isAborted(error: unknown): boolean {
  return error instanceof DOMException && error.name === "AbortError";
}

/** Reports that the device can't keep something, and advises the user. */
async function tellStorageFailure(label: string, error: unknown): Promise<void> {
  raise({ msg: `${label}: ${describe(error)}` });
  if (isAdviceShown) return; // what fails once mostly fails again and again
  isAdviceShown = true;
  try {
    await UI.alert("File Storage Error", ADVICE);
  } finally {
    isAdviceShown = false;
  }
}

function describe(error: unknown): string {
  const cause = error instanceof Error ? (error.cause ?? error) : error;
  if (!(cause instanceof Error)) return String(cause);
  const { name, message } = cause;
  const code = cause instanceof DOMException ? cause.code : undefined;
  return [code, name, message, cause].join(", ");
}

/** Until all templates and documents are known, none is unused. */
function unusedNames(dropped: ReadonlySet<FileRef>): string[] {
  if (!Templates.isLoaded || !Forms.isLoaded) return [];
  const used = new Set(keptFileNames());
  const held = [
    ...Templates.records.flatMap(({ allFiles }) => allFiles),
    ...Forms.records.flatMap(({ files }) => files),
  ];
  for (const file of held) if (file.storeId && !dropped.has(file)) used.add(file.storeId);
  return [...dropped].flatMap(({ storeId }) => (storeId && !used.has(storeId) ? storeId : []));
}

/** Files of documents and templates that wait here for other accounts, or came through another tab. */
async function namesElsewhere(): Promise<ReadonlySet<unknown>> {
  const ids = formsStorage.ids.filter((id) => !Forms.find(id));
  const documents = await Promise.all(ids.map((id) => formsStorage.read({ id })));
  const templates = await templatesStorage.readSome((id) => !Templates.find(id));
  const files = [
    ...documents.flatMap(({ data }) => data.flatMap(({ files = [] }) => files as FileRef[])),
    ...templates.flatMap((row) => loaded(Template, row).allFiles),
  ];
  return new Set(files.map(({ storeId }) => storeId));
}

async function reduce(image: Blob | string, width = 0, height = 0, format?: string): Promise<Blob> {
  return resizeImage(image, { width, height }, format).catch(() => {
    throw new UnreadablePictureError();
  });
}

async function toBlob(data: Blob | string): Promise<Blob> {
  if (typeof data !== "string") return data;
  return data.startsWith("data:") ? dataURLToBlob(data) : (await fetch(data)).blob();
}
