/*
 * Holds the choices of the switch window and carries out the switch. The user as found at opening
 * stays fixed, and the observable choices are compared with it to tell whether there is anything
 * to switch. A successful switch closes the window before the message tells where the user has
 * landed.
 */
import { actionBound, computed, observable } from "mobx";
import { html } from "../../base/text/html";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { Account } from "./Account";
import { type AccountChoice, CurrentUser } from "./CurrentUser";

/** Moves the user on to another company, or to work with a partner. */
export class SwitchAccountController extends ViewController {
  /**
   * This order matters: the list and the starting choices below are all taken from user.
   */
  readonly user = Account.getUser() ?? new CurrentUser();
  readonly tenants = tenantsOf(this.user);

  @observable accessor tenantId = this.user.tenantId ?? "";
  @observable accessor partnerId = this.user.partnerId ?? "";
  @observable accessor partnerEnabled = Boolean(this.user.partnerId);

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    // Someone with a service level above 0 passes even when their company was not listed, since
    // tenantsOf has added it.
    if (this.tenants.some(({ tenantId }) => tenantId === this.user.tenantId)) return;
    // The company has let the user go since the last sign-in.
    this.end();
    Account.setLoggedout();
  }

  @computed get tenantChanged(): boolean {
    return this.tenantId !== this.user.tenantId;
  }

  @computed get partnerAvailable(): boolean {
    return this.user.partners.length > 0 && !this.tenantChanged;
  }

  /**
   * With P1 as the present partner, unticking the box enables the button, and so does choosing P2;
   * staying with P1 does not.
   */
  @computed get enableSwitchButton(): boolean {
    if (this.isBusy) return false;
    if (this.tenantChanged) return true;
    if (!this.partnerEnabled) return Boolean(this.user.partnerId);
    return Boolean(this.partnerId) && this.partnerId !== this.user.partnerId;
  }

  @actionBound
  onPartnerEnabledChange(enabled: boolean): void {
    this.partnerEnabled = enabled;
    const [only, another] = this.user.partners;
    // A partner chosen earlier is kept, and with two or more the user has to choose.
    if (enabled && !this.partnerId && only && !another) this.partnerId = only.tenantId;
  }

  @actionBound
  async switchAccount(): Promise<void> {
    // partnerId keeps its value when the box is unticked or the company changes, so it must be
    // left out here.
    const partnerId = this.partnerAvailable && this.partnerEnabled ? this.partnerId : undefined;
    await this.attempt(async () => {
      const profile = await Account.switch(this.tenantId, partnerId);
      await this.close();
      const { partnerName, tenantName } = profile;
      // A missing id counts as empty on both sides. Asked for P1 and given P2, the ids differ and
      // the message says so; asked for none and given P1, likewise.
      const chosenForUser = partnerName && (profile.partnerId ?? "") !== (partnerId ?? "");
      const what = chosenForUser ? "You were automatically signed into" : "You successfully switched to";
      UI.ghostMsg(html`${what} ${partnerName || tenantName}`, "circle-check");
    });
  }
}

/** Who helps other companies may be at one that is not in the list. */
function tenantsOf({ tenantId = "", tenantName = "", tenants, serviceLevel }: CurrentUser): AccountChoice[] {
  const isListed = tenants.some((tenant) => tenant.tenantId === tenantId);
  return isListed || serviceLevel <= 0 ? tenants : [{ tenantId, name: tenantName }, ...tenants];
}
