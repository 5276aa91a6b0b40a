import { phoneShell } from "../../platform/phoneShell";
import { raise } from "../events/raise";

const LAST_EXTENSION = /^.*(\.[a-z0-9]+)/is;

const mimeTypes: Record<string, string> = {
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".png": "image/png",
  ".bmp": "image/bmp",
  ".mov": "video/quicktime",
  ".mp4": "video/mp4",
};

/** The address under which the page may load a file, which differs for files of a phone. */
export function normalizeURL(address: string): string {
  if (!address || /^(?:blob|data):/.test(address)) return address;
  return phoneShell()?.toPageAddress?.(address) ?? address;
}

/** The extension in lower case, with its dot; null when there is none. */
export function getFileExtension(name: string): string | null {
  return LAST_EXTENSION.exec(name)?.[1].toLowerCase() ?? null;
}

/** The MIME type of a blob, a file or a data URL; empty when unknown. */
export function getMimeType(source: Blob | string): string {
  if (typeof source === "string") return /^data:(.*?);base64,/.exec(source)?.[1] ?? "";
  if (source.type) return source.type;

  const name = "name" in source ? String(source.name) : "";
  const extension = getFileExtension(name);
  if (!extension) return "";
  if (extension in mimeTypes) return mimeTypes[extension];
  raise({ msg: `Could not get mime type for ${name}` });
  return "";
}

export function createBlob(bytes: ArrayBuffer | Uint8Array<ArrayBuffer>, type: string): Blob {
  return new Blob([bytes], { type });
}

/** The blob as a base64 data URL. A failure is reported. */
export function blobToDataURL(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => {
      reportReadError("Blob to DataURL", reader.error);
      reject(reader.error);
    };
    reader.readAsDataURL(blob);
  });
}

/** Calls back with the blob's bytes. A failure is reported, and nothing called. @public */
export function blobToArrayBuffer(blob: Blob, callback: (buffer: ArrayBuffer) => void): void {
  blob.arrayBuffer().then(callback, (error) => reportReadError("Blob to ArrayBuffer", error));
}

function dataURLToArrayBuffer(dataURL: string): { buffer: ArrayBuffer; type: string } {
  const text = atob(dataURL.slice(dataURL.indexOf(",") + 1));
  const bytes = new Uint8Array(text.length);
  for (let position = 0; position < text.length; position++) bytes[position] = text.charCodeAt(position);
  return { buffer: bytes.buffer, type: getMimeType(dataURL) };
}

export function dataURLToBlob(dataURL: string): Blob {
  const { buffer, type } = dataURLToArrayBuffer(dataURL);
  return createBlob(buffer, type);
}

function reportReadError(step: string, error: DOMException | null): void {
  raise({ msg: `${step}: ${[error?.code, error?.name, error?.message].join(", ")}` });
}
