/*
 * Runs the wizard that invites a partner. The constructor fetches the partner list and only then
 * sets the wizard's inputs, among them a send callback that leads back to sendTenant. Once the
 * server has accepted the tenant, the window closes with it as the result, and a message confirms
 * what happened.
 */
import { observableRef } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import { Partners } from "../../data/partners/Partners";
import type { Template } from "../../data/templates/Template";
import type { CreateTenant } from "../../data/tenants/CreateTenant";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import type { WizardInputs } from "../wizard/CreateController";
import { Tenant } from "../wizard/Tenant";

export interface InviteInputs {
  /** A document that is shared with the partner. */
  form?: { formId?: string };
  template?: Template;
  allowExistingPartner?: boolean;
}

/** Invites a partner. Returns the invitation once the server has accepted it. */
export class InviteController extends ViewController<InviteInputs, CreateTenant> {
  /**
   * Undefined until the partner list has arrived, so the view has to cope with missing inputs.
   */
  @observableRef accessor wizard: WizardInputs | undefined;

  constructor(inputs: InviteInputs, parent?: AnyController) {
    super(inputs, parent);
    void this.loadOrClose(async () => {
      this.wizard = {
        existingTenants: await Tenant.getPartnerList(),
        template: inputs.template,
        allowExistingTenant: inputs.allowExistingPartner ?? false,
        requireComplete: true,
        send: (tenant) => this.sendTenant(tenant),
      };
    });
  }

  async sendTenant(tenant: CreateTenant): Promise<void> {
    tenant.set({ originFormId: this.inputs.form?.formId });
    // A failed request ends the method here: the window stays open with what was entered, and no
    // confirmation is shown.
    if (!(await this.attempt(() => Tenant.create("partner/", tenant), "Sending..."))) return;
    // Refreshed only if something has loaded the partners before, and not awaited: a failure is
    // reported but neither delays nor undoes the invitation.
    if (Partners.isLoaded) Partners.load().catch(reportFailure);
    await this.close(tenant);
    UI.ghostMsg(this.confirmationOf(tenant));
  }

  /**
   * An existing tenant counts as invited even when no users were entered. Subclasses can override
   * the wording.
   */
  protected confirmationOf({ users, existingTenantId }: CreateTenant): string {
    const isInvited = users.length > 0 || existingTenantId;
    return isInvited ? "Invite sent." : "Partner added. You have entered no users, so nobody is invited.";
  }
}
