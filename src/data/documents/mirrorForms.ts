/*
 * Listens to a collection of documents and passes each change on to the embedded layer as short
 * summaries. The whole list is sent after a successful load, after a reset of the layer and when
 * an id changes; other events send only what they concern.
 */
import type { Collection } from "../../base/records/Collection";
import { app } from "../../core/app";
import type { AppService, LocalFormSummary } from "../../core/embedding/EmbeddedLayer";
import { ZaduVoz } from "../../core/embedding/ZaduVoz";
import type { Form } from "./Form";

type LocalFormService = ReturnType<AppService["getLocalFormService"]>;

/** Keeps the embedded layer's list of local documents in step with the collection. */
export function mirrorForms(collection: Collection<Form>): void {
  const { events } = collection;
  events.on("load", (success) => {
    if (success) tellAll(collection.records);
  });
  app.on("layerreset", () => tellAll(collection.records));
  events.on("add", (forms, _index, reason) => {
    // Loaded documents go out together with the "load" event, so adding them here would tell the
    // layer of them twice.
    if (reason === "load") return;
    // Made before the wait for the layer, so that it holds the state at the time of the event.
    const summaries = forms.map(summaryOf);
    tell((service) => service.addForms(summaries));
  });
  events.on("update", (form, names) => {
    if (names.includes("formId")) return tellAll(collection.records); // the layer knows it by the old id
    if (!names.includes("title") && !names.includes("taskEventId")) return;
    const summary = summaryOf(form);
    tell((service) => service.updateForm(summary));
  });
  events.on("remove", (forms) => {
    // Read at once as well, since the message is sent later.
    const ids = forms.map(({ formId = "" }) => formId);
    tell((service) => service.removeForms(ids));
  });
}

function tellAll(forms: readonly Form[]): void {
  const summaries = forms.map(summaryOf);
  tell((service) => service.setForms(summaries));
}

/** Waits for the layer. */
async function tell(message: (service: LocalFormService) => void): Promise<void> {
  message((await ZaduVoz.getAppService()).getLocalFormService());
}

function summaryOf({ formId = "", templateId = "", title, taskEventId }: Form): LocalFormSummary {
  return { formId, templateId, title, taskEventId };
}
