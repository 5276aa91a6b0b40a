import { reportFailure } from "../base/events/reportFailure";
import { pagesOf } from "../base/templates/formerSettings";
import { html } from "../base/text/html";
import { PATIENCE, withProgress } from "../core/requests/withProgress";
import { Config } from "../core/settings/Config";
import type { AbstractForm } from "../data/documents/AbstractForm";
import type { Form } from "../data/documents/Form";
import { FormService } from "../data/documents/FormService";
import { Forms } from "../data/documents/Forms";
import { hasConflicts } from "../data/documents/hasConflicts";
import { closedIn } from "../data/documents/hiddenIn";
import type { MergeResult } from "../data/documents/mergeForms";
import { FormsRemote } from "../data/remoteForms/FormsRemote";
import { ResourceService } from "../data/resources/ResourceService";
import type { Template } from "../data/templates/Template";
import { Templates } from "../data/templates/Templates";
import type { FollowUpAction, OpenOptions } from "../forms/formEvents";
import type { FormPanelInputs } from "../forms/panel/PanelController";
import { formController } from "../forms/runtime/FormController";
import { keepStorage } from "../platform/keepStorage";
import { howToReturn } from "../portal/lists/documentFacts";
import { UI } from "../ui/UI";
import { openPlace } from "./openPlace";
import type { ViewportController } from "./ViewportController";

/** Puts a document in the place of the portal, and the portal back in its place. */
export class FormSwitch {
  constructor(readonly viewport: ViewportController) {}

  /** Opens a document that was open when the page was closed, as phones do by themselves, where its user was in it. */
  async reopen(form: Form): Promise<void> {
    const { id, page } = openPlace.load();
    await this.openSavedForm(form, { activePage: id === form.id ? page : undefined });
  }

  /** Opens a document of this device to be filled in. False when that isn't possible. */
  async openSavedForm(form: Form, options: OpenOptions = {}): Promise<boolean> {
    const template = findTemplate(form);
    if (!template) return false;
    if (!hasConflicts(form, closedIn(form, template))) return this.openForm(form, options);

    const { defaultSelectIncomingData } = options;
    const isResolved = await this.viewport.open("conflictresolution", {
      form,
      template,
      defaultSelectIncomingData,
    });
    if (isResolved) return this.openForm(form, options);
    // As when an open document is left: others get one in which nothing was changed. A paste is taken back.
    if (defaultSelectIncomingData || (form.editCached && !form.dirty)) await FormService.discard(form);
    else form.set({ editCached: false });
    if (!this.viewport.content) this.viewport.showPortal();
    return true;
  }

  /** Opens a document: to be filled in when it lies on this device, else to be read. */
  async openForm(form: Form, options: OpenOptions = {}): Promise<boolean> {
    const template = findTemplate(form);
    if (!template) return false;
    const isLocal = Forms.records.includes(form);
    const mode = isLocal ? "enabled" : "disabled";
    const news = isLocal && ResourceService.fetchNews();
    await this.viewport.underMask(async () => {
      try {
        this.viewport.clear();
        await formController.reset();
        const isReady = formController.setup(mode, form, template);
        this.viewport.show("vexo-formpanel", this.#createFormPanel(form, template, isLocal, options));
        this.viewport.setBrowserTitle(form.title);
        await isReady;
        // Formulas and pages that only this device has would pass for the company's.
        if (isLocal && template.dirty) UI.ghostMsg("This template has changes that aren't uploaded.");
      } catch (error) {
        await this.closeForm();
        throw error;
      }
    });
    if (news) void this.#followTemplate(form, template, news, options);
    return true;
  }

  /**
   * Nobody waits for a template that was changed: the document shows it once it has come, unless somebody is at work in the
   * document by then.
   */
  async #followTemplate(form: Form, template: Template, news: Promise<void>, options: OpenOptions) {
    let isAtWork = false;
    const followed = new AbortController();
    for (const sign of ["keydown", "pointerdown"])
      document.addEventListener(sign, () => (isAtWork = true), { capture: true, signal: followed.signal });
    await news;
    followed.abort();
    const isNewer = form.resultsAsOf !== template.lastChange;
    if (isNewer && !isAtWork && formController.form === form) await this.openForm(form, options);
  }

  /** Opens a template in the designer, which leaves by "closeform" as a document does. */
  async openDesigner(template: Template): Promise<void> {
    this.viewport.clear();
    await formController.reset();
    this.viewport.show("formdesigner", { template });
    this.viewport.setBrowserTitle(template.name);
  }

  /** Leaves the open document, sends it if that is wanted, and goes on to the next one or to the portal. */
  async closeForm(actions: readonly FollowUpAction[] = []): Promise<void> {
    const { stage } = this.viewport;
    const { form } = formController;
    openPlace.save({});
    await this.viewport.underMask(async () => {
      const merged = form?.shouldRefreshRemoteForms ? form : undefined;
      await formController.reset();
      const upload = actions.find((action) => action.type === "upload");
      const sent = upload && (await this.#upload(upload.form));
      if (stage.ended.aborted) return; // what was to follow is not for the next user
      const next = actions.find((action) => action.type === "open");
      if (next && (await this.#openFromServer(next.formId))) return;
      const created = actions.find((action) => action.type === "newForm");
      this.viewport.showPortal({ focusedForm: sent ?? merged, mergeResult: created?.mergeResult });
      if (form && Forms.records.includes(form)) void keepStorage();
    });
  }

  /** Lets go of the open document. What was typed into it is stored. */
  abandon(): Promise<void> {
    return formController.abandon();
  }

  /** Takes a document for editing, at the page that was being read. */
  async edit({ formId }: Form, activePage: number): Promise<void> {
    await this.viewport.underMask(async () => {
      const local = Forms.findBy("formId", formId) ?? (await this.#download(formId));
      if (!local) return;
      local.set({ editCached: true });
      await this.openSavedForm(local, { activePage });
    });
  }

  async #download(formId: string | undefined): Promise<Form | undefined> {
    const listed = FormsRemote.find(formId ?? "") ?? formController.form;
    const wanted = [{ formId, templateId: listed?.templateId }];
    const [download] = await withProgress(
      this.viewport,
      (report, isCancelled) => FormService.download(wanted, report, isCancelled),
      PATIENCE,
    );
    if (download?.status !== "rejected") return download?.value;
    if (download.reason) throw download.reason; // without one, the user has cancelled
    return undefined;
  }

  /** Goes on with a document that was made from the open one. */
  async #openMerged({ form, createRemote }: MergeResult): Promise<void> {
    if (createRemote) form.set({ shouldRefreshRemoteForms: true });
    await (createRemote ? this.openForm(form) : this.openSavedForm(form));
  }

  #createFormPanel(form: Form, template: Template, isLocal: boolean, options: OpenOptions): FormPanelInputs {
    const { enableDataViews, enableWatchlist } = this.viewport.model;
    return {
      mode: isLocal ? "enabled" : "disabled",
      form,
      template,
      pages: pagesOf(form, template, Config.locale),
      activePage: options.activePage,
      enableFormEdit: !isLocal && form.editable,
      enableFormUpload: isLocal,
      enableDataViews: enableDataViews && !("noDataViews" in options),
      enableWatchlist,
      version: options.version,
      onEdit: (activePage) => this.edit(form, activePage),
      onMerge: (result) => this.#openMerged(result),
      onCardChange: isLocal ? (page) => openPlace.save({ id: form.id, page }) : undefined,
    };
  }

  /** Returns nothing when the upload fails: the document is still here. */
  async #upload(form: Form): Promise<AbstractForm | undefined> {
    try {
      const [sent] = await withProgress(this.viewport, (report) => FormService.upload([form], report, true));
      UI.ghostMsg(html`${["Document submitted.", ...howToReturn([sent])]}`);
      return sent;
    } catch (error) {
      // The document isn't open any more: the next start has no reason to open it.
      form.set({ editCached: false });
      if (error) reportFailure(error);
      return undefined;
    }
  }

  async #openFromServer(formId: string): Promise<boolean> {
    try {
      return await this.openForm(await FormService.getView(formId));
    } catch (error) {
      if (error) reportFailure(error);
      return false;
    }
  }
}

function findTemplate({ templateId }: Form): Template | undefined {
  const template = Templates.findBy("templateId", templateId);
  if (!template) UI.ghostMsg("Template not available.");
  return template;
}
