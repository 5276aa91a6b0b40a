import { HidingRules } from "../../base/calculation/HidingRules";
import { contentOf } from "../../base/entries/DocumentData";
import { lastingKeys } from "../../base/entries/rowNames";
import { PageFields } from "../../base/templates/PageFields";
import { walkPages } from "../../base/templates/walkPages";
import { getKeyRegexNested, isRowIndex, removeKeyIndices } from "../../base/text/strings";
import { groupBy } from "../../base/values/groupBy";
import type { Component } from "../../ui/Component";
import { Radio } from "../../ui/fields/Checkbox";
import { isOutOfSight } from "../controls/pages/Page";
import type { OpenForm } from "./OpenForm";

/**
 * What an answer has hidden, where the template wants that cleared. It counts no more, and goes when the form is left; until
 * then, it comes back with its field.
 */
export class HiddenEntries {
  #keys: ReadonlySet<string> = new Set();
  /** Those whose data are to be cleared. */
  readonly #components = new Set<Component>();
  #fields: PageFields | undefined;

  constructor(readonly form: OpenForm) {}

  /** Takes a new component of the pages in. */
  take(component: Component): void {
    if (component.key && component.get("clearHiddenData") && this.form.mode === "enabled")
      this.#components.add(component);
  }

  /** A component of the pages is gone. */
  drop(component: Component): void {
    this.#components.delete(component);
  }

  /** Whether what is stored under a data key counts no more. */
  has(dataKey: string): boolean {
    return this.#keys.has(dataKey);
  }

  /**
   * What lies in hidden fields when a document comes here, or when its design changes, was hidden by nobody who fills it in: it
   * stays until somebody changes it. To be called once results follow the design, as they can hide more.
   */
  noteFound(): void {
    const { document, template } = this.form;
    const { attachments, foundHidden, resultsAsOf } = document;
    if (foundHidden && (!resultsAsOf || resultsAsOf === template.lastChange)) return;
    if (!walkPages(template.pages, ({ clearHiddenData }) => clearHiddenData).length) return;
    const isHidden = new HidingRules(template, true).hiddenIn({ content: contentOf(document), attachments });
    const nameOf = lastingKeys(document, template);
    const hidden = [...this.#contents(isHidden)];
    document.set({ foundHidden: Object.fromEntries(hidden.map(([key, held]) => [nameOf(key), held])) });
  }

  /**
   * Follows the fields, and returns the data keys that count no more, or again.
   * @param returned those that have come back by the same change. They stay: they decide about themselves
   */
  follow(returned: Set<string>): string[] {
    const before = this.#keys;
    this.#keys = new Set([...this.#find()].filter((key) => !returned.has(key)));
    const back = [...before].filter((key) => !this.#keys.has(key));
    for (const key of back) returned.add(key);
    return [...back, ...[...this.#keys].filter((key) => !before.has(key))];
  }

  /** Returns whether there was anything. */
  remove(): boolean {
    const { changes, document, values } = this.form;
    const gone = this.#find();
    if (gone.size === 0) return false;
    changes.during(() => {
      for (const { k } of document.data.filter(({ k }) => gone.has(k))) values.setValue(k, null, true);
      document.removeRecords({ test: (dataKey) => gone.has(dataKey) }, true);
      for (const key of gone) changes.note(key);
    });
    return true;
  }

  #find(): Set<string> {
    const { document, template } = this.form;
    const hidden = [...this.#components].filter(
      (component) => isOutOfSight(component) && this.#isToClear(component),
    );
    const all = hidden.flatMap((component) => [component, ...answeredBy(component)]);
    const keys = new Set(all.flatMap((component) => this.#keysIn(component)));
    if (keys.size === 0) return keys;
    const { foundHidden = {} } = document;
    const nameOf = lastingKeys(document, template);
    for (const [key, held] of this.#contents((dataKey) => keys.has(dataKey)))
      if (foundHidden[nameOf(key)] === held) keys.delete(key);
    return keys;
  }

  /** The data keys of what belongs to a component, or lies in it. */
  #keysIn({ keyPath, key }: Component): string[] {
    const { document, template } = this.form;
    this.#fields ??= new PageFields(template);
    const fields = this.#fields;
    const matcher = getKeyRegexNested(keyPath, key);
    const own = removeKeyIndices(keyPath + key);
    // The path of a column names its table, and no row.
    const isColumn = keyPath && !isRowIndex(keyPath.split(".").at(-2) ?? "");
    const values = document.getRecords(isColumn ? keyPath.slice(0, -1) : keyPath + key, true);
    const keys = [
      ...values.map(({ k }) => k),
      ...document.files.map((file) => file.key),
      ...document.attachments.flatMap((attachment) => attachment.keys ?? []),
    ];
    return keys.filter(
      (dataKey) => matcher.test(dataKey) && !fields.isOfOther(removeKeyIndices(dataKey), own),
    );
  }

  /** What a user has no right to see stays in the document. Results have come and gone with their fields already. */
  #isToClear(component: Component): boolean {
    return !this.form.isRestricted(component) && !this.form.calculations.givesResult(component.dataKey ?? "");
  }

  /** All that the document holds under some data keys, as JSON. */
  #contents(isWanted: (dataKey: string) => boolean): ReadonlyMap<string, string> {
    const { data, files, attachments } = this.form.document;
    const held = [
      ...data.map(({ k, v }) => [k, v]),
      ...files.map(({ key, fileId }) => [key, fileId]),
      ...attachments.flatMap(({ keys = [], fileId }) => keys.map((key) => [key, fileId])),
    ] as [key: string, held: unknown][];
    const byKey = groupBy(
      held.filter(([key]) => isWanted(key)),
      ([key]) => key,
    );
    return new Map(Array.from(byKey, ([key, all]) => [key, JSON.stringify(all.map(([, value]) => value))]));
  }
}

/** The group whose answer a chosen radio button is. */
function answeredBy(component: Component): readonly Component[] {
  return component instanceof Radio && component.value && component.owner ? [component.owner] : [];
}
