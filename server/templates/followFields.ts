import { canHide } from "../../src/base/calculation/rules.ts";
import { totalsOf } from "../../src/base/calculation/Total.ts";
import { presentKey, withConverted } from "../../src/base/templates/convertedKeys.ts";
import {
  followKey,
  idsIn,
  type MovedKeys,
  movedKeys,
  withOtherTexts,
} from "../../src/base/templates/movedKeys.ts";
import { NAME } from "../../src/base/templates/namesOrValues.ts";
import { radioButtons } from "../../src/base/templates/radioButtons.ts";
import { replaceReferences } from "../../src/base/templates/translateKeys.ts";
import { walkPages } from "../../src/base/templates/walkPages.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import type { Condition } from "../records/records.ts";
import type { MergeTemplate, Template } from "../records/Template.ts";
import type { Store } from "../store/openStore.ts";
import { changeRelations } from "./changeRelations.ts";
import { followChoices } from "./followChoices.ts";
import { followDataSets } from "./followDataSets.ts";
import { followInRoles } from "./followInRoles.ts";
import { idsBefore } from "./goneFields.ts";
import { type Follow, isOnly, movedCondition, withOthers } from "./movedConditions.ts";
import { settingsOf } from "./settingsOf.ts";
import { stayRestricted } from "./stayRestricted.ts";
import { withPast } from "./withPast.ts";

/** Tells by a setting's name whether it holds data keys of the template. */
type Test = (name: string) => boolean;

/** As in "dateKey" and "saveFromKeys". */
const isKey: Test = (name) => /Keys?$/.test(name);
/** Where documents are made from others, "targetKey" is a field of the new one. */
const isOfTarget: Test = (name) => name === "targetKey";
const isOfOrigin: Test = (name) => isKey(name) && !isOfTarget(name);
/** The "sourceKey" of an import is a column's heading. */
const isOfImport: Test = (name) => isKey(name) && name !== "sourceKey";
const isOfTranslation: Test = (name) => name === "from" || name === "to";

/**
 * The template as its designer has sent it, and all that names its fields, wherever that is stored: it goes on meaning the
 * fields that were moved, or got another data key. Its formulas and pages have followed in the designer.
 */
export function followFields(store: Store, template: Template, before: Template): Template {
  const components = movedKeys(idsBefore(before, template), idsIn(template.pages));
  const restricted = stayRestricted(withPast(template, before, components), before);
  const moved = withConverted(components, before.keyMap, template.keyMap);
  followInRoles(store, template, before, components);
  if (readsOtherwise(template, before)) store.forms.texts.renew(template.templateId);
  if (moved) {
    const follow: Follow = (key) => followKey(moved, key);
    followInTemplates(store, template, moved);
    followInFilters(store, template, follow);
    followInTables(store, template, follow);
  }
  const followed = moved ? withOwnSettings(store, restricted, moved) : restricted;
  return followDataSets(store, followChoices(store, followed, before), before);
}

/** Whether documents show something else from now on, though they hold the same. */
function readsOtherwise(template: Template, before: Template): boolean {
  const types = new Map(before.keyMap.map(({ key, type }) => [key, type]));
  const isOtherField = template.keyMap.some(({ key, type }) => {
    const known = presentKey(types, key);
    return known !== undefined && (known !== key || types.get(key) !== type);
  });
  return isOtherField || !isSameData(shownBeside(template), shownBeside(before));
}

/** What documents show without holding it, and the rules that decide about that. */
function shownBeside({ keyMap, pages, repeaters = [], conditionalStyles = [], calculations = [] }: Template) {
  const totals = totalsOf(keyMap).map(({ key }) => key);
  const hiding = totals.length ? conditionalStyles.filter(canHide) : [];
  const answers = walkPages(pages ?? [], radioButtons);
  return { repeaters, totals, hiding, calculations: hiding.length ? calculations : [], answers };
}

function withOwnSettings({ templates }: Store, template: Template, moved: MovedKeys): Template {
  const follow: Follow = (key) => followKey(moved, key);
  const { templateId, mergeSettings, mergeTemplates } = template;
  return {
    ...template,
    // Their other texts can have keys in braces.
    ...withOtherTexts(settingsOf(template), (text, name) =>
      isKey(name) ? follow(text) : replaceReferences(text, follow),
    ),
    mergeSettings: withOtherKeys(mergeSettings, follow, mergeSettings.target === 1 ? isKey : isOfOrigin),
    mergeTemplates: mergeTemplates.map((relation) =>
      relation.templateId === templateId
        ? withOtherKeys(relation, follow, isKey)
        : withMoved(relation, "sourceKey", moved, templates.get(relation.templateId)),
    ),
  };
}

/** Documents of other templates can become some of this one. */
function followInTemplates(store: Store, { templateId }: Template, moved: MovedKeys): void {
  changeRelations(store, (relation, origin) =>
    relation.templateId === templateId && origin.templateId !== templateId
      ? withMoved(relation, "targetKey", moved, origin)
      : relation,
  );
}

/** A relationship with a template that stays, once fields have moved at one side of it. */
function withMoved(
  relation: MergeTemplate,
  side: "sourceKey" | "targetKey",
  moved: MovedKeys,
  other: Template | undefined,
): MergeTemplate {
  const isOfSide = side === "targetKey" ? isOfTarget : isOfOrigin;
  const followed = withOtherKeys(relation, (key) => followKey(moved, key), isOfSide);
  const { map = [] } = followed;
  // Where a field stores no name beside its value any more, what named that means the value: a mapping for the value goes before.
  const isNameless = (at: number) => relation.map[at][side].endsWith(NAME) && !map[at][side].endsWith(NAME);
  const isDouble = (at: number) => map.some((each, place) => place !== at && each[side] === map[at][side]);
  const kept = map.filter((_mapping, at) => !isNameless(at) || !isDouble(at));
  return { ...followed, map: [...kept, ...(relation.mapAllKeys ? twinsOf(kept, side, moved, other) : [])] };
}

/** Where fields of the same key belong together, one that leaves the other's key gets a mapping of its own. */
function twinsOf(
  map: MergeTemplate["map"],
  side: "sourceKey" | "targetKey",
  moved: MovedKeys,
  other: Template | undefined,
): MergeTemplate["map"] {
  const keys = new Set(other?.keyMap.map(({ key }) => key));
  return Array.from(moved)
    .filter(([from, to]) => keys.has(from) && !keys.has(to) && from.endsWith(NAME) === to.endsWith(NAME))
    .map(([from, to]) => ({ sourceKey: from, targetKey: from, [side]: to, update: false }))
    .filter((twin) =>
      map.every(({ sourceKey, targetKey }) => sourceKey !== twin.sourceKey && targetKey !== twin.targetKey),
    );
}

function followInFilters(store: Store, { templateId }: Template, follow: Follow): void {
  const { watchlistRules, workflows, savedFilters } = store;
  const moved = (condition: Condition) => [[movedCondition(condition, follow)]];

  for (const rule of watchlistRules.by("template", templateId))
    watchlistRules.change(rule, { restrictor: withOthers(rule, moved) });
  for (const workflow of workflows.where(({ targetId }) => targetId === templateId)) {
    const restrictor = withOthers(workflow, moved);
    const isMeant = workflow.kind === "translation" ? isOfTranslation : isKey;
    workflows.put({ ...withOtherKeys(workflow, follow, isMeant), restrictor });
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
    imports.put(withOtherKeys(each, follow, isOfImport));
  for (const each of exportMappings.where((mapping) => mapping.templateId === templateId))
    exportMappings.put(withOtherKeys(each, follow, isOfOrigin));
  for (const each of excelTemplates.where((layout) => layout.templateId === templateId))
    excelTemplates.put(withOtherKeys(each, follow, (name) => name === "key"));
  for (const view of dataViews.all()) {
    const { projection } = view;
    const projections = projection?.templateProjections;
    if (!projections?.some((each) => each.templateId === templateId)) continue;
    const templateProjections = projections.map((each) =>
      each.templateId === templateId ? { ...each, keys: withOtherTexts(each.keys, follow) } : each,
    );
    dataViews.change(view, { projection: { ...projection, templateProjections } });
  }
}

function withOtherKeys<T>(settings: T, follow: Follow, isMeant: Test): T {
  return withOtherTexts(settings, (text, name) => (isMeant(name) ? follow(text) : text));
}
