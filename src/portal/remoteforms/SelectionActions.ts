import { computed, runInAction } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import { counted } from "../../base/text/counted";
import { html } from "../../base/text/html";
import { isUnanswered } from "../../base/transfer/http";
import { app } from "../../core/app";
import { PATIENCE, withProgress } from "../../core/requests/withProgress";
import type { Form } from "../../data/documents/Form";
import { FormService } from "../../data/documents/FormService";
import { Forms } from "../../data/documents/Forms";
import type { FormIO } from "../../data/remoteForms/FormIO";
import { FormsRemote } from "../../data/remoteForms/FormsRemote";
import { findTemplate } from "../../data/templates/findTemplate";
import { NewForm } from "../../forms/newDocuments/NewForm";
import { keepStorage } from "../../platform/keepStorage";
import { UI } from "../../ui/UI";
import { mayCreateFrom } from "../lists/documentFacts";
import { FormExports } from "./FormExports";
import type { RemoteFormsController } from "./RemoteFormsController";

/** So many documents are named in one message. */
const MOST_NAMED = 10;

/** What the browser does with documents, be it the ticked ones or the one whose menu is open. */
export class SelectionActions {
  readonly exports: FormExports;
  #stopWaiting = () => {};

  constructor(readonly browser: RemoteFormsController) {
    this.exports = new FormExports(browser);
  }

  get hasTasks(): boolean {
    return Boolean(this.browser.inherited("enableTaskManagement"));
  }

  /** New documents can be made from the ticked ones. */
  @computed get isNewFormMerge(): boolean {
    const { selected, singleTemplateSelected } = this.browser.current;
    return singleTemplateSelected && mayCreateFrom(selected[0]);
  }

  get isValidForBatchSharing(): boolean {
    const { selected, singleTemplateSelected } = this.browser.current;
    if (!singleTemplateSelected || !selected.some(({ permissible }) => permissible)) return false;
    const settings = findTemplate(selected[0].templateId)?.syncSettings ?? [];
    return settings.some(
      ({ permissible, syncMatchKeys }) =>
        permissible && Array.isArray(syncMatchKeys) && syncMatchKeys.length > 0,
    );
  }

  /** Takes documents along for work offline. A single one can be opened for editing at once. */
  async downloadForms(forms: readonly FormIO[], { edit = false } = {}): Promise<void> {
    const editable = forms.filter((form) => form.editable);
    if (editable.length < forms.length) UI.ghostMsg("Not all selected documents can be edited.");
    if (!editable.length) return;
    if (edit && editable.length === 1) return this.#edit(editable[0]);
    const copies = await this.#download(editable, { wanted: forms });
    if (!copies || !Forms.records.length) return;
    app.fire("switchtab", "vexo-portal-localforms");
    void keepStorage();
  }

  onNewForm(animateTarget?: Element): Promise<void> {
    return this.openNewForm(this.isNewFormMerge ? this.browser.selected : [], animateTarget);
  }

  /** Makes a new document, from these if any are given, and goes on where it is. */
  async openNewForm(sources: readonly FormIO[], animateTarget?: Element): Promise<void> {
    const { browser } = this;
    const result = await NewForm.create(browser, {
      forms: sources.map(idsOf),
      allowDeselect: true,
      animateTarget,
    });
    if (!result) return;
    const { createAsParent, createRemote, isBatchCreate, form, forms } = result;
    if (createAsParent && !isBatchCreate) this.#putUnder(form.formId ?? "", sources);
    else if (createRemote)
      browser.loadSearchFilter({ form: (forms.length ? forms : [form]).map(({ formId }) => formId) });
    else if (isBatchCreate) {
      if (forms.some(({ phantom }) => !phantom)) browser.setInherited("refreshRemoteForms", true);
      app.fire("switchtab", "vexo-portal-localforms");
    } else app.fire("opensavedform", form);
  }

  async createNewTask(forms: readonly FormIO[]): Promise<void> {
    await this.browser.open("vexo-new-task", { selectedForms: forms.map(idsOf) });
  }

  /** Lets others in to the ticked documents, as far as the user may do that. */
  async manageAccess(): Promise<void> {
    const { selected } = this.browser;
    const form = selected.filter(({ permissible }) => permissible);
    if (form.length < selected.length) UI.ghostMsg("You can't give access to all selected documents.");
    if (form.length) await this.browser.open("vexo-form-manage-access", { form });
  }

  async showBatchSharing(): Promise<void> {
    const { selected: forms } = this.browser;
    await this.browser.open("vexo-form-batchsharing", { forms, templateId: forms[0].templateId ?? "" });
  }

  async onRemoveForm(form: FormIO): Promise<void> {
    if (await UI.confirmWarning("Confirm Delete", html`Delete "${form.title}"`))
      await this.removeForms([form]);
  }

  /** Deletes the ticked documents that nobody holds for editing, and that the user may delete. */
  async onRemoveForms(): Promise<void> {
    const { selected } = this.browser;
    const free = selected.filter(({ lockedBy }) => !lockedBy);
    const forms = free.filter(({ deletable }) => deletable);
    const notices = [
      ...(free.length < selected.length ? ["Cannot delete locked documents."] : []),
      ...(forms.length < free.length ? ["You have no right to delete all of them."] : []),
      ...(forms.length ? [] : ["Select document(s) to delete."]),
    ];
    if (notices.length) UI.ghostMsg(html`${notices}`); // as one: a second notice would replace the first
    if (!forms.length) return;
    const question = `Delete ${counted(forms.length, "selected document")}?`;
    if (!(await UI.confirmWarning("Confirm Delete", question))) return;
    // Another search may have arrived behind the question: what it doesn't show as ticked stays.
    await this.removeForms(forms.filter((form) => this.browser.selected.includes(form)));
  }

  /** Deletes one after the other, until the user cancels. Those that the server refuses to delete stay listed. */
  async removeForms(forms: readonly FormIO[]): Promise<void> {
    const { browser } = this;
    const inTree = browser.tree.isShown;
    await browser.signedIn();
    if (forms.length === 1) await browser.underMask(() => this.#remove(forms[0], inTree));
    else
      await withProgress(browser, async (report, isCancelled) => {
        for (const _ of forms) report("+");
        for (const form of forms) {
          if (isCancelled() || browser.ended.aborted) return; // nothing goes on for the next user
          await this.#remove(form, inTree);
          report("-");
        }
      });
    if (inTree) browser.tree.closeIfEmpty();
    else if (!FormsRemote.records.length) await browser.loader.loadForms({ force: true });
  }

  async #remove(form: FormIO, inTree: boolean): Promise<void> {
    try {
      await FormService.remove(form);
      if (inTree) this.browser.tree.drop(form);
      else dropFromList(form);
    } catch (error) {
      if (isUnanswered(error)) this.#listWhenBack();
      reportFailure(error);
    }
  }

  /** The server may have deleted what failed here. */
  #listWhenBack(): void {
    const { loader, ended } = this.browser;
    this.#stopWaiting();
    this.#stopWaiting = app.once("serverback", () => void loader.loadForms({ force: true }), ended);
  }

  /** What is typed meanwhile is meant for the document: no window that counts takes it. */
  #edit(form: FormIO): Promise<void> {
    return this.browser.underMask(async () => {
      const local = Forms.findBy("formId", form.formId);
      const copy = local ?? (await this.#download([form], { after: PATIENCE }))?.[0];
      if (!copy) return;
      copy.set({ editCached: true });
      this.browser.model.set({ bookmark: form.formId });
      app.fire("opensavedform", copy);
    });
  }

  /** Returns the copies that have arrived; nothing when the user has canceled before the first one was here. */
  async #download(
    forms: readonly FormIO[],
    { wanted = forms, after }: { wanted?: readonly FormIO[]; after?: number } = {},
  ): Promise<Form[] | undefined> {
    const downloads = await withProgress(
      this.browser,
      (progress, isCancelled) => FormService.download(forms, progress, isCancelled),
      after,
    );
    const failures = downloads.flatMap((each) => (each.status === "rejected" ? [each.reason] : []));
    for (const reason of failures) reportFailure(reason);
    if (wanted.length > 1 && failures.some(Boolean)) tellMissing(wanted);
    if (failures.length && failures.length === downloads.length && !failures.some(Boolean)) return;
    return downloads.flatMap((download) => (download.status === "fulfilled" ? download.value : []));
  }

  #putUnder(parentId: string, forms: readonly FormIO[]): void {
    const { browser } = this;
    for (const form of forms) form.load({ hasTree: true, leaf: false, parentIds: [parentId] });
    browser.setInherited("refreshRemoteForms", true); // the list lacks the parent; a tree that closes sees to that
    browser.tree.reload(forms.length === 1 ? forms[0].formId : undefined);
    if (forms.length > 1) void browser.refreshMainGrid();
  }
}

function idsOf({ formId = "", templateId = "" }: FormIO): { formId: string; templateId: string } {
  return { formId, templateId };
}

/** The notices of single failures name no document, and replace each other. */
function tellMissing(forms: readonly FormIO[]): void {
  const missing = forms.filter(({ formId }) => !Forms.findBy("formId", formId));
  const titles = missing.slice(0, MOST_NAMED).map(({ title }) => title ?? "");
  const rest = missing.length > MOST_NAMED ? [`and ${missing.length - MOST_NAMED} more`] : [];
  void UI.alert("Not Available Offline", html`${[...titles, ...rest]}`);
}

function dropFromList(form: FormIO): void {
  if (FormsRemote.indexOf(form) < 0) return;
  runInAction(() => {
    if (FormsRemote.total) FormsRemote.total -= 1;
    FormsRemote.remove(form, "commit");
  });
}
