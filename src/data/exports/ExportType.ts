import type { RestStorage } from "../../base/records/RestStorage";
import { apiStorage } from "../apiStorage";
import { Choice } from "../choices/Choice";

/** A way to arrange the data of an export. */
export class ExportType extends Choice {
  static storage(): RestStorage<ExportType> {
    return apiStorage("export/settings/types");
  }
}
