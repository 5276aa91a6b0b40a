import { Const } from "../../base/reference/Const";
import { distinctName } from "./distinctName";
import type { MergeRelation, MergeTemplateData } from "./MergeRelation";
import type { Template } from "./Template";
import { Templates } from "./Templates";

export interface MergeTemplatesRequest {
  /** The documents that others shall be made from. */
  forms?: readonly { templateId?: string }[];
  /** The table whose rows become documents, as a data key without row indices. */
  pluckKey?: string;
  /** Only these templates. */
  outputTemplateIds?: readonly string[];
  /** The task that the new documents are for. */
  taskEventId?: string;
}

/** What a new document can be. Those without a source know no more than the template and its name. */
export interface MergeTarget {
  templateId: string;
  name: string;
  groupName: string;
  /** The relation that the origin's template has set up. */
  targetId?: string;
  mergeAction?: number;
  sourceRestrictions?: number;
  targetRestrictions?: number;
  prefillFields?: MergeRelation["prefillFields"];
  /** The data keys of the target by those of the source. */
  fieldMappings?: Record<string, string>;
  skipDefaultDataSelection?: boolean;
}

/**
 * The templates that new documents can be made of. None when there is nothing to choose from; an empty list when no
 * choice is needed, because the values of the documents decide.
 */
export function getMergeTemplates(request: MergeTemplatesRequest = {}): MergeTarget[] | undefined {
  const { forms = [], outputTemplateIds = [] } = request;
  if (forms.length) return targetsOf(request, forms);
  if (!outputTemplateIds.length)
    return Templates.shown.filter(({ readOnly, hidden }) => !readOnly && !hidden).map(plainTarget);
  const wanted = Templates.shown.filter(
    ({ templateId = "", readOnly }) => !readOnly && outputTemplateIds.includes(templateId),
  );
  return wanted.length ? wanted.map(plainTarget) : undefined;
}

/** Whether there are templates, but none that the user may begin a document of: most often, somebody without a role. */
export function lacksRights(): boolean {
  const offered = Templates.records.filter(({ hidden }) => !hidden);
  return offered.length > 0 && offered.every(({ readOnly }) => readOnly);
}

/** Whether each of these documents gives one of its own, whichever relation their values choose. */
export function givesOneEach(request: MergeTemplatesRequest): boolean {
  return relationsFor(request).every(({ targetRestrictions }) => targetRestrictions === 1);
}

function targetsOf(
  request: MergeTemplatesRequest,
  forms: NonNullable<MergeTemplatesRequest["forms"]>,
): MergeTarget[] | undefined {
  const { outputTemplateIds = [] } = request;
  const source = Templates.findBy("templateId", forms[0].templateId);
  if (!source) return undefined;
  const relations = relationsFor(request);
  const offered = relations.filter(
    ({ templateId }) => !outputTemplateIds.length || outputTemplateIds.includes(templateId),
  );
  const chosen = offered.flatMap((relation) => chosenTarget(source, relation));
  const targets = chosen.length ? chosen : generalTargets(source, forms.length);
  if (!targets.length) return undefined;
  return relations.length && relations.every(decidesItself) ? [] : targets;
}

/** The relations that make documents of so many. */
function relationsFor({ forms = [], pluckKey, taskEventId }: MergeTemplatesRequest): MergeTemplateData[] {
  const ignored = Const.MERGE_ACTION_POPULATE | (taskEventId ? Const.MERGE_ACTION_REPLACE : 0);
  const { mergeTemplates = [] } = Templates.findBy("templateId", forms[0]?.templateId) ?? {};
  return mergeTemplates.filter(
    (relation) =>
      (relation.action ?? 0) & ~ignored &&
      (relation.pluckKey || "") === (pluckKey || "") &&
      isAllowed(relation, forms.length),
  );
}

function isAllowed({ action, sourceRestrictions }: MergeRelation, count: number): boolean {
  if (!action) return false;
  if (sourceRestrictions === 1) return count === 1;
  return sourceRestrictions !== 2 || count > 1;
}

function decidesItself({ action = 0, filterKey }: MergeTemplateData): boolean {
  const isOneAction = action > 0 && (action & (action - 1)) === 0;
  return isOneAction && Boolean(filterKey);
}

function chosenTarget(source: Template, relation: MergeTemplateData): MergeTarget[] {
  const template = Templates.findBy("templateId", relation.templateId);
  if (!template || template.readOnly) return [];
  const { targetId, name, prefillFields } = relation;
  const target = mergeTarget(source, relation, template);
  return [{ ...target, name: name || target.name, targetId, prefillFields }];
}

/** What the source's template allows for itself and for all others. */
function generalTargets(source: Template, count: number): MergeTarget[] {
  const { mergeSettings } = source;
  const { target = 0 } = mergeSettings;
  if (!isAllowed(mergeSettings, count)) return [];
  return Templates.shown
    .filter((template) => !template.readOnly && target & (template === source ? 1 : 2))
    .map((template) => mergeTarget(source, mergeSettings, template));
}

function mergeTarget(source: Template, relation: MergeRelation, template: Template): MergeTarget {
  const { action, sourceRestrictions, targetRestrictions, skipDefaultData, defaultDataSetKey } = relation;
  return {
    ...plainTarget(template),
    name: `Create ${distinctName(template)}`,
    mergeAction: action,
    sourceRestrictions,
    targetRestrictions,
    fieldMappings: fieldMappings(source, relation),
    skipDefaultDataSelection:
      Boolean(skipDefaultData || defaultDataSetKey) || template.defaultData.length < 2,
  };
}

function plainTarget(template: Template): MergeTarget {
  const { templateId = "", groupDefault } = template;
  return { templateId, name: distinctName(template), groupName: groupDefault };
}

function fieldMappings(
  { keyMap }: Template,
  { mapAllKeys, map = [] }: MergeRelation,
): Record<string, string> {
  if (mapAllKeys) return Object.fromEntries(keyMap.map(({ key }) => [key, key]));
  return Object.fromEntries(map.map(({ sourceKey, targetKey }) => [sourceKey, targetKey]));
}
