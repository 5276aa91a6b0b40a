import { require } from "../../base/records/checks";
import { flag, list, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { AbstractTrigger } from "./TaskBase";

/** Sends a document's data to another system. */
export class FormExport extends record(
  {
    /** How the data are arranged; "mapping" for an arrangement of the company's own, */
    exportType: value<string | number>(),
    /** which is this one. */
    exportMappingId: text(undefined, {
      checks: [require((id, { exportType }) => id || exportType !== "mapping")],
    }),
    exportFormat: value<string | number>(),
    csvDelimiter: text(","),
    /** Values go under the fields' names, not under their data keys. */
    descriptiveKeys: flag(false),
    convertToString: flag(false),
    /** Addresses of photos and videos go along, and those of prints. */
    attachFiles: flag(false),
    attachPdf: flag(false),
    pdfPrintRangePageIds: list<string>(),
  },
  {},
  AbstractTrigger,
) {}
