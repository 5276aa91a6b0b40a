/*
 * Holds the templates that have a `templateId`, with a list derived from them. Whether they are
 * loaded is a separate flag that callers set, as replacing the templates doesn't touch it.
 */
import { computed } from "mobx";
import type { TemplateSummary } from "../../core/embedding/EmbeddedLayer";
import { type Dictionary, keyedBy, without } from "./dictionaries";
import { Slice } from "./Slice";

interface TemplatesState {
  /** By `templateId`. */
  templates: Dictionary<TemplateSummary>;
  isTemplatesCollectionLoaded: boolean;
}

export class TemplatesSlice extends Slice<TemplatesState> {
  constructor() {
    super({ templates: {}, isTemplatesCollectionLoaded: false });
  }

  @computed get list(): TemplateSummary[] {
    return Object.values(this.state.templates);
  }

  setTemplatesDict(templates: readonly TemplateSummary[]): void {
    this.update({ templates: byId(templates) });
  }

  setIsTemplatesCollectionLoaded(isTemplatesCollectionLoaded: boolean): void {
    this.update({ isTemplatesCollectionLoaded });
  }

  /** Replaces the one with the same `templateId`. */
  addTemplate(template: TemplateSummary): void {
    // For a template without a `templateId`, `byId` gives an empty dictionary, so nothing is
    // added.
    this.update({ templates: { ...this.state.templates, ...byId([template]) } });
  }

  removeTemplate({ templateId }: TemplateSummary): void {
    this.update({ templates: without(this.state.templates, templateId) });
  }
}

/** Templates that the server doesn't have yet are unknown to tasks. */
function byId(templates: readonly TemplateSummary[]): Dictionary<TemplateSummary> {
  // Without this filter, templates that lack an id would all fall under one shared key, where each
  // would overwrite the one before.
  const stored = templates.filter(({ templateId }) => templateId);
  return keyedBy(stored, ({ templateId }) => templateId);
}
