import { RequestError } from "../../base/transfer/http";
import type { CreateTenant } from "../../data/tenants/CreateTenant";
import { ViewController, view } from "../../ui/screens";
import { UI } from "../../ui/UI";
import type { WizardInputs } from "../wizard/CreateController";
import { Tenant } from "../wizard/Tenant";
import { WizardWindow } from "../wizard/WizardWindow";

export type CreateTenantInputs = Pick<WizardInputs, "tenantData" | "existingTenants" | "allTenants">;

/** Registers an account, and returns it as the server lists it, unless it existed already. */
class CreateTenantController extends ViewController<CreateTenantInputs, Record<string, unknown>> {
  readonly wizard: WizardInputs = {
    ...this.inputs,
    lockTemplates: true,
    allowExistingTenant: Boolean(this.inputs.tenantData),
    send: (tenant) => this.attempt(() => this.#register(tenant), "Creating..."),
  };
  /** The name that the server has refused last: sent again, it passes although similar accounts exist. */
  #refusedName: string | undefined;

  /** The company that an invitation makes the account a partner of. */
  get originName(): string | undefined {
    const { tenantData: { originTenantId } = {}, allTenants } = this.inputs;
    return (
      originTenantId &&
      (allTenants?.find(({ clientId }) => clientId === originTenantId)?.name ?? originTenantId)
    );
  }

  async #register(tenant: CreateTenant): Promise<void> {
    if (tenant.name !== this.#refusedName) this.#refusedName = undefined;
    tenant.set({ ignoreSimilarTenants: this.#refusedName !== undefined });
    try {
      const account = await Tenant.create("account/register/", tenant);
      UI.ghostMsg("Account processed.");
      await this.close(tenant.existingTenantId ? undefined : account);
    } catch (error) {
      if (refusesRecord(error)) this.#refusedName = tenant.name;
      throw error;
    }
  }
}

export default view(CreateTenantController, (creation: CreateTenantController) => (
  <WizardWindow
    title="Create New Account"
    subtitle={creation.originName && `Partner of ${creation.originName}`}
    host={creation}
    inputs={creation.wizard}
  />
));

/** Not a lost connection, a failure of the server, or a matter of the session or the size. */
function refusesRecord(error: unknown): boolean {
  const status = error instanceof RequestError ? error.status : 0;
  return status >= 400 && status < 500 && ![401, 403, 413].includes(status);
}
