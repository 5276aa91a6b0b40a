import { Refusal } from "../base/Refusal.ts";
import { type Joined, joinEdits } from "../contents/joinEdits.ts";
import type { Form } from "../records/Form.ts";
import type { FormContent } from "../records/FormContent.ts";
import type { Store } from "../store/openStore.ts";
import { askThread, MOST_HERE } from "./askThread.ts";
import { countedIn } from "./attachmentsOf.ts";
import type { FormAccess } from "./FormAccess.ts";
import { withFollowed } from "./followOrigins.ts";

/** What an editor has made changes in. */
export interface Basis {
  /** The copy that holds what it has brought itself, and not what a device got with a `lastChange`. */
  broughtBy?: string;
  lastChange?: string;
  /** Others have edited the document since. */
  isOutdated: boolean;
}

/** What an editor has sent. */
export interface Edit {
  own: FormContent;
  /** What the editor has made the changes in. */
  before: FormContent;
  basis: Basis;
}

interface JoinOrder extends Basis {
  formId: string;
  /** The editor's content, as JSON. */
  own: string;
}

/** An editor's content with what others have changed since, and what has come from the document's origins. */
export function joinedWithOthers(access: FormAccess, form: Form, edit: Edit): Joined {
  const { store } = access;
  const { own, before, basis } = edit;
  const { formId, content: present } = form;
  if (!basis.isOutdated && store.forms.longData.hasSameFields(before, present))
    return { content: own, ...alone };
  const json = JSON.stringify(own);
  if (json.length + store.forms.lengthOf([formId]) <= MOST_HERE)
    return access.caller.byOwnClock(() => join(access, form, edit));
  const order: JoinOrder = { ...basis, formId, own: json };
  return { content: own, ...JSON.parse(askThread(access, joinLong, order, [formId])) };
}

/** For threads: what differs from the editor's own content, as JSON. */
export function joinLong(access: FormAccess, { formId, own, ...basis }: JoinOrder): string {
  const { store } = access;
  const sent: FormContent = JSON.parse(own);
  const form = store.forms.get(formId);
  if (!form) throw new Refusal(404);
  const before = takenContent(store, form, basis) ?? form.content;
  const { content, ...others } = join(access, form, { own: sent, before, basis });
  return JSON.stringify({ ...others, content: content === sent ? undefined : content });
}

const alone: Omit<Joined, "content"> = { replaced: [], kept: [], staying: [] };

function join(access: FormAccess, stored: Form, { own, before, basis }: Edit): Joined {
  const template = access.store.templates.get(own.templateId);
  const form = { ...stored, attachments: countedIn(stored, access) };
  if (!basis.isOutdated)
    return { content: template ? withFollowed(own, before, form, template) : own, ...alone };
  if (!template) throw new Refusal(409);
  const restriction = access.restrictionOf(form);
  return joinEdits(own, before, form, template, (key) => restriction.isOutOfSight(key));
}

/** The content that the editor took and has changed, if the server still has it. */
export function takenContent(
  { formVersions }: Store,
  { formId, arrivals }: Form,
  { broughtBy, lastChange = "" }: Pick<Basis, "broughtBy" | "lastChange">,
): FormContent | undefined {
  if (broughtBy) return arrivals?.find(({ copyId }) => copyId === broughtBy)?.brought;
  const exact = formVersions.last("form", formId, { upTo: lastChange });
  if (exact?.timestamp === lastChange) return exact.content;
  // Taken before devices were told the exact version.
  const first = formVersions.first("form", formId, { from: lastChange });
  return first?.content.lastChange === lastChange ? first.content : undefined;
}
