import { derived, text } from "../../base/records/fields";
import type { RestStorage } from "../../base/records/RestStorage";
import { record } from "../../base/records/record";
import { apiStorage } from "../apiStorage";
import { findTemplate } from "../templates/findTemplate";
import { AbstractMerge } from "./AbstractMerge";

/** What a template allows for one target template. The same one can be the target of several of these. */
export class MergeTemplate extends record(
  {
    targetId: text(() => crypto.randomUUID()),
    templateId: text(),
    /** Users read it in place of "Create" and the template's name. */
    name: text(),
    description: derived(describe),
    /** The target is chosen by itself when the origin holds this value under this data key. */
    filterKey: text(),
    filterValue: text(),
  },
  { id: "targetId" },
  AbstractMerge,
) {
  /** The targets of one origin template. */
  static storage(templateId: string): RestStorage<MergeTemplate> {
    const path = `template/${encodeURIComponent(templateId)}/merge/templates`;
    return apiStorage(path, { createBy: "PUT" });
  }
}

function describe({ templateId, name }: { templateId?: string; name?: string }): string {
  const template = findTemplate(templateId)?.name ?? "(unknown)";
  return name ? `${template} (${name})` : template;
}
