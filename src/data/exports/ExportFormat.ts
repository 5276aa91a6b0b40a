import type { RestStorage } from "../../base/records/RestStorage";
import { apiStorage } from "../apiStorage";
import { Choice } from "../choices/Choice";

/** A kind of file that documents can be exported to. */
export class ExportFormat extends Choice {
  static storage(): RestStorage<ExportFormat> {
    return apiStorage("export/settings/formats");
  }
}
