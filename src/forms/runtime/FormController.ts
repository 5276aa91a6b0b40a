import { withConvertedChoices } from "../../base/calculation/convertedChoices";
import { chosenButtons, renamedChoices } from "../../base/calculation/radioChoices";
import { wait } from "../../base/dates/clock";
import type { DataEntry } from "../../base/entries/DataEntry";
import { separators } from "../../base/numbers/numberFormat";
import type { Form } from "../../data/documents/Form";
import type { Template } from "../../data/templates/Template";
import { ExitCheck } from "./ExitCheck";
import { LocationMarkers } from "./LocationMarkers";
import { type FormMode, OpenForm } from "./OpenForm";
import { OutdatedPages } from "./OutdatedPages";

/**
 * Binds one template to one document while a form panel shows the template's pages. All that changes the document
 * in that time goes through here.
 */
export class FormController {
  /** What is open at the moment. */
  current: OpenForm | undefined;
  #exitCheck: ExitCheck | undefined;
  #locationMarkers: LocationMarkers | undefined;

  get form(): Form | undefined {
    return this.current?.document;
  }

  get template(): Template | undefined {
    return this.current?.template;
  }

  get mode(): FormMode | undefined {
    return this.current?.mode;
  }

  isReadOnlyMode(): boolean {
    return this.current?.isReadOnly ?? false;
  }

  /**
   * Binds the controller, before the pages are made. Nobody waits for lists from the server: fields show their values
   * without them. Fails when the template's data schema has a repeated key, except in the designer.
   */
  async setup(mode: FormMode, document: Form, template: Template): Promise<void> {
    const form = this.baseSetup(mode, document, template);
    form.readSchema();
    this.#exitCheck = new ExitCheck(form);
    if (document.phantom) form.marks = separators;
    const follow = (changes: DataEntry[]) => {
      for (const { k, v } of changes) form.values.setValue(k, v);
    };
    const data = withConvertedChoices(template.keyMap)(document.data);
    if (data !== document.data) document.set({ data }); // it isn't edited: the values are the same, at other places
    form.changes.during(() => {
      follow(renamedChoices(document, template));
      if (document.phantom) follow(chosenButtons(document, template.pages));
      form.followNews();
    });
    form.marks = separators;
    if (form.isReadOnly) return;

    void form.lists.loadDataViewLists();
    if (mode === "enabled") {
      form.hiddenEntries.noteFound();
      document.set({ resultsAsOf: template.lastChange });
      this.#locationMarkers = new LocationMarkers(form);
      this.#locationMarkers.start();
    }
  }

  /** Binds the controller for components that are made of a template without being a whole form. */
  baseSetup(mode: FormMode, document: Form, template: Template): OpenForm {
    this.current?.leave();
    this.current = new OpenForm(mode, document, template);
    return this.current;
  }

  /** Reads the template's schema, formulas and rules again, after the designer has changed them. */
  initCalculationEngine(): void {
    this.current?.readTemplateAgain();
  }

  /** Lets go of the document. What is typed and not written yet is written first. */
  async reset(): Promise<void> {
    this.#locationMarkers?.stop();
    const form = this.current;
    if (form) {
      form.takeTyped();
      await form.filesStored();
      this.#exitCheck?.clearHiddenData();
      if (!form.isReadOnly) await wait(300);
    }
    if (this.current === form) this.release();
  }

  /**
   * Another tab has changed the document: what happens on the pages from now on would land in the wrong rows, and is ignored.
   * @param shown the document as the pages show it
   */
  outdate(shown: Form | undefined): OutdatedPages | undefined {
    this.stay();
    this.current?.leave();
    return this.current && new OutdatedPages(this.current, shown);
  }

  /** Leaves the form without a check, as when another user signs in. */
  abandon(): Promise<void> {
    this.#exitCheck?.skip();
    return this.reset();
  }

  /** Lets go of the document at once. */
  release(): void {
    this.current?.leave();
    this.current = undefined;
    this.#exitCheck = undefined;
  }

  /** Resolves when photos and drawings that were just made are in the document. */
  async filesStored(): Promise<void> {
    await this.current?.filesStored();
  }

  /** The check before the form is left. False stops the exit. */
  beforeExit(options?: { submits?: boolean }): false | undefined {
    return this.#exitCheck?.run(options);
  }

  /** The user stays after all: what the check has found is forgotten. */
  stay(): void {
    this.#exitCheck?.forget();
  }
}

/** The application's one form controller. */
export const formController = new FormController();
