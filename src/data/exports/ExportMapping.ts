/*
 * Describes a named record that is known by its `exportMappingId` instead of an `id`, and that is
 * stored through `apiStorage` under `export/mappings/`.
 */
import { text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { apiStorage } from "../apiStorage";

/** The company's own arrangement of exported data. */
export class ExportMapping extends record(
  { exportMappingId: text(), name: text() },
  { id: "exportMappingId" },
) {
  static storage(): RestStorage<ExportMapping> {
    return apiStorage("export/mappings/");
  }
}
