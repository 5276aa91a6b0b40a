/*
 * Describes a report by id, type and name. getEmbedConfig puts the type and the id into the path
 * of its request.
 */
import { text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { apiStorage } from "../apiStorage";

/** A report that Vexo shows in its pages. */
export class ResourceDetail extends record(
  { resourceId: text(), resourceType: text(), name: text() },
  { id: "resourceId" },
) {
  static storage(): RestStorage<ResourceDetail> {
    return apiStorage("ebi/resource/");
  }
}
