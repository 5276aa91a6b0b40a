import { naming } from "../../base/transfer/http";
import { Request } from "../../core/requests/Request";

/** A file as the server describes it. */
interface ReportFile {
  fileId: string;
  fileName: string;
}

const TRANSFER_TIMEOUT = 230_000;

/** Moves the files that reports are made of. */
export const Insights = {
  /** Each file is a part "files" of the form. */
  getUploadPbixFile: (files: FormData) =>
    Request.post<ReportFile[]>({
      url: "ebi/file/",
      rawData: files,
      timeout: TRANSFER_TIMEOUT,
      accepts: Array.isArray,
    }),

  /** The file is the part "file" of the form. */
  getReplacePbixFile: (fileName: string, file: FormData) =>
    Request.put<ReportFile>({
      url: "ebi/file/",
      params: { fileName },
      rawData: file,
      accepts: naming("fileId"),
      timeout: TRANSFER_TIMEOUT,
    }),

  /** Returns the address to fetch the file from. */
  getDownloadPbixFile: (fileName: string, fileId: string) =>
    Request.get<{ url: string }>({
      url: `ebi/file/${encodeURIComponent(fileId)}`,
      params: { fileName },
      accepts: naming("url"),
    }),
};
