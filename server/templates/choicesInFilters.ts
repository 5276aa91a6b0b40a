import type { MergeTemplate, Template } from "../records/Template.ts";
import type { Store } from "../store/openStore.ts";
import { partnershipsOf } from "../store/partnerNotes.ts";
import { changeFilters } from "./changeFilters.ts";
import { isOnly } from "./movedConditions.ts";

/** What a choice is called from now on, by the key of a template's field and what it was called there. */
export type OthersAt = (key: string, value: string) => string[];

/**
 * Filters call choices as documents do. Where a company calls some otherwise from now on, a filter that leaves out their documents
 * leaves out those with the new name, too, also at partners. One that lets documents in stays: whoever edits a list or template
 * gives nobody rights. A watchlist rule does neither, and finds both.
 * @param renamed by the ids of the templates
 */
export function renameChoicesInFilters(
  store: Store,
  tenantId: string,
  renamed: ReadonlyMap<string, OthersAt>,
): void {
  const partnerships = partnershipsOf(store, tenantId);
  changeFilters(store, ({ k, v, negate }, { tenantId: ownerId, templateIds = [] }, isWish) => {
    if (!(negate || isWish) || (ownerId !== tenantId && !partnerships.has(ownerId))) return [];
    const others = Array.from(renamed).flatMap(([templateId, othersAt]) =>
      !templateIds.length || templateIds.includes(templateId) ? othersAt(k, String(v)) : [],
    );
    return others.length ? [...new Set([String(v), ...others])] : [];
  });
  for (const [templateId, othersAt] of renamed) addToSavedFilters(store, templateId, othersAt);
}

/** Several conditions on one field are alternatives there. */
function addToSavedFilters({ savedFilters }: Store, templateId: string, othersAt: OthersAt): void {
  for (const filter of savedFilters.by("template", templateId)) {
    const known = filter.fieldValues ?? [];
    const others = known.flatMap((condition) => {
      const [, key = "", value = ""] = /^([^:]+):(.*)$/s.exec(condition) ?? [];
      return othersAt(key, value).map((other) => `${key}:${other}`);
    });
    const fieldValues = [...new Set([...known, ...others])];
    if (fieldValues.length > known.length && isOnly(filter.template, templateId))
      savedFilters.change(filter, { fieldValues });
  }
}

/**
 * A relationship whose template calls choices otherwise: it goes on to be chosen by them, and to choose the default data that
 * documents begin with.
 */
export function renameInRelation(
  { templates }: Store,
  relation: MergeTemplate,
  othersAt: OthersAt,
): MergeTemplate {
  return {
    ...relation,
    ...renamedFilter(relation, othersAt),
    ...renamedSets(relation, templates.get(relation.templateId), othersAt),
  };
}

/** Its window shows what the choice is called now. */
function renamedFilter(relation: MergeTemplate, othersAt: OthersAt): Partial<MergeTemplate> {
  const { filterKey = "", filterValue = "", formerValues = [] } = relation;
  const [next, ...others] = othersAt(filterKey, filterValue);
  if (next === undefined) return {};
  return { filterValue: next, formerValues: [...new Set([...formerValues, filterValue, ...others])] };
}

function renamedSets(
  { defaultDataSetKey, setsOfRenamed = {} }: MergeTemplate,
  target: Template | undefined,
  othersAt: OthersAt,
): Partial<MergeTemplate> {
  if (!defaultDataSetKey || !target) return {};
  const chosenBy = [...target.defaultData.map(({ name }) => [name, name]), ...Object.entries(setsOfRenamed)];
  const added = chosenBy.flatMap(([choice, set]) =>
    othersAt(defaultDataSetKey, choice).map((other) => [other, set]),
  );
  return added.length ? { setsOfRenamed: { ...setsOfRenamed, ...Object.fromEntries(added) } } : {};
}
