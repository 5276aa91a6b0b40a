import { titleOf } from "../../base/calculation/applyTpl";
import { html } from "../../base/text/html";
import type { Component } from "../../ui/Component";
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
  /** The form has been checked: when it is left now, hidden data are removed. */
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
    this.#clearsHidden = true;
    this.form.flush(); // fields have taken what was half typed
    document.set({ title: titleOf(this.form), valid: !fault });
    if (!fault) return;

    this.#warnedAt = changes.count;
    this.#show(fault, submits);
    return false;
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
    let rounds = 0;
    while (rounds < MOST_ROUNDS && this.form.hiddenEntries.remove()) rounds += 1;
    if (rounds > 0) document.set({ valid, title: titleOf(this.form) });
    this.forget();
  }

  get #pages(): readonly Page[] {
    return (this.form.pages?.children ?? []) as readonly Page[];
  }

  #checkPages(): Fault | undefined {
    let first: Fault | undefined;
    for (const page of this.#pages) {
      const invalid = page
        .getRelevantComponentsByState()
        .filter((component) => !this.#isBeyondUser(component) && !component.validate());
      if (!first && invalid.length > 0) first = { page, component: invalid[0] };
    }
    return first;
  }

  /** Who has no right to enter anything there can't correct it; a result follows from other fields. */
  #isBeyondUser(component: Component): boolean {
    return this.form.isRestricted(component) && !this.form.calculations.givesResult(component.dataKey ?? "");
  }

  /** Who wants to submit goes on in the field that is wrong; a second Enter on "Exit" is to leave. */
  #show({ page, component }: Fault, submits: boolean): void {
    const advice = submits ? "Correct them to submit." : "Click again to exit.";
    const label = component.get("fieldLabel") || component.get("boxLabel") || component.get("list");
    const named = label ? html`<br><br>"${String(label)}"` : "";
    UI.ghostMsg(`Invalid or missing fields.<br>${advice}${named}`, "triangle-exclamation");
    this.form.panel?.setCard(page);
    component.bringOut();
    const options = { takesFocus: submits };
    const holdsCells = component instanceof Table || component instanceof BlockTable;
    if (!(holdsCells && component.revealFault(options)))
      this.form.panel?.highlightComponent(component, options);
  }
}
