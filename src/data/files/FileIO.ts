import { raise } from "../../base/events/raise";
import type { Entity } from "../../base/records/Entity";
import { createBlob } from "../../base/transfer/files";
import { type Answer, failure, isText, RequestError, type RequestOptions } from "../../base/transfer/http";
import { removeWhere } from "../../base/values/removeWhere";
import { Queue, type ReportProgress } from "../../core/requests/Queue";
import { Request } from "../../core/requests/Request";
import { UI } from "../../ui/UI";
import type { FileRef } from "./FileRef";
import { FileService } from "./FileService";
import { MissingFileError } from "./FileStore";
import { keepFiles } from "./keptFiles";

/** A video on a poor line takes its time, in milliseconds. */
const TIMEOUT = 230_000;
const REFUSED = 422;
/** Statuses that speak of the session or the line, not of the file. */
const passing = [401, 407, 408, 425, 429];

/** What a transfer heeds, and whom it tells how far it is. */
type Transfer = Pick<RequestOptions, "signal" | "moved">;

/** Downloads under way: the store name that each gives, by the name that the file was asked for. */
const downloads = new Map<string, Promise<string>>();

/** Moves files between this device and the server. */
export const FileIO = {
  /** The bytes of a file on the server. */
  async getFile({ url, fileId }: FileRef, transfer: Transfer = {}): Promise<Answer> {
    const own = { url: `file/${fileId}/` };
    const direct = { url: url ?? "", withCredentials: false, disableCaching: false };
    const request = { ...(url ? direct : own), binary: true, timeout: TIMEOUT, ...transfer };
    const answer = await Request.raw(request);
    // No photo, video or drawing is empty or a web page.
    if (!answer.responseBytes?.length || answer.contentType.includes("html")) throw failure(answer, request);
    return answer;
  },

  /** Sends a stored file; the reference gets its `fileId`. */
  async sendFile(file: FileRef, transfer: Transfer = {}): Promise<void> {
    if (file.fileId) return; // another tab has sent it meanwhile
    const { storeId, property } = file;
    const content = await FileService.read(storeId ?? "");
    const fileId = await Request.post<string>({
      url: "file/",
      rawData: content,
      headers: { "content-type": content.type || (property === "canvasSrc" ? "image/png" : "image/jpeg") },
      timeout: TIMEOUT,
      accepts: isText,
      ...transfer,
    });
    if (!content.type) raise({ msg: `Missing file type for fileId "${fileId}" storeId "${storeId}"` });
    if (file.storeId !== storeId) return FileIO.sendFile(file, transfer); // the user has put another picture in its place
    file.fileId = fileId;
  },

  /** Sends the files of a document or template that the server doesn't have. Fails unless it has them all then. */
  async upload(record: Entity & { files: FileRef[] }, progress?: ReportProgress): Promise<void> {
    dropFiles(record, ({ fileId, storeId }) => !fileId && !storeId);
    const unsent = record.files.filter(({ fileId }) => !fileId);
    const failures = new Map<FileRef, unknown>();
    await Promise.all(
      unsent.map(async (file) => {
        try {
          await Queue.push((signal, moved) => FileIO.sendFile(file, { signal, moved }), progress);
          record.touch("files"); // what has been sent stays sent, whatever comes after it
        } catch (error) {
          failures.set(file, error);
        }
      }),
    );
    const refusedFiles = dropFiles(record, (file) => isRefused(file, failures.get(file)));
    const missingFiles = dropFiles(
      record,
      (file) => !file.fileId && failures.get(file) instanceof MissingFileError,
    );
    tellLeftOut(refusedFiles, "Files Refused", "refused by the server");
    tellLeftOut(missingFiles, "Files Missing", "no longer on this device");
    const left = record.files.find(({ fileId }) => !fileId);
    if (left) throw failures.get(left);
  },

  /** Fetches the files that this device doesn't have. Fails unless it has them all then; those that came stay. */
  async download(files: readonly FileRef[], progress?: ReportProgress): Promise<void> {
    const outcomes = await keepFiles(files, () =>
      Promise.allSettled(files.map((file) => downloadFile(file, progress))),
    );
    const failed = outcomes.find((outcome) => outcome.status === "rejected");
    if (failed) throw failed.reason;
  },
};

function dropFiles(record: Entity & { files: FileRef[] }, test: (file: FileRef) => boolean): FileRef[] {
  const dropped = removeWhere(record.files, test);
  if (dropped.length) record.touch("files");
  void FileService.remove(dropped);
  return dropped;
}

/** The server will never take the file. A thumbnail can be done without, whatever is wrong with it. */
function isRefused({ property }: FileRef, error: unknown): boolean {
  if (!(error instanceof RequestError)) return false;
  const { status } = error.response;
  const isAboutFile = status >= 400 && status < 500 && !passing.includes(status);
  return status === REFUSED || (property === "thumbSrc" && isAboutFile);
}

function tellLeftOut(dropped: readonly FileRef[], title: string, why: string): void {
  const count = dropped.filter(({ property }) => property !== "thumbSrc").length;
  if (!count) return;
  const files = count === 1 ? "1 file was" : `${count} files were`;
  void UI.alert(title, `${files} ${why} and left out.`);
}

async function downloadFile(file: FileRef, progress?: ReportProgress): Promise<void> {
  const name = file.storeId || file.fileId;
  if (!name) {
    raise({ msg: "Empty fileId." });
    throw undefined; // reported already
  }
  const running = downloads.get(name) ?? fetchFile(name, file, progress);
  downloads.set(name, running);
  try {
    file.storeId = await running;
    delete file.url;
  } finally {
    if (downloads.get(name) === running) downloads.delete(name);
  }
}

async function fetchFile(name: string, file: FileRef, progress?: ReportProgress): Promise<string> {
  if (await FileService.exists(name)) return name;
  if (!file.fileId && !file.url)
    throw new Error(`The file "${name}" is neither on this device nor on the server.`);
  return Queue.push(async (signal, moved) => {
    const { responseBytes, contentType } = await FileIO.getFile(file, { signal, moved });
    return FileService.save(name, createBlob(responseBytes ?? new Uint8Array(), contentType));
  }, progress);
}
