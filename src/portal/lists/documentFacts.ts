import { Const } from "../../base/reference/Const";
import type { AbstractForm } from "../../data/documents/AbstractForm";
import type { FormIO } from "../../data/remoteForms/FormIO";
import { findTemplate } from "../../data/templates/findTemplate";

type Document = Pick<AbstractForm, "templateId">;

/** A template has chat unless it says otherwise. */
export function hasChat({ templateId }: Document): boolean {
  const template = findTemplate(templateId);
  return template !== undefined && !template.chatSettings?.isDisabled;
}

/** Whether its template allows new documents to be made from it. */
export function mayCreateFrom({ templateId }: Document): boolean {
  const template = findTemplate(templateId);
  if (!template) return false;
  const creates = template.mergeTemplates.some(
    ({ action = 0, pluckKey }) => action & ~Const.MERGE_ACTION_POPULATE && !pluckKey,
  );
  return creates || Boolean(template.mergeSettings?.target);
}

/** The ids of the templates into whose documents its data can be pasted. */
export function populateTargetsOf({ templateId }: Document): string[] {
  const relations = findTemplate(templateId)?.mergeTemplates ?? [];
  return relations
    .filter(({ action = 0 }) => action & Const.MERGE_ACTION_POPULATE)
    .map((relation) => relation.templateId);
}

/** Whether there are documents, and all are of one template. */
export function haveOneTemplate(forms: readonly Document[]): boolean {
  return forms.length > 0 && forms.every(({ templateId }) => templateId === forms[0].templateId);
}

type Destination = "back" | "partner";

/**
 * Where a document can be sent: back to the partner whose template it has, or to a partner of the user's choice. One that is
 * away can be taken back there, whoever has it open.
 */
export function sharingOf(form: FormIO): Destination | undefined {
  return form.permissible ? destinationOf(form) : undefined;
}

function destinationOf({ templateId, lockedBy, sync }: FormIO): Destination | undefined {
  const template = findTemplate(templateId);
  if (!template || (sync && !sync.canSendToPartner)) return undefined;
  if (sync?.locked) return "partner";
  if (lockedBy) return undefined;
  return template.syncFrom && sync ? "back" : "partner";
}

/**
 * Partners can read their documents at once, but edit them only when these have been sent there, in a step of its own: a line for
 * each partner. Whoever may not take it needs a colleague.
 */
export function howToReturn(sent: readonly FormIO[]): string[] {
  const own = sent.filter(({ permissible }) => permissible);
  const others = sent.filter(({ permissible }) => !permissible);
  return [
    ...forEach(sendersOf(own), (name, it, menu) => `To return ${it}, choose "Send to ${name}" in ${menu}.`),
    ...forEach(
      designersOf(own),
      (name, it, menu) => `${name} gets ${it} once you choose "Share To Partner" in ${menu}.`,
    ),
    ...forEach(
      sendersOf(others),
      (name, it) =>
        `${name} can read ${it} now, and edit ${it} once a colleague with the right "Assign" sends ${it} there.`,
    ),
    ...forEach(
      designersOf(others),
      (name, it) => `${name} gets ${it} once a colleague with the right "Assign" sends ${it} there.`,
    ),
  ];
}

/** The partners that wait for documents of theirs. */
function sendersOf(forms: readonly FormIO[]): (string | undefined)[] {
  return forms.filter((form) => destinationOf(form) === "back").map(({ sync }) => sync?.name);
}

/** The partners by whose templates documents were begun here that no partner has. */
function designersOf(forms: readonly FormIO[]): (string | undefined)[] {
  return forms
    .filter((form) => destinationOf(form) === "partner" && !form.sync && !form.partners.length)
    .flatMap(({ templateId }) => findTemplate(templateId)?.syncFrom ?? [])
    .map(({ shortName, name }) => shortName || name);
}

function forEach(
  partners: readonly (string | undefined)[],
  say: (name: string | undefined, it: string, menu: string) => string,
): string[] {
  const [it, menu] = partners.length > 1 ? ["them", "their menus"] : ["it", "its menu"];
  return [...new Set(partners)].map((name) => say(name, it, menu));
}

/** A tree lists a document under each of its parents. */
export function eachOnce<R extends AbstractForm>(forms: readonly R[]): R[] {
  return [...new Map(forms.map((form) => [form.getId() ?? form.key, form])).values()];
}
