/*
 * Finds default data sets that were renamed between two states of a template and lets
 * relationships that choose among them go on finding them. The stored templates are changed
 * through changeRelations, the one in hand only in the returned copy.
 */
import { isSameData } from "../../src/base/values/isSameData.ts";
import type { MergeTemplate, Template } from "../records/Template.ts";
import type { Store } from "../store/openStore.ts";
import { changeRelations } from "./changeRelations.ts";

/** Where a field's value chooses the default data of new documents, it goes on to choose a set that has another name since. */
export function followDataSets(store: Store, template: Template, before: Template): Template {
  const { templateId, defaultData } = template;
  const isIn = (sets: Template["defaultData"], name: string) => sets.some((set) => set.name === name);
  const added = defaultData.filter(({ name }) => !isIn(before.defaultData, name));
  const renamed = new Map(
    before.defaultData.flatMap(({ name, data }) => {
      // A set counts as renamed only if its name is gone and a newly named one holds the same
      // data.
      const next = isIn(defaultData, name) ? undefined : added.find((set) => isSameData(set.data, data));
      return next ? [[name, next.name]] : [];
    }),
  );
  if (!renamed.size) return template;
  const follow = (relation: MergeTemplate) =>
    relation.templateId === templateId && relation.defaultDataSetKey
      ? withRenamedSets(relation, renamed)
      : relation;
  changeRelations(store, follow);
  return { ...template, mergeTemplates: template.mergeTemplates.map(follow) };
}

function withRenamedSets(relation: MergeTemplate, renamed: ReadonlyMap<string, string>): MergeTemplate {
  const known = Object.entries(relation.setsOfRenamed ?? {});
  const followed = known.map(([value, set]) => [value, renamed.get(set) ?? set]);
  // With A renamed to B, a known entry x for A becomes x for B, and A for B is added. Known
  // entries come last, so for the same value they win over the new ones.
  return { ...relation, setsOfRenamed: Object.fromEntries([...renamed, ...followed]) };
}
