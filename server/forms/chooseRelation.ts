import { Const } from "../../src/base/reference/Const.ts";
import { removeKeyIndices, transferKey } from "../../src/base/text/strings.ts";
import { Refusal } from "../http/Refusal.ts";
import { withDefaults } from "../http/withDefaults.ts";
import { noRelation } from "../templates/noRelation.ts";
import type { MergeTemplate, Template } from "../templates/Template.ts";
import { sharedTemplate } from "../templates/visibleTemplates.ts";
import type { Form, FormContent } from "./Form.ts";
import type { FormAccess } from "./FormAccess.ts";

export interface MergeOptions {
  /** The relation that the user chose. */
  targetId?: string;
  /** The template of the new document, where the origin's general settings allow it. */
  templateId?: string;
  action?: number;
  /** Path of the table row that the document is made from, such as "items.3.". */
  pluck?: string;
}

/** How a new document is made from others: the relation, its target, and the one action. */
export function chooseRelation(access: FormAccess, sources: Form[], options: MergeOptions) {
  const { store, caller } = access;
  const { targetId, templateId, action, pluck } = options;
  const source = access.shown(sources[0]);
  if (sources.some((other) => other.content.templateId !== source.templateId))
    throw new Refusal(400, "Select documents of one template.");

  // How the owner of a template goes on with its documents is nothing for partners.
  const origin = store.templates.find(
    (each) => each.templateId === source.templateId && each.tenantId === caller.tenantId,
  );
  const listed = origin?.mergeTemplates.find((each) =>
    targetId ? each.targetId === targetId : !templateId && isMeant(each, source, pluck),
  );
  const chosen = listed ?? (allowsTemplate(origin, templateId) ? origin?.mergeSettings : undefined);
  const target = sharedTemplate(store, caller, listed?.templateId ?? templateId ?? "");
  if (!chosen || !target) throw new Refusal(400, "No matching template available");

  const relation = { ...withDefaults(chosen, noRelation), action: chosen.action ?? 0 };
  return { relation, targetId: listed?.targetId, target, action: oneAction(relation.action, action) };
}

/** Without a choice of the user, a value of the document, or of the row, decides which relation counts. */
function isMeant(
  { filterKey, filterValue, pluckKey }: MergeTemplate,
  { data }: FormContent,
  pluck = "",
): boolean {
  if (!filterKey || (pluckKey || "") !== removeKeyIndices(pluck).slice(0, -1)) return false;
  const key = pluckKey && filterKey.startsWith(`${pluckKey}.`) ? transferKey(pluck, filterKey) : filterKey;
  return String(data.find((entry) => entry.k === key)?.v) === String(filterValue);
}

function allowsTemplate(origin: Template | undefined, templateId: string | undefined): boolean {
  const target = origin?.mergeSettings.target ?? 0;
  return (target & (templateId === origin?.templateId ? 1 : 2)) > 0;
}

function oneAction(allowed: number, wanted: number | undefined): number {
  const actions = [
    Const.MERGE_ACTION_CREATE_AS_CHILD,
    Const.MERGE_ACTION_CREATE_AS_PARENT,
    Const.MERGE_ACTION_COPY,
    Const.MERGE_ACTION_REPLACE,
  ].filter((action) => allowed & action);
  const action = wanted ? actions.find((each) => each === wanted) : actions[0];
  if (!action) throw new Refusal(400, "The template doesn't allow this.");
  return action;
}
