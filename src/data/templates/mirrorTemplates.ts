/*
 * Passes the collection's events on to the embedded layer's template service, as summaries of id,
 * templateId and name. A load of the collection or a reset of the layer sends the whole list,
 * while additions, removals and committed updates are told template by template. Either way the
 * service is awaited first, so the handlers return before the layer has heard anything.
 */
import type { Collection } from "../../base/records/Collection";
import { app } from "../../core/app";
import type { AppService, TemplateSummary } from "../../core/embedding/EmbeddedLayer";
import { ZaduVoz } from "../../core/embedding/ZaduVoz";
import type { Template } from "./Template";

type TemplateService = ReturnType<AppService["getTemplateService"]>;

/** Keeps the embedded layer's list of templates in step with the collection. */
export function mirrorTemplates(collection: Collection<Template>): void {
  const { events } = collection;
  events.on("load", (success, templates) => {
    if (success) setTemplates(templates.map(summaryOf));
  });
  // Before the collection has loaded there is nothing to repeat, and the load event sends the list
  // then.
  app.on("layerreset", () => {
    if (collection.isLoaded) setTemplates(collection.records.map(summaryOf));
  });
  // What a load adds is skipped here, because the load handler sends the whole list.
  events.on("add", (templates, _index, reason) => {
    if (reason !== "load") tellEach(templates, (service, summary) => service.addTemplate(summary));
  });
  events.on("update", (template, names, reason) => {
    // A synchronization or one drag can change hundreds in what the layer doesn't know.
    const isHeard = names.some((name) => name in summaryOf(template));
    // A change of lockedBy alone, for example, sends nothing, as a summary has no such key.
    if (reason === "commit" && template.templateId && isHeard)
      tellEach([template], (service, summary) => service.updateTemplate(summary));
  });
  events.on("remove", (templates) => {
    tellEach(templates, (service, summary) => service.removeTemplate(summary));
  });
}

/** The embedded layer waits for templates while they are fetched. */
export async function markTemplatesLoaded(isLoaded: boolean): Promise<void> {
  (await templateService()).setIsTemplatesCollectionLoaded(isLoaded);
}

async function setTemplates(summaries: readonly TemplateSummary[]): Promise<void> {
  const service = await templateService();
  service.setTemplates(summaries);
  service.setIsTemplatesCollectionLoaded(true);
}

async function tellEach(
  templates: readonly Template[],
  tell: (service: TemplateService, summary: TemplateSummary) => void,
): Promise<void> {
  // Taken before the wait, so that the layer is told the values at the time of the event.
  const summaries = templates.map(summaryOf);
  const service = await templateService();
  for (const summary of summaries) tell(service, summary);
}

/** Waits for the layer. */
async function templateService(): Promise<TemplateService> {
  return (await ZaduVoz.getAppService()).getTemplateService();
}

/**
 * Its keys exist even where a value is undefined, which the update handler's test by name relies
 * on.
 */
function summaryOf({ id, templateId, name }: Template): TemplateSummary {
  return { id, templateId, name };
}
