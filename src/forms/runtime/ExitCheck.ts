import { titleOf } from "../../base/calculation/applyTpl";
import { HidingRules } from "../../base/calculation/HidingRules";
import { contentOf } from "../../base/entries/DocumentData";
import { lastingKeys } from "../../base/entries/rowNames";
import { PageFields } from "../../base/templates/PageFields";
import { walkPages } from "../../base/templates/walkPages";
import { html } from "../../base/text/html";
import { getKeyRegexNested, removeKeyIndices } from "../../base/text/strings";
import { groupBy } from "../../base/values/groupBy";
import type { Component } from "../../ui/Component";
import { Radio } from "../../ui/fields/Checkbox";
import { TimeField } from "../../ui/fields/TimeField";
import { UI } from "../../ui/UI";
import { BlockTable } from "../controls/measurements/BlockTable";
import type { Page } from "../controls/pages/Page";
import { Table } from "../controls/tables/Table";
import type { OpenForm } from "./OpenForm";

interface Fault {
  page: Page;
  component: Component;
}

/** Rules can hide what others show, and go round in circles. */
const MOST_ROUNDS = 100;

/** Checks a document before it is left: the first time something is wrong the user stays, the next time not. */
export class ExitCheck {
  /** The check has found hidden data that are to be removed when the form is left. */
  #clearsHidden = false;
  /** The state of the document in which the user was warned. */
  #warnedAt: number | undefined;

  constructor(readonly form: OpenForm) {}

  /** False stops the exit, also from pages that are being replaced. Whoever wants to submit is notified each time of what stands in the way. */
  run({ submits = false } = {}): false | undefined {
    const { mode, changes, document, isLeft, styles } = this.form;
    if (isLeft) return false;
    this.forget();
    this.form.takeTyped();
    if (mode !== "enabled") return;
    changes.during(() => styles.applyWaiting()); // and all that follows from another day
    if (this.#warnedAt === changes.count && !submits) return;

    const fault = changes.during(() => this.#checkPages());
    this.form.flush(); // fields have taken what was half typed
    document.set({ title: titleOf(this.form), valid: !fault });
    if (!fault) return;

    this.#warnedAt = changes.count;
    this.#show(fault, submits);
    return false;
  }

  /**
   * What lies in hidden fields when a document comes here, or when its design changes, was hidden by nobody who fills it in: it
   * stays until somebody changes it. To be called once results follow the design, as they can hide more.
   */
  noteHidden(): void {
    const { document, template } = this.form;
    const { attachments, foundHidden, resultsAsOf } = document;
    if (foundHidden && (!resultsAsOf || resultsAsOf === template.lastChange)) return;
    if (!walkPages(template.pages, ({ clearHiddenData }) => clearHiddenData).length) return;
    const isHidden = new HidingRules(template, true).hiddenIn({ content: contentOf(document), attachments });
    const nameOf = lastingKeys(document, template);
    const hidden = [...this.#contents].filter(([key]) => isHidden(key));
    document.set({ foundHidden: Object.fromEntries(hidden.map(([key, held]) => [nameOf(key), held])) });
  }

  /** For a form that is taken away unchecked: its document gets the title by which the user finds it again. */
  skip(): void {
    this.form.takeTyped();
    if (this.form.mode === "enabled") this.form.document.set({ title: titleOf(this.form) });
  }

  /** The user stays in the form: nothing is to be removed. */
  forget(): void {
    this.#clearsHidden = false;
  }

  /**
   * Removes hidden data that the template wants cleared. Results, rules and the title follow, and may hide more. The
   * document stays as valid as the check found it.
   */
  clearHiddenData(): void {
    if (!this.#clearsHidden) return;
    const { document } = this.form;
    const { valid } = document;
    for (let round = 0; round < MOST_ROUNDS && this.#removeHidden(); ) round += 1;
    document.set({ valid, title: titleOf(this.form) });
    this.forget();
  }

  get #pages(): readonly Page[] {
    return (this.form.pages?.children ?? []) as readonly Page[];
  }

  #checkPages(): Fault | undefined {
    let first: Fault | undefined;
    for (const page of this.#pages) {
      const { validate, hidden } = page.getRelevantComponentsByState();
      const invalid = validate.filter((component) => !this.#isBeyondUser(component) && !component.validate());
      if (!first && invalid.length > 0) first = { page, component: invalid[0] };
      if (hidden.some((component) => this.#isToClear(component))) this.#clearsHidden = true;
    }
    return first;
  }

  /** Who has no right to enter anything there can't correct it; a result follows from other fields. */
  #isBeyondUser(component: Component): boolean {
    return this.form.isRestricted(component) && !this.form.calculations.givesResult(component.dataKey ?? "");
  }

  /** What a user has no right to see stays in the document. Results have come and gone with their fields already. */
  #isToClear(component: Component): boolean {
    if (!component.get("clearHiddenData") || this.form.isRestricted(component)) return false;
    return !this.form.calculations.givesResult(component.dataKey ?? "");
  }

  /** Returns whether there was anything. */
  #removeHidden(): boolean {
    const { document, values, changes } = this.form;
    const hidden = this.#pages.flatMap((page) => page.getRelevantComponentsByState().hidden);
    const fields = new PageFields(this.form.template);
    const tests = hidden
      .filter((component) => this.#isToClear(component))
      .flatMap((component) => [component, ...answeredBy(component)])
      .map((component) => holdsValue(component, fields));
    const { foundHidden = {} } = document;
    const nameOf = lastingKeys(document, this.form.template);
    const isHidden = (dataKey: string) => tests.some((isHeld) => isHeld(dataKey));
    const isLeft = ([key, held]: [string, string]) => foundHidden[nameOf(key)] === held;
    const gone = new Set(
      [...this.#contents].flatMap((each) => (isHidden(each[0]) && !isLeft(each) ? each[0] : [])),
    );
    changes.during(() => {
      for (const { k } of document.data.filter(({ k }) => gone.has(k))) values.setValue(k, null, true);
      document.removeRecords({ test: (dataKey) => gone.has(dataKey) }, true);
      for (const key of gone) changes.note(key);
    });
    return gone.size > 0;
  }

  /** All that the document holds under each data key, as JSON. */
  get #contents(): ReadonlyMap<string, string> {
    const { data, files, attachments } = this.form.document;
    const held = [
      ...data.map(({ k, v }) => [k, v]),
      ...files.map(({ key, fileId }) => [key, fileId]),
      ...attachments.flatMap(({ keys = [], fileId }) => keys.map((key) => [key, fileId])),
    ] as [key: string, held: unknown][];
    const byKey = groupBy(held, ([key]) => key);
    return new Map(Array.from(byKey, ([key, all]) => [key, JSON.stringify(all.map(([, value]) => value))]));
  }

  /** Who wants to submit goes on in the field that is wrong; a second Enter on "Exit" is to leave. */
  #show({ page, component }: Fault, submits: boolean): void {
    const advice = submits ? "Correct them to submit." : "Click again to exit.";
    const label = component.get("fieldLabel") || component.get("boxLabel") || component.get("list");
    const named = label ? html`<br><br>"${String(label)}"` : "";
    UI.ghostMsg(`Invalid or missing fields.<br>${advice}${named}`, "triangle-exclamation");
    this.form.panel?.setCard(page);
    component.bringOut();
    // An empty time field would fill itself in.
    const options = { takesFocus: submits && !(component instanceof TimeField && component.isEmpty) };
    const holdsCells = component instanceof Table || component instanceof BlockTable;
    if (!(holdsCells && component.revealFault(options)))
      this.form.panel?.highlightComponent(component, options);
  }
}

/** The group whose answer a chosen radio button is. */
function answeredBy(component: Component): readonly Component[] {
  return component instanceof Radio && component.value && component.owner ? [component.owner] : [];
}

/** Tells by its data key whether a value belongs to a component, or lies in it. */
function holdsValue({ keyPath, key }: Component, fields: PageFields): (dataKey: string) => boolean {
  const matcher = getKeyRegexNested(keyPath, key);
  const own = removeKeyIndices(keyPath + key);
  return (dataKey) => matcher.test(dataKey) && !fields.isOfOther(removeKeyIndices(dataKey), own);
}
