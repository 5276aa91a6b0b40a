import { action, computed, observable, observableRef } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import { html } from "../../base/text/html";
import { shareToPartner, syncForm, unsharePartner } from "../../data/documents/shareForms";
import { takeOver } from "../../data/documents/takeOver";
import type { FormIO } from "../../data/remoteForms/FormIO";
import { findTemplate } from "../../data/templates/findTemplate";
import { type AnyController, EditController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { ListedPartner } from "./ListedPartner";
import { loadPartnerOptions, type PartnerOption } from "./partnerOptions";

export interface SharingInputs {
  form: FormIO;
}

/**
 * Shares one document: with the one partner that it is exchanged with, or with several, as its template says. Where that
 * allowed several before, those who have the document still see it.
 */
export class SharingController extends EditController<SharingInputs> {
  readonly template = findTemplate(this.inputs.form.templateId);
  readonly isMultiPartner = this.#allowsSeveral || this.inputs.form.partners.length > 0;
  readonly listed = observable.array(partnersOf(this.inputs.form, this.isMultiPartner), { deep: false });
  @observable accessor selectedPartner: string | null = null;
  @observableRef accessor #options: readonly PartnerOption[] = [];

  constructor(inputs: SharingInputs, parent?: AnyController) {
    super(inputs, parent);
    if (this.template) void this.loadOrClose(() => this.#loadOptions());
    else {
      UI.ghostMsg("Template not available.");
      this.end();
    }
  }

  override hasUnsaved(): boolean {
    return this.listed.some(({ change }) => change);
  }

  get #allowsSeveral(): boolean {
    return this.template?.isMultiPartnerSharing === true;
  }

  /** The partners that aren't listed yet. */
  @computed get offered(): readonly PartnerOption[] {
    return this.#options.filter(
      (option) => !this.listed.some(({ tenantId }) => tenantId === option.tenantId),
    );
  }

  /** Whether nobody has come yet who could see what is shared with a partner. */
  isAwaited(tenantId: string | undefined): boolean {
    return this.#options.some((option) => option.tenantId === tenantId && option.isAwaited);
  }

  /** Whether the one partner has sent the document here. It goes back there with a mere "Confirm". */
  get isHere(): boolean {
    return !this.isMultiPartner && this.inputs.form.sync?.locked === false;
  }

  get whyNoPartner(): string | undefined {
    if (this.#options.length) return undefined; // all are listed
    const isShared = this.template?.syncFrom || this.template?.syncSettings.some(({ shared }) => shared);
    return isShared
      ? "No partners found for this template."
      : "This template isn't shared with partners. Its designer can change that.";
  }

  get canAdd(): boolean {
    return this.#allowsSeveral || !this.listed.length;
  }

  get canInvitePartner(): boolean {
    return !this.isMultiPartner && !this.listed.length;
  }

  /** The one partner can always be handed the document again. */
  get hasUserChanges(): boolean {
    return this.listed.some(({ tenantId, change }) => tenantId && (change || !this.isMultiPartner));
  }

  @action
  addSelectedPartner(): void {
    const option = this.offered.find(({ tenantId }) => tenantId === this.selectedPartner);
    if (option) this.listed.push(new ListedPartner({ ...option, isNew: true }));
    this.selectedPartner = null;
  }

  /** Marks a partner for removal, or takes the mark back. One that was only added goes at once. */
  @action
  toggleRemoval(partner: ListedPartner): void {
    if (partner.isNew) this.listed.remove(partner);
    else partner.isDeleted = !partner.isDeleted;
  }

  confirmChanges = async (): Promise<void> => {
    if (this.isMultiPartner) return this.#updateAll();
    const [partner] = this.listed;
    return partner.isDeleted ? this.#unlink(partner) : this.#link(partner);
  };

  invitePartner = async (): Promise<void> => {
    const { form } = this.inputs;
    const invited = await this.open("vexo-invite-partner", {
      form,
      template: this.template,
      allowExistingPartner: true,
    });
    if (!invited) return;
    const name = invited.existingTenantName || invited.shortName;
    takeOver(form, { sync: { name, locked: true }, chatChannels: [] });
    this.end();
  };

  async #loadOptions(): Promise<void> {
    this.#options = await loadPartnerOptions(this.inputs.form.templateId ?? "", this.listed);
  }

  async #link({ tenantId, name }: ListedPartner): Promise<void> {
    if (!(await this.#sync(() => syncForm(this.inputs.form, tenantId, name), "Sharing..."))) return;
    this.end();
    UI.ghostMsg(
      this.isAwaited(tenantId)
        ? html`Shared. Nobody from ${name} has signed in yet to see it.`
        : "Successfully shared.",
    );
  }

  async #unlink(partner: ListedPartner): Promise<void> {
    if (!(await this.#sync(() => syncForm(this.inputs.form, false), "Unsharing..."))) return;
    this.listed.remove(partner);
    UI.ghostMsg("Successfully removed.");
  }

  /** When a colleague was quicker, the window shows the partner that has the document now. */
  async #sync(work: () => Promise<void>, text: string): Promise<boolean> {
    const { form } = this.inputs;
    const before = form.sync;
    const isDone = await this.attempt(work, text);
    if (!isDone && form.sync !== before) this.listed.replace(partnersOf(form, false));
    return isDone;
  }

  /** One after the other. A partner whose request fails keeps its mark. */
  async #updateAll(): Promise<void> {
    await this.underMask(async () => {
      for (const partner of this.listed.filter(({ change }) => change))
        await this.#update(partner).catch(reportFailure);
    });
    if (this.hasUserChanges) return;
    this.end();
    UI.ghostMsg("Successfully updated partner sharing.");
  }

  async #update(partner: ListedPartner): Promise<void> {
    const { form } = this.inputs;
    const { tenantId = "", isDeleted, locked } = partner;
    await (isDeleted ? unsharePartner(form, tenantId) : shareToPartner(form, tenantId, locked));
    if (form.sync?.clientId === tenantId) await syncForm(form, false);
    if (isDeleted) this.listed.remove(partner);
    else partner.commit();
  }
}

/** A batch hands a document to one partner, also where its template allows several. */
function partnersOf({ partners, sync }: FormIO, isMultiPartner: boolean): ListedPartner[] {
  if (!isMultiPartner) return sync ? [new ListedPartner({ tenantId: sync.clientId, name: sync.name })] : [];
  const shared = partners.map(
    (partner) => new ListedPartner({ ...partner, tenantId: String(partner.tenantId) }),
  );
  const isListed = !sync?.clientId || shared.some(({ tenantId }) => tenantId === sync.clientId);
  return isListed
    ? shared
    : [...shared, new ListedPartner({ ...sync, tenantId: sync.clientId, locked: !sync.locked })];
}
