import { listedAs } from "../remoteForms/FormsRemoteChildren";
import type { Form } from "./Form";

/** Whoever has opened a document knows it as it is by now: its row in the list says the same, which may be older. */
export function showInLists(form: Form): void {
  const { formId, lastChange, title, tags, tagInfo, editable, attachments } = form;
  for (const listed of listedAs(formId))
    listed.load({ lastChange, title, tags, tagInfo, editable, attachments });
}
