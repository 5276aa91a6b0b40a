import { Request } from "../../core/requests/Request";
import type { AttachmentEntry } from "../../data/documents/AttachmentEntry";

/** Large files on a poor line take their time, in milliseconds. */
const TIMEOUT = 230_000;

/** Uploads files to become attachments, and answers them as the server holds them. */
export function sendFiles(
  url: string,
  files: readonly File[],
  params: Record<string, unknown>,
): Promise<AttachmentEntry[]> {
  const rawData = new FormData();
  for (const file of files) rawData.append("files", file, file.name);
  return Request.post({ url, params, rawData, timeout: TIMEOUT });
}
