import {
  followKey,
  idsIn,
  type MovedKeys,
  movedKeys,
  withOtherKeys,
} from "../../src/base/templates/movedKeys.ts";
import { replaceReferences } from "../../src/base/templates/translateKeys.ts";
import { laterThan } from "../store/laterThan.ts";
import type { Store } from "../store/openStore.ts";
import type { Condition } from "../store/records.ts";
import { followInRoles } from "./followInRoles.ts";
import { type Follow, isOnly, movedCondition, withGroups } from "./movedConditions.ts";
import { stayRestricted } from "./stayRestricted.ts";
import type { MergeRelation, Template } from "./Template.ts";

/** Where settings hold data keys: of the template that documents come from, and of the one that they go to. */
const ofOrigin = ["sourceKey", "operationKey", "primaryKeys", "pluckKey", "filterKey", "defaultDataSetKey"];
const ofTarget = ["targetKey"];
const ofTemplate = [
  "sortDatesKey",
  "dateKey",
  "saveFromKeys",
  "syncMatchKeys",
  "writeNameKey",
  "divsKey",
  "unlockKey",
];
/** These hold keys in braces. */
const textsOfTemplate = ["titleTpl", "stringTemplates"];
const ofWorkflow = ["userKeys", "toKeys", "ccKeys", "replyToKeys", "startAtKey", "endAtKey"];

/**
 * The template as its designer has sent it, and all that names its fields, wherever that is stored: it goes on meaning the
 * fields that were moved, or got another data key. Its formulas and pages have followed in the designer.
 */
export function followFields(store: Store, template: Template, before: Template): Template {
  const restricted = stayRestricted(template, before);
  const moved = movedKeys(idsIn(before.pages), idsIn(template.pages));
  followInRoles(store, template, before, moved);
  if (!moved) return restricted;
  const follow: Follow = (key) => followKey(moved, key);
  followInTemplates(store, template, moved);
  followInFilters(store, template, follow);
  followInTables(store, template, follow);
  return withOwnSettings(store, restricted, moved);
}

function withOwnSettings({ templates }: Store, template: Template, moved: MovedKeys): Template {
  const follow: Follow = (key) => followKey(moved, key);
  const { templateId, mergeSettings, mergeTemplates, primaryKeyStringTemplates, sortByTpl } = template;
  const { sortDatesKey, syncSettings, eventMaps, locationSettings, foreignKeySettings } = template;
  const settings = { sortDatesKey, syncSettings, eventMaps, locationSettings, foreignKeySettings };
  const within = (text: string) => replaceReferences(text, follow);
  const isTarget = mergeSettings.target === 1;
  return {
    ...template,
    ...withOtherKeys(withOtherKeys(settings, ofTemplate, follow), textsOfTemplate, within),
    sortByTpl: sortByTpl && within(sortByTpl),
    primaryKeyStringTemplates: primaryKeyStringTemplates.map(within),
    mergeSettings: withOtherKeys(mergeSettings, isTarget ? [...ofOrigin, ...ofTarget] : ofOrigin, follow),
    mergeTemplates: mergeTemplates.map((relation) => {
      const followed = withOtherKeys(relation, ofOrigin, follow);
      if (relation.templateId === templateId) return withOtherKeys(followed, ofTarget, follow);
      return withTwins(followed, moved, templates.get(relation.templateId), (from, to) => [to, from]);
    }),
  };
}

/** Documents of other templates can become some of this one. */
function followInTemplates({ templates }: Store, { templateId }: Template, moved: MovedKeys): void {
  const follow: Follow = (key) => followKey(moved, key);
  const origins = templates.where(
    (other) =>
      other.templateId !== templateId && other.mergeTemplates.some((each) => each.templateId === templateId),
  );
  for (const origin of origins) {
    const { lockedBy, lastChange } = origin;
    const mergeTemplates = origin.mergeTemplates.map((each) =>
      each.templateId === templateId
        ? withTwins(withOtherKeys(each, ofTarget, follow), moved, origin, (from, to) => [from, to])
        : each,
    );
    if (mergeTemplates.every((each, index) => each === origin.mergeTemplates[index])) continue;
    // With a new time, the changes of whoever designs it would be refused.
    templates.change(origin, { mergeTemplates, lastChange: lockedBy ? lastChange : laterThan(lastChange) });
  }
}

/** Where fields of the same key belong together, one that leaves the other's key gets a mapping of its own. */
function withTwins<T extends MergeRelation>(
  relation: T,
  moved: MovedKeys,
  other: Template | undefined,
  pairOf: (from: string, to: string) => [sourceKey: string, targetKey: string],
): T {
  if (!relation.mapAllKeys || !other) return relation;
  const { map = [] } = relation;
  const keys = new Set(other.keyMap.map(({ key }) => key));
  const added = [...moved]
    .filter(([from, to]) => from !== to && keys.has(from) && !keys.has(to))
    .map((pair) => pairOf(...pair))
    .filter((pair) => !map.some(({ sourceKey, targetKey }) => sourceKey === pair[0] || targetKey === pair[1]))
    .map(([sourceKey, targetKey]) => ({ sourceKey, targetKey, update: false }));
  return added.length ? { ...relation, map: [...map, ...added] } : relation;
}

function followInFilters(store: Store, { templateId }: Template, follow: Follow): void {
  const { watchlistRules, workflows, savedFilters } = store;
  const moved = (condition: Condition) => movedCondition(condition, follow);
  const movedGroups = (group: Condition[]) => [group.map(moved)];

  for (const rule of watchlistRules.by("template", templateId))
    watchlistRules.change(rule, { restrictor: withGroups(rule, movedGroups) });
  for (const workflow of workflows.where(({ targetId }) => targetId === templateId)) {
    const restrictor = withGroups(workflow, movedGroups);
    workflows.put({ ...withOtherKeys(workflow, ofWorkflow, follow), restrictor });
  }
  for (const filter of savedFilters.by("template", templateId)) {
    const fieldValues = filter.fieldValues?.map((text) => text.replace(/^[^:]+/, follow));
    if (isOnly(filter.template, templateId)) savedFilters.change(filter, { fieldValues });
  }
}

/** Columns that documents are read into, or that they are made from. */
function followInTables(store: Store, { templateId }: Template, follow: Follow): void {
  const { imports, exportMappings, excelTemplates, dataViews } = store;
  for (const each of imports.where(({ defaultTemplateId }) => defaultTemplateId === templateId))
    imports.put(withOtherKeys(each, ["targetKey", "syncMatchKeys"], follow));
  for (const each of exportMappings.where((mapping) => mapping.templateId === templateId))
    exportMappings.put(withOtherKeys(each, ["sourceKey"], follow));
  for (const each of excelTemplates.where((layout) => layout.templateId === templateId))
    excelTemplates.put(withOtherKeys(each, ["key"], follow));
  for (const view of dataViews.all()) {
    const { projection } = view;
    const projections = projection?.templateProjections;
    if (!projections?.some((each) => each.templateId === templateId)) continue;
    const templateProjections = projections.map((each) =>
      each.templateId === templateId
        ? { ...each, keys: withOtherKeys(each.keys, Object.keys(each.keys), follow) }
        : each,
    );
    dataViews.change(view, { projection: { ...projection, templateProjections } });
  }
}
