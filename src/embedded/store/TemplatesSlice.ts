import { computed } from "mobx";
import type { TemplateSummary } from "../../core/EmbeddedLayer";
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

  setTemplatesDict(templates: Record<string, TemplateSummary>): void {
    this.update({ templates });
  }

  setIsTemplatesCollectionLoaded(isTemplatesCollectionLoaded: boolean): void {
    this.update({ isTemplatesCollectionLoaded });
  }

  /** Replaces the one with the same `templateId`. */
  addTemplate(template: TemplateSummary): void {
    this.update({ templates: { ...this.state.templates, [template.templateId]: template } });
  }

  removeTemplate({ templateId }: TemplateSummary): void {
    const { [templateId]: _removed, ...templates } = this.state.templates;
    this.update({ templates });
  }
}
