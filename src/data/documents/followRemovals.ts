import { compareStructural } from "mobx";
import type { Collection } from "../../base/records/Collection";
import type { LocalStorage } from "../../base/records/LocalStorage";
import { loaded } from "../../base/records/records";
import { html } from "../../base/text/html";
import { UI } from "../../ui/UI";
import { Form } from "./Form";

/** The documents that this tab shows for editing, each until its signal is aborted. */
const shown = new WeakMap<Form, AbortSignal>();

/** Keeps a document in this tab while it is shown, also when another tab sends it meanwhile. */
export function holdForm(form: Form, until: AbortSignal): void {
  shown.set(form, until);
}

/** Follows what other tabs send or delete. What was typed here since stays, and can be sent. */
export function followRemovals(forms: Collection<Form>, storage: LocalStorage<Form>): void {
  storage.followRemovals((data) => {
    const last = loaded(Form, data);
    const form = forms.find(last.id ?? "");
    if (!form) return;
    const isEdited = !compareStructural(contentOf(form), contentOf(last));
    const until = shown.get(form);
    if (!isEdited && until?.aborted !== false) return forms.remove(form, "commit");

    takeOverSent(form, last);
    if (isEdited) form.saveOnEdit();
    else until?.addEventListener("abort", () => void (form.dirty || forms.erase(form)));
    UI.ghostMsg(
      html`"${form.title}" was sent or removed in another tab. What you change here stays on this device until you send it.`,
    );
  });
}

function contentOf({ data, files }: Form): unknown {
  return [data, files.map(({ key, storeId }) => [key, storeId])];
}

/** The document goes on as the server has it now. The other tab has deleted the files that it sent. */
function takeOverSent(form: Form, { formId, lastChange, phantom, files }: Form): void {
  for (const file of form.files) {
    const fileId = files.find(({ storeId }) => storeId === file.storeId)?.fileId;
    if (fileId && file.storeId) Object.assign(file, { fileId, storeId: undefined });
  }
  form.load({ formId, lastChange, phantom, dirty: false });
}
