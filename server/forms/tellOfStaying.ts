import type { Form } from "../records/Form.ts";
import type { FormAccess } from "./FormAccess.ts";
import { successorOf } from "./handOn.ts";
import { notify } from "./notify.ts";

/** So many documents are named. */
const MOST_NAMED = 10;

/** Notifies whoever replaces documents of those that are still there: they have to stay, or somebody else was first. */
export function tellOfStaying(access: FormAccess, successor: Form): void {
  const { store, caller } = access;
  const { replaceFormIds = [] } = successor.content;
  const left = new Set(replaceFormIds.map((formId) => successorOf(store, formId)));
  const titles = [...left].flatMap((formId) => {
    const form = formId === successor.formId ? undefined : store.forms.get(formId);
    if (!form || !access.may("view", form)) return [];
    const { title, templateId } = form.content;
    return title || (store.templates.get(templateId)?.name ?? []);
  });
  const named = titles.slice(0, MOST_NAMED).join(", ") + (titles.length > MOST_NAMED ? ", …" : "");
  if (titles.length) notify(store, caller, successor, `These documents couldn't be replaced: ${named}`);
}
