import { text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { apiStorage } from "../apiStorage";

/** A spreadsheet that the server fills with documents. */
export class ExcelTemplate extends record(
  {
    fileName: text(),
    fileNameWithoutExtension: text(),
    /** The template whose documents it is for. */
    templateId: text(),
    category: text(),
    created: text(),
    lastModified: text(),
  },
  { id: "fileName" },
) {
  static storage(): RestStorage<ExcelTemplate> {
    return apiStorage("exports/excel/templates/");
  }
}
