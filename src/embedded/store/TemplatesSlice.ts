import { computed } from "mobx";
import type { TemplateSummary } from "../../core/embedding/EmbeddedLayer";
import { Slice } from "./Slice";

interface TemplatesState {
  /** By `templateId`. */
  templates: Readonly<Record<string, TemplateSummary>>;
  isTemplatesCollectionLoaded: boolean;
}

export class TemplatesSlice extends Slice<TemplatesState> {
  constructor() {
    super({ templates: {}, isTemplatesCollectionLoaded: false });
  }

  @computed get list(): TemplateSummary[] {
    return Object.values(this.state.templates);
  }

  setTemplates(templates: readonly TemplateSummary[]): void {
    this.update({ templates: byId(templates) });
  }

  setIsTemplatesCollectionLoaded(isTemplatesCollectionLoaded: boolean): void {
    this.update({ isTemplatesCollectionLoaded });
  }

  /** Replaces the one with the same `templateId`. */
  addTemplate(template: TemplateSummary): void {
    this.update({ templates: { ...this.state.templates, ...byId([template]) } });
  }

  removeTemplate({ templateId }: TemplateSummary): void {
    this.update({ templates: byId(this.list.filter((template) => template.templateId !== templateId)) });
  }
}

/** Templates that the server doesn't have yet are unknown to tasks. */
function byId(templates: readonly TemplateSummary[]): Record<string, TemplateSummary> {
  return Object.fromEntries(
    templates.flatMap((template) => (template.templateId ? [[template.templateId, template]] : [])),
  );
}
