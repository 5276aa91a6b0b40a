import { html } from "../../base/text/html";
import { getKeyRegexNested } from "../../base/text/strings";
import type { Component } from "../../ui/Component";
import { TimeField } from "../../ui/fields/TimeField";
import { UI } from "../../ui/UI";
import type { Page } from "../controls/pages/Page";
import { Table } from "../controls/tables/Table";
import { applyTpl } from "./applyTpl";
import type { OpenForm } from "./OpenForm";

interface Fault {
  page: Page;
  component: Component;
}

/** Checks a document before it is left: the first time something is wrong the user stays, the next time not. */
export class ExitCheck {
  /** Data of hidden components, to be removed when the form is left. */
  #clearDataKeys: RegExp[] = [];
  /** The state of the document in which the user was warned. */
  #warnedAt: number | undefined;

  constructor(readonly form: OpenForm) {}

  /** False stops the exit. Whoever wants to submit is notified each time of what stands in the way. */
  run({ submits = false } = {}): false | undefined {
    const { mode, changes, document } = this.form;
    this.forget();
    this.form.takeTyped();
    const wasWarned = this.#warnedAt === changes.count;
    if (mode !== "enabled" || (wasWarned && !submits)) return;

    const fault = changes.during(() => this.#checkPages());
    document.set({ title: this.#title, valid: !fault });
    if (!fault) return;

    this.#warnedAt = changes.count;
    this.#show(fault, submits);
    return false;
  }

  /** For a form that is taken away unchecked: its document gets the title by which the user finds it again. */
  skip(): void {
    this.form.takeTyped();
    if (this.form.mode === "enabled") this.form.document.set({ title: this.#title });
  }

  /** The user stays in the form: nothing is to be removed. */
  forget(): void {
    this.#clearDataKeys = [];
  }

  /** Removes what the check has found hidden. The document stays as valid as the check found it. */
  clearHiddenData(): void {
    const { document } = this.form;
    const { valid } = document;
    for (const keys of this.#clearDataKeys) document.removeRecords(keys, true);
    document.set({ valid });
    this.forget();
  }

  get #title(): string {
    const { titleTpl } = this.form.template;
    return (titleTpl && applyTpl(this.form, titleTpl)) || "";
  }

  #checkPages(): Fault | undefined {
    let first: Fault | undefined;
    const pages = (this.form.pages?.children ?? []) as readonly Page[];
    for (const page of pages) {
      const { validate, hidden } = page.getRelevantComponentsByState();
      const invalid = validate.filter((component) => !component.validate());
      if (!first && invalid.length > 0) first = { page, component: invalid[0] };
      for (const component of hidden) this.#noteHidden(component);
    }
    return first;
  }

  /** What a user has no right to see stays in the document. */
  #noteHidden(component: Component): void {
    if (!component.get("clearHiddenData") || this.form.isRestricted(component)) return;
    this.#clearDataKeys.push(getKeyRegexNested(component.keyPath, component.key));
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
    if (!(component instanceof Table && component.revealFault(options)))
      this.form.panel?.highlightComponent(component, options);
  }
}
