import { Const } from "../../src/base/reference/Const.ts";
import { Refusal } from "../http/Refusal.ts";
import { withDefaults } from "../http/withDefaults.ts";
import type { Store } from "../store/openStore.ts";
import { noRelation } from "../templates/noRelation.ts";
import type { Template } from "../templates/Template.ts";
import type { FormContent } from "./Form.ts";

export interface MergeOptions {
  /** The relation that the user chose. */
  targetId?: string;
  /** The template of the new document, where the origin's general settings allow it. */
  templateId?: string;
  action?: number;
}

/** How a new document is made from others: the relation, its target, and the one action. */
export function chooseRelation(
  store: Store,
  source: FormContent,
  { targetId, templateId, action }: MergeOptions,
) {
  const origin = store.templates.get(source.templateId);
  const listed = origin?.mergeTemplates.find((each) =>
    targetId ? each.targetId === targetId : !templateId && isMeant(each, source),
  );
  const chosen = listed ?? (allowsTemplate(origin, templateId) ? origin?.mergeSettings : undefined);
  const target = store.templates.get(listed?.templateId ?? templateId ?? "");
  if (!chosen || !target) throw new Refusal(400, "No matching template available");

  const relation = { ...withDefaults(chosen, noRelation), action: chosen.action ?? 0 };
  return { relation, target, action: oneAction(relation.action, action) };
}

/** Without a choice of the user, a value of the document tells which relation counts. */
function isMeant(relation: { filterKey?: string; filterValue?: string }, { data }: FormContent): boolean {
  if (!relation.filterKey) return false;
  const value = data.find((entry) => entry.k === relation.filterKey)?.v;
  return String(value) === String(relation.filterValue);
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
