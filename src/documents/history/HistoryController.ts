import { computed } from "mobx";
import { Collection } from "../../base/records/Collection";
import { View } from "../../base/records/View";
import { fieldTexts } from "../../base/templates/fieldTexts";
import { measuredLabels } from "../../base/templates/measuredLabels";
import { apiStorage } from "../../data/apiStorage";
import type { AbstractForm } from "../../data/documents/AbstractForm";
import { formPath } from "../../data/documents/formPath";
import { type Change, changesOf } from "../../data/history/changesOf";
import { FormVersion } from "../../data/history/FormVersion";
import type { Template } from "../../data/templates/Template";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";

export interface HistoryInputs {
  form: Pick<AbstractForm, "formId"> | undefined;
  template: Template | undefined;
  animateTarget?: Element;
}

/** Who has changed what in a document. Returns the time stamp of the version that the user wants to see. */
export class HistoryController extends ViewController<HistoryInputs, string> {
  /** In the server's order, which the changes are read from. */
  readonly #history = new Collection(FormVersion, {
    storage: apiStorage(formPath(this.inputs.form?.formId, "history")),
    until: this.ended,
  });
  readonly #textOf = fieldTexts(this.inputs.template?.pages);
  readonly #labelsOf = measuredLabels(this.inputs.template ?? { keyMap: [] });
  /** The newest first. */
  readonly versions = new View(this.#history, {
    filter: ({ latest }) => !latest,
    sort: [
      { by: ({ timestamp = "" }) => Date.parse(timestamp), descending: true },
      { by: (version) => this.#history.indexOf(version), descending: true },
    ],
  });

  /** What each place held last, by the key that lasts. */
  @computed get #lastTexts(): ReadonlyMap<string, unknown> {
    const entries = this.#history.records.flatMap(({ data }) => data.filter(({ v }) => v !== null));
    return new Map(entries.map(({ k, v, lasting = k }) => [lasting, v]));
  }

  constructor(inputs: HistoryInputs, parent?: AnyController) {
    super(inputs, parent);
    if (inputs.form && inputs.template) void this.loadOrClose(this.#history);
    else {
      UI.ghostMsg("Required documents not found.");
      this.end();
    }
  }

  /** "2× Fields, 1× Image" */
  summaryOf(version: FormVersion): string {
    if (version === this.versions.records.at(-1)) return "Created";
    const counts = {
      Tag: Object.keys(version.tags).length,
      Field: version.data.length,
      Image: version.files.length,
    };
    const parts = Object.entries(counts).filter(([, count]) => count);
    return parts.map(([what, count]) => `${count}× ${what}${count > 1 ? "s" : ""}`).join(", ") || "—";
  }

  /** The changes of a version, each under the name of its field, with the values as the form shows them. */
  changesOf(version: FormVersion): Change[] {
    const { template } = this.inputs;
    const lastTexts = this.#lastTexts;
    return changesOf(version, this.#history.records).map(({ key, lasting, before, after }) => {
      const labels = this.#labelsOf(key, (place) => lastTexts.get(place), lasting);
      const texts = { before: this.#textOf(key, before), after: this.#textOf(key, after) };
      return {
        key: labels?.join(", ") ?? template?.nameOfField(key) ?? key,
        // Rounded as in the form, two numbers can look alike.
        ...(texts.before === texts.after ? { before, after } : texts),
      };
    });
  }
}
