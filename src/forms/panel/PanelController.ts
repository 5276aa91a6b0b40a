import { action, computed, observable, observableRef } from "mobx";
import { wait } from "../../base/dates/clock";
import { whenPageHides } from "../../base/page/whenPageHides";
import type { Entity } from "../../base/records/Entity";
import type { PageComponent } from "../../base/templates/PageComponent";
import { html } from "../../base/text/html";
import { app } from "../../core/app";
import type { Form } from "../../data/documents/Form";
import { FormService } from "../../data/documents/FormService";
import { Forms, formsStorage } from "../../data/documents/Forms";
import { holdForm } from "../../data/documents/followOtherTabs";
import type { MergeResult } from "../../data/documents/mergeForms";
import type { Template } from "../../data/templates/Template";
import { notice } from "../../ui/boxes/notice";
import type { Component } from "../../ui/Component";
import { Region } from "../../ui/layouts/Region";
import { reveal } from "../../ui/reveal";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import type { Page } from "../controls/pages/Page";
import "../controls/types";
import type { FollowUpAction } from "../formEvents";
import { showAttachments } from "../runtime/capture/showAttachments";
import { formController } from "../runtime/FormController";
import { FormPages } from "../runtime/FormPages";
import type { FormMode, FormPanelControl } from "../runtime/OpenForm";
import { PageDesign, type Place } from "./PageDesign";

export interface FormPanelInputs {
  mode: FormMode;
  form: Form;
  template: Template;
  /** In the language of the user. */
  pages: readonly PageComponent[];
  /** The page to show first. */
  activePage?: number;
  /** The user may take the document for editing. */
  enableFormEdit?: boolean;
  /** The document lies on this device and can be sent. */
  enableFormUpload?: boolean;
  enableDataViews?: boolean;
  enableWatchlist?: boolean;
  /** The document is shown as it was at this time. */
  version?: string;
  /** Takes the document for editing, at the page that is shown. */
  onEdit?: (activePage: number) => unknown;
  /** Goes on with a document that was made from this one. */
  onMerge?: (result: MergeResult) => unknown;
  /** Another page is shown. */
  onCardChange?: (page: number) => unknown;
  /** In the designer a component was clicked, or moved to another place in its box. */
  onPick?: (component: Component) => unknown;
  onDragged?: (component: Component, to: Place, from: Place, event: PointerEvent) => unknown;
  /** A box was dragged to another size, which its node has now. */
  onResized?: (component: Component) => unknown;
  /** A node of the designer was dropped on a component. */
  onTargetDrop?: (node: Entity, target: Component, x: number, y: number) => unknown;
}

/** Shows one document page by page, and owns the way out of it. */
export class PanelController extends ViewController<FormPanelInputs> implements FormPanelControl {
  /** All pages with everything on them, whether they are drawn or not. */
  readonly pages: FormPages;
  @observableRef accessor activePage: Page | undefined;
  /** Exit or Submit is checking the document. */
  @observable accessor isValidating = false;
  readonly design = new PageDesign(this);
  readonly properties = new Region({
    size: 300,
    min: 300,
    max: 785,
    collapsed: true,
    stateId: "form-panel-properties-collapsed",
  });
  /** The active page was turned to before its pictures had come. */
  @observable accessor #isPageAwaited = false;

  constructor(inputs: FormPanelInputs, parent?: AnyController) {
    super(inputs, parent);
    const open = formController.current;
    if (open) open.panel = this;
    this.pages = new FormPages(open, inputs.pages);
    open?.start();
    app.on(
      "backbutton",
      () => {
        void this.exit();
        return false;
      },
      this.ended,
    );
    holdForm(inputs.form, this.ended, (shown) => void this.#showAnew(shown));
    const keepTyped = () => {
      formController.current?.flush();
      formController.current?.measurements.followNames(); // nobody may come back to leave the field
    };
    whenPageHides(keepTyped, { first: true, until: this.ended });
    this.ended.addEventListener("abort", () => this.pages.destroy());
    if (this.pages.children.length > 0) this.setCard(inputs.activePage ?? 0);
  }

  @computed get shownPages(): readonly Page[] {
    return this.#allPages.filter((page) => !page.skip);
  }

  @computed get previousPage(): Page | undefined {
    return this.#allPages.slice(0, this.#activeIndex).findLast((page) => !page.skip);
  }

  @computed get nextPage(): Page | undefined {
    return this.#allPages.slice(this.#activeIndex + 1).find((page) => !page.skip);
  }

  /** Pictures on their way may still move what stands on the page, but not the bar above it. */
  get pageMaskText(): string | undefined {
    const isAwaited = this.#isPageAwaited && !this.activePage?.loaded;
    return this.pages.mask.text ?? (isAwaited ? this.loadingText : undefined);
  }

  /** A document taken for editing can be sent as soon as something in it is changed. */
  @computed get showFormUpload(): boolean {
    const { enableFormUpload, form } = this.inputs;
    return Boolean(enableFormUpload) && (form.dirty || !form.editCached);
  }

  /** Shows other pages in place of all that are there. */
  @action
  setPages(pages: readonly PageComponent[], { activePage = 0, silent = false } = {}): void {
    for (const page of [...this.pages.children]) this.pages.remove(page);
    for (const page of pages) this.pages.add(page);
    formController.current?.start();
    if (pages.length > 0) this.setCard(activePage, { silent });
  }

  /** Shows a page, or the next one that isn't skipped; where none follows, the last. */
  @action
  setCard(target: Component | number, { silent = false } = {}): Page | undefined {
    const wanted = typeof target === "number" ? target : this.#allPages.indexOf(target as Page);
    const page = this.#allPages.slice(wanted).find(({ skip }) => !skip) ?? this.shownPages.at(-1);
    if (!page) {
      UI.ghostMsg("No access rights for any pages of this document.");
      this.#closeForm();
      return;
    }
    if (page !== this.activePage) this.#isPageAwaited = page.awaitsPictures;
    this.activePage = page;
    if (!silent) this.inputs.onCardChange?.(this.#activeIndex);
    return page;
  }

  highlightComponent(component: Component, { takesFocus = false } = {}): void {
    // The page may be drawn only now.
    void wait(100).then(
      () => component.element && reveal(component.element, { highlight: true, takesFocus }),
    );
  }

  edit = () => this.inputs.onEdit?.(this.#activeIndex);

  /** Leaves the document; what it changed on this device goes to the server, stays, or is discarded. */
  exit = async (followUps: FollowUpAction[] = []): Promise<void> => {
    const { mode, form } = this.inputs;
    if (mode !== "enabled") return this.#closeForm(followUps);
    if (!(await this.#check())) return;
    if (!form.editCached) return this.#closeForm(followUps);
    if (!form.dirty) return this.#discard(followUps);

    notice.fade(); // it asked for this second try, and would lie over the question
    const choice = await this.open("vexo-formpanel-exitdialog");
    if (choice === "submit") return this.uploadForm(followUps);
    if (choice === "discard") return this.#discard(followUps);
    if (choice !== "keep") return formController.stay();
    form.set({ editCached: false });
    this.#closeForm(followUps);
  };

  /** Sends the document, if nothing in it is wrong. */
  uploadForm = async (followUps: FollowUpAction[] = []): Promise<void> => {
    const { form } = this.inputs;
    if (!(await this.#check({ submits: true })) || !form.valid) return formController.stay();
    const isSure =
      form.editableAgain || (await UI.confirm("Confirm Upload", "Do you want to submit your changes?"));
    if (this.ended.aborted) return;
    if (isSure) this.#closeForm([...followUps, { type: "upload", form }]);
    else formController.stay();
  };

  showAttachments = async (): Promise<void> => {
    if (formController.current) await showAttachments(formController.current);
  };

  get isOldVersion(): boolean {
    return this.inputs.version !== undefined;
  }

  openMerged(result: MergeResult): void {
    this.inputs.onMerge?.(result);
  }

  toggleWatchForm = async (): Promise<void> => {
    const { form, mode } = this.inputs;
    if (mode === "design") return;
    const { watching } = form;
    await FormService.watch(form, watching);
    UI.ghostMsg(watching ? "Unwatched." : "Watching now...");
  };

  /** The pages show what another tab has changed since. */
  async #showAnew(shown: Form | undefined): Promise<void> {
    const { form } = this.inputs;
    const pages = formController.outdate(shown);
    await UI.alert("Document Changed", "This document was changed in another tab.");
    if (this.ended.aborted) return;
    const isHere = Forms.records.includes(form);
    const lost = isHere ? pages?.handOn() : pages?.texts;
    if (lost?.length)
      void UI.alert("Document Changed", html`What you typed last wasn't entered: "${lost.join('", "')}"`);
    if (isHere) app.fire("opensavedform", form, { activePage: this.#activeIndex });
    else this.#closeForm();
  }

  /** What is being edited counts first. False when the user is to stay. */
  async #check({ submits = false } = {}): Promise<boolean> {
    this.isValidating = true;
    return this.underMask(async () => {
      try {
        if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
        this.pages.flush();
        await formController.filesStored();
        const mayLeave = formController.beforeExit({ submits }) !== false;
        await formsStorage.ensureStored(this.inputs.form);
        return mayLeave;
      } finally {
        this.isValidating = false; // the button can have the focus again when the mask gives it back
      }
    });
  }

  async #discard(followUps: FollowUpAction[]): Promise<void> {
    await this.underMask(() => FormService.discard(this.inputs.form));
    this.#closeForm(followUps);
  }

  #closeForm(followUps: FollowUpAction[] = []): void {
    app.fire("closeform", followUps);
  }

  get #allPages(): readonly Page[] {
    return this.pages.children as readonly Page[];
  }

  get #activeIndex(): number {
    return this.#allPages.indexOf(this.activePage!);
  }
}
