import type { FormulaInput } from "../../base/calculation/bindRows";
import { Calculations, type News } from "../../base/calculation/Calculations";
import type { DerivingForm } from "../../base/calculation/Derived";
import { Engine } from "../../base/calculation/Engine";
import { FormulaInputs } from "../../base/calculation/FormulaInputs";
import { type RuledField, readRules } from "../../base/calculation/rules";
import { totalsOf } from "../../base/calculation/Total";
import { clock } from "../../base/dates/clock";
import { isSameDay } from "../../base/dates/dates";
import type { NumberMarks } from "../../base/numbers/numberFormat";
import type { AccessRestriction } from "../../base/templates/AccessRestriction";
import { formulasChangedSince, precedesFormula, withCalculated } from "../../base/templates/formulaTimes";
import { html } from "../../base/text/html";
import { removeKeyIndices } from "../../base/text/strings";
import type { Form } from "../../data/documents/Form";
import { takenIn } from "../../data/documents/hiddenIn";
import type { MergeResult } from "../../data/documents/mergeForms";
import type { Template } from "../../data/templates/Template";
import type { Component, Initializer } from "../../ui/Component";
import type { AnyController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import type { FollowUpAction } from "../formEvents";
import { fillInAnew } from "./autoFill";
import { filledByShortcuts } from "./buttons/takeShortcut";
import { Captions } from "./Captions";
import { Changes } from "./Changes";
import { ConditionalStyles } from "./ConditionalStyles";
import { DeferredRows } from "./DeferredRows";
import { handleEvent } from "./events";
import { FieldFinder } from "./FieldFinder";
import type { FormPages } from "./FormPages";
import { HiddenEntries } from "./HiddenEntries";
import { prepareComponent } from "./hooks/prepareComponent";
import { ComboLists } from "./lists/ComboLists";
import { Measurements } from "./Measurements";
import { RefusedTexts } from "./RefusedTexts";
import { Repeaters } from "./Repeaters";
import { Rows } from "./Rows";
import { Tables } from "./Tables";
import { Tags } from "./Tags";
import { Values } from "./Values";

/** "disabled" and "print" only show a document; "design" works on one that is never stored. */
export type FormMode = "enabled" | "disabled" | "print" | "design";

/** One document together with its template, while the template's pages are there to fill it in or to show it. */
export class OpenForm implements Initializer, DerivingForm {
  /** There as soon as the first page is being made. */
  pages: FormPages | undefined;
  /** The screen around the pages, while there is one. */
  panel: FormPanelControl | undefined;
  /** The window that shows single fields, where there is no panel. */
  host: Pick<FormPanelControl, "open"> | undefined;
  /** Results of formulas that the document doesn't keep, by the variable's name. */
  readonly tempValues = new Map<string, FormulaInput>();

  /** Until the user has the document, it holds what others have written. */
  marks: NumberMarks | undefined;
  readonly calculationEngine = new Engine();
  readonly fields = new FieldFinder(() => this.pages);
  readonly inputs = new FormulaInputs(this);
  readonly hiddenEntries = new HiddenEntries(this);
  readonly changes = new Changes(this);
  readonly values = new Values(this);
  readonly refusedTexts = new RefusedTexts(this);
  readonly rows = new Rows(this);
  readonly deferredRows = new DeferredRows(this);
  readonly tables = new Tables(this);
  readonly measurements = new Measurements(this);
  readonly tags = new Tags(this);
  readonly lists = new ComboLists(this);
  readonly captions = new Captions(this);
  /** What the user may not change or see. Read here once: each component of the pages asks for it. */
  readonly restriction: AccessRestriction | null | undefined;
  repeaters: Repeaters;
  rules: readonly RuledField[];
  calculations: Calculations;
  styles: ConditionalStyles;
  readonly #storing = new Set<Promise<unknown>>();
  readonly #components = new Set<Component>();
  readonly #restricted = new WeakSet<Component>();
  #isTaken: ((dataKey: string) => boolean) | undefined;
  #filledByShortcuts: ReadonlySet<string> | undefined;
  #isLeft = false;

  constructor(
    readonly mode: FormMode,
    readonly document: Form,
    readonly template: Template,
  ) {
    if (mode !== "design") this.restriction = document.accessRestriction ?? template.accessRestriction;
    this.repeaters = new Repeaters(this);
    this.rules = this.#readRules();
    this.calculations = this.#calculate();
    this.styles = new ConditionalStyles(this);
  }

  get isReadOnly(): boolean {
    return this.mode === "disabled" || this.mode === "print";
  }

  /** Applies the rules to all pages, once they are made. */
  start(): void {
    this.changes.during(() => {
      this.pages?.set({ isOpening: true });
      this.values.nameEarlyResults();
      this.changes.follow(() => this.styles.updateAll());
      this.pages?.set({ isOpening: undefined });
      this.captions.update([]);
      fillInAnew(this);
    });
    this.refusedTexts.showAgain();
  }

  /** Writes what is being typed into the document, as far as it has come, and what rows store of themselves. */
  takeTyped(): void {
    if (!this.isReadOnly && !this.isLeft) this.deferredRows.finish();
    this.flush();
  }

  /** Writes what is being typed into the document, as far as it has come. */
  flush(): void {
    if (this.isLeft) return;
    this.pages?.flush();
    this.values.flush();
    this.refusedTexts.keep();
  }

  leave(): void {
    this.#isLeft = true;
    this.deferredRows.stop();
    this.lists.stop();
  }

  /** What still happens on the pages changes nothing in the document. */
  get isLeft(): boolean {
    return this.#isLeft;
  }

  initComponent(component: Component): void {
    if (!this.isLeft) prepareComponent(this, component);
  }

  hear(component: Component, event: string, args: readonly unknown[]): unknown {
    return this.isLeft ? undefined : handleEvent(this, component, event, args);
  }

  /** Takes a new component of the pages in. */
  take(component: Component): void {
    this.#components.add(component);
    this.hiddenEntries.take(component);
    this.fields.forget(component);
    this.deferredRows.consider(component);
  }

  /** A component of the pages is gone. */
  drop(component: Component): void {
    this.#components.delete(component);
    this.hiddenEntries.drop(component);
    this.fields.forget(component);
  }

  has(component: Component): boolean {
    return this.#components.has(component);
  }

  /** All components of a class, also those in the cells of tables. */
  componentsOf<C extends Component>(Class: new (...args: never[]) => C): C[] {
    return [...this.#components].filter((component): component is C => component instanceof Class);
  }

  /** Notes that a file is being stored: the document isn't complete before. */
  store<T>(work: Promise<T>): Promise<T> {
    this.#storing.add(work);
    const done = () => void this.#storing.delete(work);
    work.then(done, done);
    return work;
  }

  /** Resolves when no file is being stored any more. */
  async filesStored(): Promise<void> {
    while (this.#storing.size > 0) await Promise.allSettled(this.#storing);
  }

  /** Notes that the user's rights lock, hide or skip the component. */
  noteRestricted(component: Component): void {
    this.#restricted.add(component);
  }

  /** Whether the user's rights keep the component, or what it lies in, from the user. */
  isRestricted(component: Component): boolean {
    for (let at: Component | undefined = component; at; at = at.owner)
      if (this.#restricted.has(at)) return true;
    return false;
  }

  /** Whether the server takes what the template fills in where the user can't enter anything. */
  isTaken(dataKey: string): boolean {
    this.#isTaken ??= takenIn(this.document, this.template);
    return this.#isTaken(dataKey);
  }

  get filledByShortcuts(): ReadonlySet<string> {
    this.#filledByShortcuts ??= filledByShortcuts(this.template);
    return this.#filledByShortcuts;
  }

  /** What a formula gives is shown, too. A total is no edit itself: it follows from one, or from another template. */
  setDerivedValue(dataKey: string, value: unknown): void {
    const write = () => this.values.setValue(dataKey, value, true);
    const target = removeKeyIndices(dataKey);
    if (totalsOf(this.template.keyMap).some(({ key }) => key === target)) this.document.withoutEdit(write);
    else write();
  }

  /** In the designer, a formula always says what its field holds. */
  precedesFormula(field: string): (dataKey: string) => boolean {
    return this.mode === "design" ? () => false : precedesFormula(this.document, this.template, field);
  }

  /** Has results follow what has changed without these pages. */
  followNews(): void {
    const { calculations, document } = this;
    calculations.open(document.resultsAsOf ? this.#newsSince(document.resultsAsOf) : undefined);
    document.set({ dayOfResults: new Date(clock.now()).toDateString() });
  }

  /** Whether the document's results are those of an earlier day. */
  get isNewDay(): boolean {
    const { lastChange = "", dayOfResults = lastChange } = this.document;
    return !isSameDay(new Date(dayOfResults), new Date(clock.now()));
  }

  noteCalculated(dataKeys: readonly string[]): void {
    this.document.set({ calculated: withCalculated(this.document, this.template, dataKeys) });
  }

  setVariable(name: string, value: FormulaInput | undefined, changed: readonly string[]): void {
    for (const key of changed) this.styles.beforeChange(key);
    if (value) this.tempValues.set(name, value);
    else this.tempValues.delete(name);
    for (const key of changed) this.changes.note(key);
  }

  /** Reads the template's data schema. One with a repeated key turns formulas and rules off; only the designer goes on. */
  readSchema(): void {
    try {
      this.calculationEngine.init(this.template.keyMap);
    } catch (error) {
      const { message } = error as Error;
      void UI.alert("Invalid Data Schema", html`${message}`);
      if (this.mode !== "design") throw error;
    }
  }

  /** Reads the template again, after the designer has changed it. */
  readTemplateAgain(): void {
    this.repeaters = new Repeaters(this);
    this.rules = this.#readRules();
    this.calculations = this.#calculate();
    this.styles = new ConditionalStyles(this);
    this.readSchema();
  }

  #newsSince(templateChange: string): News {
    const { calculations, document, isNewDay, template } = this;
    const { attachments, dayOfResults, lastChange = "" } = document;
    const ofToday = calculations.formulas.filter(({ readsToday }) => isNewDay && readsToday);
    // Once it has been opened here, its pages have counted what was attached.
    const attached = attachments.filter(
      ({ createdAt = "", deletedAt }) => !dayOfResults && (deletedAt ?? createdAt) > lastChange,
    );
    return {
      formulas: [...formulasChangedSince(template, templateChange), ...ofToday.map(({ target }) => target)],
      values: attached.flatMap(({ keys = [] }) => keys),
    };
  }

  /** A document that is only shown stays as it is: its rules and texts need no more than the variables. */
  #calculate(): Calculations {
    return new Calculations(this, ({ isVariable }) => isVariable || !this.isReadOnly);
  }

  #readRules(): RuledField[] {
    const { mode, template } = this;
    return readRules(template.conditionalStyles, mode === "design" || mode === "print" ? mode : "screen");
  }
}

/** The screen around the pages, as the form controller uses it. */
export interface FormPanelControl {
  /** Shows a page, or the next one that isn't skipped. */
  setCard(page: Component | number): Component | undefined;
  /** Brings a component of the page in view before the user's eyes. */
  highlightComponent(component: Component, options?: { takesFocus?: boolean }): void;
  exit(followUps?: FollowUpAction[]): Promise<void>;
  /** Goes on with a document that was made from this one. */
  openMerged(result: MergeResult): void;
  /** The document has later versions than the one that is shown. */
  readonly isOldVersion: boolean;
  /** Opens a window above the panel. */
  open: AnyController["open"];
  /** Masks the panel while work goes on. */
  underMask: AnyController["underMask"];
  /** Serves the designer. */
  readonly design?: { onDesignResize(component: Component, width: number, height: number): void };
}
