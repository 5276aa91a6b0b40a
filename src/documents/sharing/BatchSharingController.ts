/*
 * Shares a list of documents in one go, each with the partner chosen in its row. The constructor
 * starts a load that sorts the documents by the state of their link, fetches the partner options
 * and fills the rows. The rows then hold the choices until sharing reads them back, sends them
 * with progress and notes each outcome on the document it belongs to. Outcomes carry just a form
 * id, so a map from id to document joins the two sides. The window closes before the summary of
 * shared, held back and failed documents appears.
 */
import { computed, observableRef } from "mobx";
import { Collection } from "../../base/records/Collection";
import { counted } from "../../base/text/counted";
import { html } from "../../base/text/html";
import { type Answer, RequestError, type RequestOptions } from "../../base/transfer/http";
import { app } from "../../core/app";
import { reasonIn } from "../../core/errors/errorMessage";
import { withProgress } from "../../core/requests/withProgress";
import {
  getSharePartners,
  noteConflict,
  noteLink,
  type ShareOutcome,
  shareForms,
  syncForm,
} from "../../data/documents/shareForms";
import type { FormIO } from "../../data/remoteForms/FormIO";
import { FormSharingPartner } from "../../data/sharing/FormSharingPartner";
import { findTemplate } from "../../data/templates/findTemplate";
import { type AnyController, EditController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { loadPartnerOptions, type PartnerOption } from "./partnerOptions";

export interface BatchSharingInputs {
  forms: readonly FormIO[];
  templateId: string;
}

/** Hands many documents of one template to partners, each to its own. */
export class BatchSharingController extends EditController<BatchSharingInputs> {
  readonly rows = new Collection(FormSharingPartner);
  @observableRef accessor options: readonly PartnerOption[] = [];
  /**
   * Field initializers run after the base constructor has returned, so the inputs are already
   * there to read.
   */
  readonly #forms = new Map(this.inputs.forms.map((form) => [form.formId, form]));

  constructor(inputs: BatchSharingInputs, parent?: AnyController) {
    super(inputs, parent);
    // The constructor can't wait for the load, so the window exists with empty rows and options
    // until it is through.
    if (findTemplate(inputs.templateId)) void this.#start();
    else {
      UI.ghostMsg("Template not available.");
      this.end();
    }
  }

  override hasUnsaved(): boolean {
    return this.rows.records.some(({ isChanged }) => isChanged);
  }

  /** What can't be shared has to be taken out of the list first. */
  @computed get isAllFormsValid(): boolean {
    const { records } = this.rows;
    // The length check matters because `every` is true for an empty list, which would enable
    // sharing with nothing to share.
    return records.length > 0 && records.every((row) => row.isValidState && row.targetTenantId);
  }

  /**
   * Compares strictly, so an id of another type than the option's finds nothing. Callers with a
   * raw id turn it into a string first.
   */
  optionOf(tenantId: unknown): PartnerOption | undefined {
    return this.options.find((option) => option.tenantId === tenantId);
  }

  share = async (): Promise<void> => {
    // Copied before the question is asked, so the number the user confirms is the number that is
    // sent.
    const rows = this.rows.records.map(({ formId = "", targetTenantId }) => ({ formId, targetTenantId }));
    if (!(await UI.confirm("Confirm", `Share ${rows.length} documents to selected partners?`))) return;
    // Listens during this run alone. The `finally` below removes the listener also when the run
    // throws, or later failures of such requests would stay filtered.
    const stopListening = app.on("beforerequestexception", mayReport);
    const { shared, failed } = await withProgress(this, (progress, isCancelled) =>
      shareForms(rows, progress, isCancelled),
    ).finally(stopListening);
    for (const { formId, targetTenantId: partnerId, answer } of shared) {
      const form = this.#forms.get(formId);
      if (form) noteLink(form, { partnerId, name: this.optionOf(partnerId)?.name ?? "", answer });
    }
    // Not awaited, so the result doesn't wait for the conflicts to be noted.
    for (const { formId, answer } of failed) {
      const form = this.#forms.get(formId);
      if (form) void noteConflict(form, answer);
    }
    this.end();
    await UI.alert("Result", html`${this.#report(shared, failed)}`);
  };

  /** The listed document loses its link, too: it would be written back with the next share. */
  async unsync(row: FormSharingPartner): Promise<void> {
    const form = this.#forms.get(row.formId);
    // A failed request leaves the row as it was, since the link is cleared below only after
    // success.
    if (!form || !(await this.attempt(() => syncForm(form, false), "Unlinking..."))) return;
    row.load({ sync: null, targetTenantId: null });
    UI.ghostMsg("Successfully unlinked.");
  }

  async #start(): Promise<void> {
    if (!(await this.loadOrClose(() => this.#load()))) return;
    // An existing link, even one still pending, is enough to skip the message, because the list
    // then has a partner to show.
    if (this.options.length || this.inputs.forms.some(({ sync }) => sync)) return;
    await UI.alert("No partners found", "No partners found for this template. Invite a partner to proceed.");
  }

  async #load(): Promise<void> {
    const { forms, templateId } = this.inputs;
    // Each document falls into exactly one of three groups: no link, a link without a client id
    // yet, or a link with one. Of 5 documents with 2 free, 1 pending and 2 linked, suggestions are
    // requested for the 2 free ones.
    const free = forms.filter(({ sync }) => !sync);
    const pending = forms.filter(({ sync }) => sync && !sync.clientId);
    const linked = forms.filter(({ sync }) => sync?.clientId);
    const suggestions = await getSharePartners(free.map(({ formId = "" }) => formId));
    // Pending documents offer no choice, so the options are loaded only if some document isn't
    // pending. They must be set before the rows are built, which look suggestions up in them.
    if (pending.length < forms.length) {
      const present = linked.map(({ sync }) => ({ tenantId: sync?.clientId, name: sync?.name ?? "" }));
      this.options = await loadPartnerOptions(templateId, present);
    }
    this.rows.loadData(
      [...free, ...pending, ...linked].map(({ formId = "", title, sync, lockedBy, permissible }) => {
        // Takes the first suggestion, and only if it is among the options. Without one the text is
        // "undefined", which finds no partner and leaves the target empty.
        const suggested = this.optionOf(String(suggestions?.[formId]?.[0]?.tenantId));
        // An existing link wins over a suggestion. A pending one has no client id, so its row has
        // no target and blocks sharing until it is removed.
        const targetTenantId = sync ? sync.clientId : suggested?.tenantId;
        return { formId, title, sync, lockedBy, permissible, targetTenantId };
      }),
    );
  }

  #report(shared: readonly ShareOutcome[], failed: readonly ShareOutcome[]): string[] {
    // What was neither shared nor failed was never sent: 10 rows with 6 shared and 1 failed leave
    // 3.
    const heldBack = this.rows.records.length - shared.length - failed.length;
    return [
      ...(shared.length ? [`${counted(shared.length, "document")} successfully shared.`] : []),
      ...(heldBack ? [`Cancelled: ${counted(heldBack, "document")} not sent.`] : []),
      ...(failed.length ? [`${counted(failed.length, "document")} failed to share.`] : []),
      ...failed.map(({ formId, answer }) => {
        // A conflict names the partner that has the document by now.
        const reason = answer instanceof RequestError && answer.status === 409 && reasonIn(answer.response);
        return `• ${this.#forms.get(formId)?.title ?? formId}${reason ? `: ${reason}` : ""}`;
      }),
    ];
  }
}

/** Links that fail are named together, in the result. An ended session is everybody's concern. */
function mayReport({ status }: Answer, { url }: RequestOptions): boolean {
  // A 500 from "/form/12/sync/34" yields false, the same from "/form/12" yields true, and a 401
  // yields true for both.
  return status === 401 || !/\/form\/\w+\/sync\/\w+/.test(url);
}
