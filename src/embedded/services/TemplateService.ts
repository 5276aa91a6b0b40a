/*
 * Passes the templates and their changes on to the store, without a request or any state of its
 * own.
 */
import type { TemplateSummary } from "../../core/embedding/EmbeddedLayer";
import { store } from "../store/store";

/** The device's templates, pushed in by the main layer. */
export class TemplateService {
  setTemplates(templates: readonly TemplateSummary[]): void {
    store.templates.setTemplatesDict(templates);
  }

  /**
   * Separate from `setTemplates`, which doesn't touch this flag itself: the caller says when the
   * list counts as loaded.
   */
  setIsTemplatesCollectionLoaded(isLoaded: boolean): void {
    store.templates.setIsTemplatesCollectionLoaded(isLoaded);
  }

  addTemplate(template: TemplateSummary): void {
    store.templates.addTemplate(template);
  }

  updateTemplate(template: TemplateSummary): void {
    store.templates.addTemplate(template);
  }

  removeTemplate(template: TemplateSummary): void {
    store.templates.removeTemplate(template);
  }
}
