import { text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { apiStorage } from "../apiStorage";
import { Choice } from "../choices/Choice";

/** A way to arrange the data of an export. */
export class ExportType extends Choice {
  static storage(): RestStorage<ExportType> {
    return apiStorage("export/settings/types");
  }
}

/** The company's own arrangement of exported data. */
export class ExportMapping extends record(
  { exportMappingId: text(), name: text() },
  { id: "exportMappingId" },
) {
  static storage(): RestStorage<ExportMapping> {
    return apiStorage("export/mappings/");
  }
}

/** A kind of file that documents can be exported to. */
export class ExportFormat extends Choice {
  static storage(): RestStorage<ExportFormat> {
    return apiStorage("export/settings/formats");
  }
}
