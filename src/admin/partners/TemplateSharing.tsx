/*
 * Turns the invitation wizard into one for sharing a template. The subclass passes the template on
 * and allows an existing partner to be chosen; loading, sending and closing are inherited.
 */
import type { Template } from "../../data/templates/Template";
import type { CreateTenant } from "../../data/tenants/CreateTenant";
import { type AnyController, view } from "../../ui/screens";
import { WizardWindow } from "../wizard/WizardWindow";
import { InviteController } from "./InviteController";

/** Offers one template to a partner, or to an organization that becomes one. */
class TemplateController extends InviteController {
  constructor({ template }: { template?: Template }, parent?: AnyController) {
    super({ template, allowExistingPartner: true }, parent);
  }

  protected override confirmationOf(tenant: CreateTenant): string {
    // An existing partner needs no word about invited users; for a new one the inherited text
    // applies.
    return tenant.existingTenantId ? "Sent." : super.confirmationOf(tenant);
  }
}

export default view(TemplateController, (sharing: TemplateController) => (
  <WizardWindow title="Share To Partner" host={sharing} inputs={sharing.wizard} />
));
