import { shortened } from "../base/shortened.ts";
import type { Form } from "../records/Form.ts";
import { knownUser } from "../session/describeUser.ts";
import type { FormAccess } from "./FormAccess.ts";
import { successorOf } from "./handOn.ts";
import { notify } from "./notify.ts";

/** So many documents are named. */
const MOST_NAMED = 5;

/** Notifies whoever replaces documents of those that are still there, and returns the lines for the answer. */
export function tellOfStaying(access: FormAccess, successor: Form): string[] {
  const lines = whatStays(access, successor);
  if (lines.length) notify(access.store, access.caller, successor, lines.join("<br>"));
  return lines;
}

/** A line for each document that another one was to replace and hasn't: why, and what to do. Somebody else may have been first. */
export function whatStays(access: FormAccess, successor: Form): string[] {
  const { store } = access;
  const { replaceFormIds = [] } = successor.content;
  const left = new Set(replaceFormIds.map((formId) => successorOf(store, formId)));
  left.delete(successor.formId);
  const forms = [...left].flatMap((formId) => store.forms.get(formId) ?? []);
  const lines = forms
    .filter((form) => access.may("view", form))
    .map((form) => {
      const name = form.content.title || store.templates.get(form.content.templateId)?.name || "A document";
      return `"${shortened(name)}" couldn't be replaced: ${adviceFor(access, form, successor)}`;
    });
  return lines.length > MOST_NAMED ? [...lines.slice(0, MOST_NAMED), "…"] : lines;
}

function adviceFor(access: FormAccess, form: Form, successor: Form): string {
  const { store, caller } = access;
  const { lockedBy, content } = form;
  const { name = "somebody" } = knownUser(store, caller, lockedBy) ?? {};
  const editor = lockedBy === caller.userId ? "you are" : `${name} is`;
  if (lockedBy)
    return `${editor} editing it. Add what is new there to your document then, and delete the former one.`;
  if (content.lastChange > successor.content.sortDate)
    return "somebody has changed it meanwhile. Add what is new there to your document, and delete the former one.";
  if (!access.may("delete", form)) return "you have no right to delete it. Ask somebody who has.";
  if (access.isLockedByTag(form)) return "a tag locks it. Take that off, and delete it.";
  return "others would see more in the new one, or less. Delete it once nobody needs it.";
}
