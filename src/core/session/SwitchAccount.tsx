import { Checkbox, FormControlLabel, MenuItem, Stack, TextField } from "@mui/material";
import { Button } from "../../ui/buttons/Button";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import type { AccountChoice } from "./CurrentUser";
import { SwitchAccountController } from "./SwitchAccountController";

export default view(SwitchAccountController, (account: SwitchAccountController) => (
  <Window
    title="Switch Account"
    width={450}
    onClose={() => account.close()}
    buttons={
      <Button
        look="vexo-button-contained-primary"
        disabled={!account.enableSwitchButton}
        onClick={account.switchAccount}
      >
        Switch Account
      </Button>
    }
  >
    <Stack spacing={2} sx={{ pt: 1 }}>
      <Choice
        label="Your Account"
        placeholder="Select your account"
        choices={account.tenants}
        disabled={account.tenants.length <= 1}
        value={account.tenantId}
        onChange={(tenantId) => {
          account.tenantId = tenantId;
        }}
      />
      {account.partnerAvailable && (
        <FormControlLabel
          label="Work with Partner"
          control={
            <Checkbox
              checked={account.partnerEnabled}
              onChange={(_, checked) => account.onPartnerEnabledChange(checked)}
            />
          }
        />
      )}
      {account.partnerAvailable && account.partnerEnabled && (
        <Choice
          label="Partner"
          placeholder="Select partner"
          choices={account.user.partners}
          value={account.partnerId}
          onChange={(partnerId) => {
            account.partnerId = partnerId;
          }}
        />
      )}
    </Stack>
  </Window>
));

interface ChoiceProps {
  label: string;
  placeholder: string;
  choices: readonly AccountChoice[];
  disabled?: boolean;
  value: string;
  onChange: (tenantId: string) => void;
}

function Choice({ label, placeholder, choices, disabled, value, onChange }: ChoiceProps) {
  return (
    <TextField
      select
      fullWidth
      label={label}
      placeholder={placeholder}
      disabled={disabled}
      value={value}
      onChange={({ target }) => onChange(target.value)}
    >
      {choices.map(({ tenantId, name }) => (
        <MenuItem key={tenantId} value={tenantId}>
          {name}
        </MenuItem>
      ))}
    </TextField>
  );
}
