import { withDefaults } from "../http/withDefaults.ts";
import type { MergeRelation, Template } from "../records/Template.ts";

/** A relation between templates that offers nothing yet. */
export const noRelation: MergeRelation = {
  action: 0,
  createRemote: false,
  mapAllKeys: false,
  map: [],
  rules: [],
  skipDefaultData: false,
};

/** How documents are made of a template's: as this relation says, or the general settings where none is named. */
export function relationOf(
  { mergeTemplates, mergeSettings }: Template,
  targetId?: string,
): MergeRelation | undefined {
  const stored = targetId ? mergeTemplates.find((each) => each.targetId === targetId) : mergeSettings;
  return stored && withDefaults(stored, noRelation);
}
