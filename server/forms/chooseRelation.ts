import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { rowsAround } from "../../src/base/entries/dataKeys.ts";
import { Const } from "../../src/base/reference/Const.ts";
import { namesOrValues } from "../../src/base/templates/namesOrValues.ts";
import { removeKeyIndices } from "../../src/base/text/strings.ts";
import { Refusal } from "../base/Refusal.ts";
import { withDefaults } from "../http/withDefaults.ts";
import type { Form } from "../records/Form.ts";
import type { MergeTemplate, Template } from "../records/Template.ts";
import { judgedContent } from "../store/judgedContent.ts";
import { isSame } from "../store/meetsConditions.ts";
import { noRelation } from "../templates/relationOf.ts";
import { isVisibleTo } from "../templates/visibleTemplates.ts";
import type { FormAccess } from "./FormAccess.ts";
import { templateState } from "./viewTemplate.ts";

const CHOICE = /\.\d+\._(?=(?:-display)?$)/;

export interface MergeOptions {
  /** The relation that the user chose. */
  targetId?: string;
  /** The template of the new document, where the origin's general settings allow it. */
  templateId?: string;
  action?: number;
  /** Path of the table row that the document is made from, such as "items.3.". */
  pluck?: string;
}

/** The actions that make documents. Unless the user chooses, the first that a relation allows is meant. */
const creating = [
  Const.MERGE_ACTION_CREATE_AS_CHILD,
  Const.MERGE_ACTION_CREATE_AS_PARENT,
  Const.MERGE_ACTION_COPY,
  Const.MERGE_ACTION_REPLACE,
];

/** How one new document is made from others: the relation that counts for all of them, its target, and the one action. */
export function chooseRelation(access: FormAccess, sources: Form[], options: MergeOptions) {
  const { store, caller } = access;
  const { targetId, templateId, action, pluck } = options;
  const { length: count } = sources;
  const { templateId: originId } = sources[0].content;
  if (sources.some((other) => other.content.templateId !== originId))
    throw new Refusal(400, "Select documents of one template.");

  // How the owner of a template goes on with its documents is nothing for partners.
  const origin = store.templates.find(
    (each) => each.templateId === originId && each.tenantId === caller.tenantId,
  );
  const isAvailable = isVisibleTo(store, caller);
  const targetOf = (wantedId: string) => {
    const template = store.templates.get(wantedId);
    return template && isAvailable(template) && !templateState(store, caller, template).readOnly
      ? template
      : undefined;
  };
  const relationOf = (source: Form) => {
    if (targetId || templateId) return origin?.mergeTemplates.find((each) => each.targetId === targetId);
    const valuesUnder = valuesOf(access, source, pluck);
    const offered = origin?.mergeTemplates.filter(
      (each) => isOffered(each, count) && isMeant(each, valuesUnder, pluck) && targetOf(each.templateId),
    );
    // Another choice can have a former name by now.
    return (
      offered?.find((each) => isMeant({ ...each, formerValues: [] }, valuesUnder, pluck)) ?? offered?.[0]
    );
  };
  const [listed, ...others] = sources.map(relationOf);
  if (others.some((other) => other !== listed))
    throw new Refusal(400, "These documents lead to different targets. Select those of one target only.");
  const chosen = listed ?? (allowsTemplate(origin, templateId) ? origin?.mergeSettings : undefined);
  const target = targetOf(listed?.templateId ?? templateId ?? "");
  if (!origin || !chosen || !target) throw new Refusal(400, "No matching template available");
  if (!goesByRow(chosen.pluckKey, pluck))
    throw new Refusal(409, "The relationship has been changed. Refresh the templates.");
  if (count > 1 && (chosen.sourceRestrictions === 1 || chosen.targetRestrictions === 1)) {
    // Whoever hasn't chosen the target couldn't know: the page asks again for each document.
    const isChosenHere = !targetId && !templateId;
    throw new Refusal(isChosenHere ? 422 : 400, "Select one document at a time for this target.");
  }

  const relation = { ...withDefaults(chosen, noRelation), action: chosen.action ?? 0 };
  return { relation, targetId: listed?.targetId, target, origin, action: oneAction(relation.action, action) };
}

/** Whether a relation makes documents of so many. Where each gives one of its own, they come one by one. */
function isOffered(
  { action, sourceRestrictions, targetRestrictions }: MergeTemplate,
  count: number,
): boolean {
  if (!creating.some((each) => (action ?? 0) & each)) return false;
  if (sourceRestrictions === 1) return count === 1;
  return sourceRestrictions !== 2 || count > 1 || targetRestrictions === 1;
}

/** Whether a relation makes documents of such rows, or of whole documents where there is none. */
function goesByRow(pluckKey = "", pluck = ""): boolean {
  return pluckKey === removeKeyIndices(pluck).slice(0, -1);
}

/** Without a choice of the user, a value of the document, or of the row, decides which relation counts. */
function isMeant(
  { filterKey, filterValue, formerValues = [], pluckKey }: MergeTemplate,
  valuesUnder: ValuesUnder,
  pluck = "",
): boolean {
  if (!filterKey || !goesByRow(pluckKey, pluck)) return false;
  const wanted = filterValue === "false" ? false : filterValue;
  return valuesUnder(filterKey).some((value) =>
    [wanted, ...formerValues].some((each) => isSame(value, each)),
  );
}

/** What a document holds under a key of its template: one value, or several choices. */
type ValuesUnder = (key: string) => unknown[];

/** Reads a document where the caller sees it: in the given row, or in one around it, where a key lies there. */
export function valuesOf(access: FormAccess, form: Form, pluck = ""): ValuesUnder {
  let data: readonly DataEntry[] | undefined; // most relations ask for none
  return (key) => {
    if (!key) return [undefined];
    data ??= access.forDevice(form, judgedContent(access.store, form)).data;
    const row = rowsAround(pluck).findLast((path) => key.startsWith(removeKeyIndices(path))) ?? "";
    const dataKey = row + key.slice(removeKeyIndices(row).length);
    const entriesOf = (wanted: string) => data?.filter(({ k }) => k.replace(CHOICE, "._") === wanted) ?? [];
    const values = namesOrValues(dataKey, entriesOf).map(({ v }) => v);
    return values.length ? values : [undefined];
  };
}

function allowsTemplate(origin: Template | undefined, templateId: string | undefined): boolean {
  const target = origin?.mergeSettings.target ?? 0;
  return (target & (templateId === origin?.templateId ? 1 : 2)) > 0;
}

function oneAction(allowed: number, wanted: number | undefined): number {
  const actions = creating.filter((each) => allowed & each);
  const action = wanted ? actions.find((each) => each === wanted) : actions[0];
  if (!action) throw new Refusal(400, "The template doesn't allow this.");
  return action;
}
