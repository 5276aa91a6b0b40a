import { compareStructural } from "mobx";
import type { Collection } from "../../base/records/Collection";
import type { LocalStorage } from "../../base/records/LocalStorage";
import { loaded } from "../../base/records/records";
import { html } from "../../base/text/html";
import { UI } from "../../ui/UI";
import { releaseFiles } from "../files/releaseFiles";
import { isHeldForOwner } from "../heldFor";
import { Form } from "./Form";

/** A document while this tab shows it for editing. */
interface Hold {
  until: AbortSignal;
  onOutdated(shown?: Form): void;
  /** Another tab has changed what the fields show. */
  isOutdated?: boolean;
}

type Data = Record<string, unknown>;

const holds = new WeakMap<Form, Hold>();
const locks = globalThis.navigator?.locks;

/**
 * Keeps a document in this tab while it is shown, also when another tab sends it meanwhile. `onOutdated` is called
 * once, when another tab changes its content: nothing may be typed into the fields from then on. It gets the document as the
 * fields show it, unless the device had no room to keep that.
 */
export function holdForm(form: Form, until: AbortSignal, onOutdated: Hold["onOutdated"]): void {
  holds.set(form, { until, onOutdated });
  const ended = new Promise<void>((resolve) => until.addEventListener("abort", () => resolve()));
  void locks?.request(lockOf(form), { mode: "shared" }, () => ended);
}

/** Whether another tab shows a document. */
export async function isShownElsewhere(form: Form): Promise<boolean> {
  const { held = [] } = (await locks?.query()) ?? {};
  const here = holds.get(form)?.until.aborted === false ? 1 : 0;
  return held.filter(({ name }) => name === lockOf(form)).length > here;
}

/** Follows what other tabs add, change, send or delete, so that the device has one copy of a document. */
export function followOtherTabs(forms: Collection<Form>, storage: LocalStorage<Form>): void {
  storage.followOtherTabs((data, before) => {
    const form = forms.find(String(data.id));
    if (form) noteChange(form, before);
    else if (forms.isLoaded && isHeldForOwner(data)) forms.loadData([data], { add: true });
  });
  storage.followRemovals((last) => {
    const form = forms.find(String(last.id));
    if (form) noteRemoval(forms, form, loaded(Form, last));
  });
}

/** The collection has taken the change over already. */
function noteChange(form: Form, before: Data | undefined): void {
  const hold = currentHold(form);
  if (!hold) return;
  const shown = before && loaded(Form, before);
  if (shown && hasSameContent(form, shown)) return;
  hold.isOutdated = true;
  hold.onOutdated(shown);
}

/** What was typed here since stays, and can be sent. */
function noteRemoval(forms: Collection<Form>, form: Form, last: Form): void {
  const isEdited = !hasSameContent(form, last);
  const hold = currentHold(form);
  takeOverSent(form, last); // this tab may be sending it too
  if (isEdited) form.saveOnEdit();
  else if (hold) hold.until.addEventListener("abort", () => void (form.dirty || letGo(forms, form)));
  else {
    forms.remove(form, "commit");
    return;
  }
  UI.ghostMsg(
    html`"${form.title}" was sent or removed in another tab. What you change here stays on this device until you send it.`,
  );
}

async function letGo(forms: Collection<Form>, form: Form): Promise<void> {
  await forms.erase(form);
  releaseFiles(form.files);
}

/** Each tab that shows a document holds a lock of this name meanwhile. */
function lockOf({ id }: Form): string {
  return `vexo-form-${id}`;
}

function currentHold(form: Form): Hold | undefined {
  const hold = holds.get(form);
  return hold && !hold.until.aborted && !hold.isOutdated ? hold : undefined;
}

function hasSameContent(one: Form, other: Form): boolean {
  return compareStructural(contentOf(one), contentOf(other));
}

function contentOf({ data, files, refusedTexts }: Form): unknown {
  return [data, refusedTexts, files.map(({ key, storeId }) => [key, storeId])];
}

/** The document goes on as the server has it now. The other tab has deleted the files that it sent. */
function takeOverSent(form: Form, { formId, lastChange, phantom, files }: Form): void {
  for (const file of form.files) {
    const fileId = files.find(({ storeId }) => storeId === file.storeId)?.fileId;
    if (fileId && file.storeId) Object.assign(file, { fileId, storeId: undefined });
  }
  form.load({ formId, lastChange, phantom, dirty: false });
}
