/*
 * Drives the editor in which the user picks an origin, then one of its targets or the defaults,
 * and edits a draft of those settings. Picking an origin creates a Relationships object, loads it
 * and hands its first target to #edit(), the one place that replaces the draft and closes the
 * rows. Saving sends the difference through #write() and then builds a new draft from what is
 * saved. Steps that leave a draft first await checkDiscardSettingsForm(), and values that its
 * answer can change, such as the target, are read after it.
 */
import { action, computed, observable, observableRef, reaction } from "mobx";
import { clock } from "../../base/dates/clock";
import { Delay } from "../../base/dates/Delay";
import { reportFailure } from "../../base/events/reportFailure";
import { html } from "../../base/text/html";
import { MergeTemplate } from "../../data/merging/MergeTemplate";
import { findTemplate } from "../../data/templates/findTemplate";
import type { Template } from "../../data/templates/Template";
import { TemplateService } from "../../data/templates/TemplateService";
import { Templates } from "../../data/templates/Templates";
import { FieldForm } from "../../ui/fields/FieldForm";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { choiceList } from "./choiceList";
import { Draft, type RowList } from "./Draft";
import { MergeOptions } from "./MergeOptions";
import { isOwnTemplate, isSettingsSet, Relationships } from "./Relationships";
import { RowGrid } from "./RowGrid";

/** Whether the defaults of the origin are edited, or one of its listed targets. */
export type TargetType = "global" | "template";

/** Of a quick series of selected origins, only the first and the last are loaded. In milliseconds. */
const LOAD_INTERVAL = 500;

/** Says which documents can be made from which. One relationship is edited at a time, and every way out asks. */
export class RelationshipsController extends ViewController {
  readonly options = new MergeOptions();
  readonly form = new FieldForm();
  /** Those of the selected origin. */
  @observableRef accessor relationships: Relationships | undefined;
  @observableRef accessor target: MergeTemplate | undefined;
  @observable accessor targetType: TargetType = "template";
  @observableRef accessor draft: Draft | undefined;
  /**
   * Bound to the draft it was made for, so it has to be dropped or made anew whenever the draft is
   * replaced.
   */
  @observableRef accessor #rowGrid: RowGrid | undefined;
  /** The origins that stay listed without settings, by their ids; true for those that can be taken off the list. */
  readonly #newOrigins = observable.map<string | undefined, boolean>();
  readonly #loading = new Delay();
  /**
   * Makes the first wait negative without end, so the first origin loads at once.
   */
  #loadedAt = Number.NEGATIVE_INFINITY;

  readonly originList = choiceList<Template>({
    records: () => this.origins,
    nameOf: (origin) => origin.name,
    chosen: () => this.relationships?.origin,
    choose: (origin) => this.selectOrigin(origin),
    remove: (origin) => this.removeOrigin(origin),
    // An origin that is listed for its settings alone has no entry in the map, and so can't be
    // taken off.
    mayRemove: ({ templateId }) => this.#newOrigins.get(templateId) ?? false,
    emptyText: "No template has relationships yet.",
  });

  readonly targetList = choiceList<MergeTemplate>({
    records: () => this.targets,
    nameOf: (target) => target.description,
    chosen: () => this.target,
    choose: (target) => this.selectTarget(target),
    remove: (target) => this.removeTarget(target),
    emptyText: "No templates listed.",
  });

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    this.whenEnded(() => this.#loading.cancel());
    // The selected origin stays in the list as long as Templates.shown has it, so this fires when
    // the template itself disappears, and empties the window.
    reaction(
      () => this.relationships && !this.origins.includes(this.relationships.origin),
      (isGone) => isGone && this.#showOrigin(undefined),
      { signal: this.ended },
    );
    void this.#start();
  }

  /** The selected one stays, whatever a colleague takes away from it: what is entered there would be lost. */
  @computed get origins(): readonly Template[] {
    const selected = this.relationships?.origin;
    return Templates.shown.filter(
      (template) =>
        template === selected || isSettingsSet(template) || this.#newOrigins.has(template.templateId),
    );
  }

  /**
   * Empty until the defaults have arrived, so that a half-loaded origin shows no targets.
   */
  get targets(): readonly MergeTemplate[] {
    return this.relationships?.defaults ? this.relationships.targets.shown : [];
  }

  get isLoadingOrigin(): boolean {
    const { relationships } = this;
    return relationships !== undefined && !relationships.defaults && !relationships.hasFailed;
  }

  /** Hidden while the relationship offers no action. */
  get rowGrid(): RowGrid | undefined {
    return this.draft?.hasAction ? this.#rowGrid : undefined;
  }

  /**
   * A cell that is still being edited counts, too, although its value hasn't reached the draft
   * yet.
   */
  get isFormUpdated(): boolean {
    return Boolean(this.draft?.isChanged || this.#rowGrid?.editing.edit?.field.isDirty);
  }

  async selectOrigin(origin: Template): Promise<void> {
    const { relationships } = this;
    // A click on the current origin just repeats the notice about its lock. After a failed load,
    // it goes on and loads again with a new Relationships object.
    if (origin === relationships?.origin && !relationships.hasFailed) this.#tellsLock();
    else if (await this.checkDiscardSettingsForm()) this.#showOrigin(origin);
  }

  async selectTarget(target: MergeTemplate): Promise<void> {
    if (target !== this.target && (await this.checkDiscardSettingsForm())) this.#edit(target);
  }

  async switchTo(targetType: TargetType): Promise<void> {
    // The target is read after the question: if a new target was dropped there, the previous one
    // has taken its place.
    if (await this.checkDiscardSettingsForm()) this.#edit(this.target, targetType);
  }

  showRows = (list: RowList | undefined) => {
    this.#rowGrid = list && this.draft && new RowGrid(this.draft, list, this.options.operations);
  };

  addAllFieldMappings = () => this.rowGrid?.addAllFieldMappings(findTemplate(this.target?.templateId));

  addOrigin = async () => {
    const listed = new Set(this.origins);
    const origin = await this.#pickTemplate((template) => !listed.has(template));
    if (!origin) return;
    // The entry keeps the origin listed when another one is selected before anything has been
    // saved for this one.
    this.#newOrigins.set(origin.templateId, true);
    this.#showOrigin(origin);
  };

  addTarget = async () => {
    const template = await this.#pickTemplate(() => true);
    // Undefined if the user kept the unsaved changes, or if the picker returned no template.
    if (!template) return;
    const target = new MergeTemplate({ templateId: template.templateId });
    this.relationships?.targets.add(target);
    this.#edit(target);
    this.targetList.reveal(target);
  };

  /** Only takes the origin off the list: an origin has no settings. */
  async removeOrigin(origin: Template): Promise<void> {
    if (origin !== this.relationships?.origin && !(await this.checkDiscardSettingsForm())) return;
    if (!(await confirmRemoval(origin.name, "origin"))) return;
    // The origin that moves up into the free place is shown next. Of A, B and C, removing B (place
    // 1) shows C; removing C (place 2) finds nothing there and falls back to the last, B. With
    // none left, the window is emptied.
    const place = this.origins.indexOf(origin);
    const others = this.origins.filter((other) => other !== origin);
    this.#newOrigins.delete(origin.templateId);
    this.#showOrigin(others[place] ?? others.at(-1));
  }

  async removeTarget(target: MergeTemplate): Promise<void> {
    const { relationships } = this;
    // A lock protects what is on the server, so a target that is still new may be removed in spite
    // of it.
    if (!relationships || (!target.isNew && this.#tellsLock())) return;
    if (target !== this.target && !(await this.checkDiscardSettingsForm())) return;
    if (!(await confirmRemoval(target.description, "target"))) return;
    // Taken before the erasing, which shortens the list. Afterwards, the same place holds the next
    // target.
    const place = this.targets.indexOf(target);
    if (!(await this.#erase(relationships, target))) return UI.ghostMsg("Could not delete.");
    this.#edit(this.targets[place] ?? this.targets.at(-1));
  }

  saveSettings = async () => {
    const { relationships, draft } = this;
    // The form and the rows are checked before anything is sent. The rows come last, as a wrong
    // one opens its list and is selected.
    if (!relationships || !draft || !this.form.validate() || !this.#validateRows(draft)) return;
    const save = () => relationships.save(draft.saved, draft.toSend());
    if (!(await this.#write(relationships, save, this.savingText))) return UI.ghostMsg("Could not save.");
    this.#noteRemovable(relationships.origin);
    // The new draft starts from the state after the saving, which can include changes that
    // colleagues made meanwhile.
    this.#startOver();
  };

  /** Returns whether the relationship can be left: it is unchanged, or the user has just dropped the changes. */
  checkDiscardSettingsForm = async (): Promise<boolean> => {
    if (!this.hasUnsaved()) return true;
    if (!(await UI.confirmWarning("Confirm Discard Changes", "Do you want to discard your changes?")))
      return false;
    const { relationships, target, targets } = this;
    if (relationships && target?.isNew) {
      // Found before the erasing, as the target has no index afterwards. For a new target at index
      // 1 this is the one at 0; for one at index 0 there is none, and the form closes.
      const previous = targets[targets.indexOf(target) - 1];
      if (!(await this.#erase(relationships, target))) UI.ghostMsg("Could not delete.");
      // Needed when the deletion has failed: the user has given the target up, so it leaves the
      // list all the same.
      relationships.targets.remove(target);
      this.#edit(previous);
    } else this.#startOver();
    return true;
  };

  override hasUnsaved(): boolean {
    // Closes an open cell first, so that its value is in the draft when that is compared.
    this.#rowGrid?.editing.complete();
    return this.isFormUpdated;
  }

  override mayClose(): Promise<boolean> {
    return this.checkDiscardSettingsForm();
  }

  async #start(): Promise<void> {
    // The origins depend on the templates, and the rule columns on the options, so both are loaded
    // before the first origin is shown.
    const isOpen = await this.loadOrClose(async () => {
      await TemplateService.sync();
      await this.options.load();
    });
    if (isOpen) this.#showOrigin(this.origins[0]);
  }

  @action
  #showOrigin(origin: Template | undefined): void {
    // A new object for each selection, even of the same origin. #load() relies on this to
    // recognize a late answer.
    const relationships = origin && new Relationships(origin);
    this.relationships = relationships;
    // The old draft belongs to the former origin and must not stay editable. As no defaults are
    // loaded yet, the form stays empty for now.
    this.#edit(undefined);
    this.#loading.cancel();
    if (!relationships) return;
    this.originList.reveal(relationships.origin);
    this.#tellsLock();
    const load = () => this.#load(relationships).catch(reportFailure);
    // After a load at 1000, an origin selected at 1200 waits 300. If another is selected at 1300,
    // that wait is cancelled and the new one lasts 200, so only the last is loaded, at 1500.
    const wait = this.#loadedAt + LOAD_INTERVAL - clock.now();
    if (wait > 0) this.#loading.start(load, wait);
    else void load();
  }

  async #load(relationships: Relationships): Promise<void> {
    this.#loadedAt = clock.now();
    await relationships.load();
    // Another origin may have been selected while this one was loading. Its form must not be
    // replaced.
    if (relationships === this.relationships) this.#edit(this.targets[0]);
  }

  /** Fills the form with a target, or with the defaults. */
  @action
  #edit(target: MergeTemplate | undefined, targetType = this.targetType): void {
    const { relationships } = this;
    // The target is remembered while the defaults are edited, so switching back returns to it.
    // Without an origin, a target or loaded defaults, there is nothing saved and no draft.
    const saved = targetType === "template" ? target : relationships?.defaults;
    this.target = target;
    this.targetType = targetType;
    this.draft = relationships && saved && new Draft(saved, relationships.origin);
    this.#rowGrid = undefined;
  }

  /** Fills the form with what is saved of the same relationship. Its rows stay in view. */
  @action
  #startOver(): void {
    // Read before #edit(), which closes the rows.
    const list = this.#rowGrid?.list;
    this.#edit(this.target);
    this.showRows(list);
  }

  #validateRows(draft: Draft): boolean {
    // Without an open list the result is undefined, which must not stop the saving; only an
    // explicit false does.
    if (this.#rowGrid?.editing.completeFirst() === false) return false;
    const wrong = draft.checkRows();
    if (!wrong) return true;
    if (this.#rowGrid?.list !== wrong.list) this.showRows(wrong.list);
    // Reads the grid again, because the line before may have opened another list.
    void this.#rowGrid?.goTo(wrong.row);
    UI.ghostMsg(html`${wrong.error}`);
    return false;
  }

  async #erase(relationships: Relationships, target: MergeTemplate): Promise<boolean> {
    // A target that can't have reached the server just leaves the list. One whose saving got no
    // answer may be stored, and has to be deleted there.
    if (!relationships.mayBeStored(target)) {
      relationships.targets.remove(target);
      return true;
    }
    // Asked before #write(), which adds an entry for any origin that has none.
    const isNewOrigin = this.#newOrigins.has(relationships.templateId);
    const isErased = await this.#write(relationships, () => relationships.erase(target), "Deleting...");
    if (isErased && isNewOrigin) this.#noteRemovable(relationships.origin);
    return isErased;
  }

  /** The origin stays listed, even if the write takes its last settings away. */
  #write({ templateId }: Relationships, write: () => Promise<void>, text: string): Promise<boolean> {
    // False keeps the origin listed without offering its removal. An entry that is already there
    // keeps its value.
    if (!this.#newOrigins.has(templateId)) this.#newOrigins.set(templateId, false);
    return this.attempt(write, text);
  }

  #noteRemovable(origin: Template): void {
    this.#newOrigins.set(origin.templateId, !isSettingsSet(origin));
  }

  async #pickTemplate(isOffered: (template: Template) => boolean): Promise<Template | undefined> {
    // Asks before the picker opens, so nobody picks a template only to be held back by unsaved
    // changes.
    if (!(await this.checkDiscardSettingsForm())) return undefined;
    const templates = Templates.shown.filter((template) => isOwnTemplate(template) && isOffered(template));
    return this.open("vexo-manage-form-merge-templates", { templates });
  }

  /** Tells the user when the origin is locked, and returns whether it is. */
  #tellsLock(): boolean {
    const { relationships } = this;
    if (!relationships?.isLocked) return false;
    UI.ghostMsg(html`"${relationships.origin.name}" is locked and cannot be updated. Unlock first.`);
    return true;
  }
}

function confirmRemoval(name: string, role: "origin" | "target"): Promise<boolean> {
  return UI.confirmWarning("Confirm Delete", html`Do you want to remove "${name}" as ${role}?`);
}
