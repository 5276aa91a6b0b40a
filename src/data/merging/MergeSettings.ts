import { int } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { apiStorage } from "../apiStorage";
import { AbstractMerge } from "./AbstractMerge";

/** What a template allows for all targets that have no settings of their own. */
export class MergeSettings extends record(
  {
    /** 1 the origin's own template, 2 all others that aren't read-only, 3 both. */
    target: int(),
  },
  {},
  AbstractMerge,
) {
  /** The settings of one origin template. */
  static storage(templateId: string): RestStorage<MergeSettings> {
    const path = `template/${encodeURIComponent(templateId)}/merge/settings`;
    return apiStorage(path, { idInPath: false, createBy: "PUT" });
  }
}
