/*
 * Shows the window in which the user picks another company, or a partner to work with. Both lists
 * and the checkbox work on the controller, which decides when the button is enabled and what is
 * sent. Picking another company hides the partner fields, since partnerAvailable then turns false.
 */
import { Button } from "../../ui/buttons/Button";
import { Field } from "../../ui/fields/Field";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import { SwitchAccountController } from "./SwitchAccountController";
import "./accountWindows.css";

/**
 * The checkbox reports through onPartnerEnabledChange instead of bind, because ticking it may also
 * choose the partner.
 */
export default view(SwitchAccountController, (account: SwitchAccountController) => (
  <Window
    title="Switch Account"
    width={450}
    onClose={() => account.close()}
    submitsOnEnter
    buttons={
      <Button look="primary" disabled={!account.enableSwitchButton} onClick={account.switchAccount}>
        Switch Account
      </Button>
    }
  >
    <div className="account-fields">
      <Field
        {...choice}
        label="Your Account"
        emptyText="Select your account"
        items={account.tenants}
        disabled={account.tenants.length <= 1}
        bind={[account, "tenantId"]}
      />
      {account.partnerAvailable && (
        <Field
          type="checkbox"
          boxLabel="Work with Partner"
          value={account.partnerEnabled}
          onChange={account.onPartnerEnabledChange}
        />
      )}
      {account.partnerAvailable && account.partnerEnabled && (
        <Field
          {...choice}
          label="Partner"
          emptyText="Select partner"
          items={account.user.partners}
          bind={[account, "partnerId"]}
        />
      )}
    </div>
  </Window>
));

/**
 * Serves both lists, as partners carry the same tenantId and name as companies.
 */
const choice = {
  type: "combo",
  valueField: "tenantId",
  displayField: "name",
  forceSelection: true,
  editable: false,
} as const;
