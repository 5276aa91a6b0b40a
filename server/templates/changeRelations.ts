import { isSameData } from "../../src/base/values/isSameData.ts";
import type { MergeTemplate, Template } from "../records/Template.ts";
import type { Store } from "../store/openStore.ts";
import { timeOfChange } from "./timeOfChange.ts";

/** Changes the relationships of stored templates. Devices learn of those where one is another by that. */
export function changeRelations(
  { templates }: Store,
  change: (relation: MergeTemplate, origin: Template) => MergeTemplate,
): void {
  for (const origin of templates.all()) {
    const mergeTemplates = origin.mergeTemplates.map((relation) => change(relation, origin));
    if (!isSameData(mergeTemplates, origin.mergeTemplates))
      templates.change(origin, { mergeTemplates, ...timeOfChange(origin) });
  }
}
