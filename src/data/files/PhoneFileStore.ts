/*
 * Keeps files in the folder that the phone shell offers, through its DeviceFiles. Saving and
 * taking over both settle the final name first and return it; reading, showing and removing need
 * exactly that name. Where the device can't write binary files, content is kept as a data URL, and
 * reading accepts both forms.
 */
import { raise } from "../../base/events/raise";
import { blobToDataURL, dataURLToBlob, getFileExtension, normalizeURL } from "../../base/transfer/files";
import { autoId } from "../../base/values/ids";
import { Info } from "../../core/settings/Info";
import type { DeviceFiles } from "../../platform/phoneShell";
import { type FileStore, MissingFileError } from "./FileStore";

const APPLICATION_ID = "com.brimvalteck.vexo";
const knownExtensions = [".jpg", ".jpeg", ".png", ".bmp", ".mov", ".mp4"];
/**
 * Only types whose subtype differs from the wanted extension; "image/png" gives ".png" without an
 * entry.
 */
const extensions: Record<string, string> = { "image/jpeg": ".jpg", "video/quicktime": ".mov" };

/** Keeps files in the phone application's folder. Their names carry an extension. */
export class PhoneFileStore implements FileStore {
  readonly label = "Filesystem Error";

  constructor(readonly files: DeviceFiles) {}

  /**
   * Nothing is left to open: the folder's access is handed to the constructor.
   */
  async open(): Promise<void> {}

  async save(name: string | null, file: Blob): Promise<string> {
    const storeId = withExtension(name, extensionOf(file.type));
    await this.files.write(storeId, Info.supportsBinaryFileSystemAPI ? file : await blobToDataURL(file));
    return storeId;
  }

  async saveFromFile(name: string | null, address: string): Promise<string> {
    const extension = getFileExtension(address) ?? "";
    // This only reports. The file is taken over under its extension all the same.
    if (!knownExtensions.includes(extension))
      raise({ msg: `Unknown file extension in url: ${address}`, sourceClass: "PhoneFileStore" });
    const storeId = withExtension(name, extension);
    // On Android, a file of the album is not ours to take away.
    if (Info.os === "Android" && !address.includes(APPLICATION_ID))
      await this.files.copyFrom(address, storeId);
    else await this.files.moveFrom(address, storeId);
    return storeId;
  }

  async read(name: string): Promise<Blob> {
    if (!(await this.files.exists(name))) throw new MissingFileError(name); // or its document could never be sent
    const content = await this.files.read(name);
    return typeof content === "string" ? dataURLToBlob(content) : content;
  }

  async getURL(name: string): Promise<string> {
    // The stored content is itself a data URL here, so it serves as the address.
    if (!Info.supportsBinaryFileSystemAPI) return String(await this.files.read(name));
    if (!(await this.files.exists(name))) throw new Error(`There is no file "${name}".`);
    return normalizeURL(this.files.addressOf(name));
  }

  exists(name: string): Promise<boolean> {
    return this.files.exists(name);
  }

  remove(name: string): Promise<void> {
    return this.files.remove(name);
  }
}

/** Names come from the server, too: one that is a path would lead out of the folder. */
function withExtension(name: string | null, extension: string): string {
  // Refuses slashes, backslashes and names of dots alone: "../../settings.xml" and ".." both get a
  // new id, as does an empty name.
  const own = name && !/[/\\]|^\.+$/.test(name) ? name : autoId();
  // "photo" becomes "photo.jpg", but "5f.jpg" stays, whatever the file's type.
  return own.includes(".") ? own : own + extension;
}

function extensionOf(type: string): string {
  // A file without a type gets no extension.
  const [, subtype] = type.split("/");
  return extensions[type] ?? (subtype ? `.${subtype}` : "");
}
