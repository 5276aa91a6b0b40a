import { isSameData } from "../../src/base/values/isSameData.ts";
import type { Store } from "../store/openStore.ts";
import type { MergeTemplate, Template } from "./Template.ts";
import { timeOfChange } from "./timeOfChange.ts";

/** Where a field's value chooses the default data of new documents, it goes on to choose a set that has another name since. */
export function followDataSets({ templates }: Store, template: Template, before: Template): Template {
  const { templateId, defaultData } = template;
  const isIn = (sets: Template["defaultData"], name: string) => sets.some((set) => set.name === name);
  const added = defaultData.filter(({ name }) => !isIn(before.defaultData, name));
  const renamed = new Map(
    before.defaultData.flatMap(({ name, data }) => {
      const next = isIn(defaultData, name) ? undefined : added.find((set) => isSameData(set.data, data));
      return next ? [[name, next.name]] : [];
    }),
  );
  if (!renamed.size) return template;
  const chooses = (relation: MergeTemplate) =>
    relation.templateId === templateId && Boolean(relation.defaultDataSetKey);
  const follow = ({ mergeTemplates }: Template) =>
    mergeTemplates.map((relation) => (chooses(relation) ? withRenamedSets(relation, renamed) : relation));
  for (const origin of templates.where((other) => other.mergeTemplates.some(chooses)))
    templates.change(origin, { mergeTemplates: follow(origin), ...timeOfChange(origin) });
  return { ...template, mergeTemplates: follow(template) };
}

function withRenamedSets(relation: MergeTemplate, renamed: ReadonlyMap<string, string>): MergeTemplate {
  const known = Object.entries(relation.setsOfRenamed ?? {});
  const followed = known.map(([value, set]) => [value, renamed.get(set) ?? set]);
  return { ...relation, setsOfRenamed: Object.fromEntries([...renamed, ...followed]) };
}
