import { Checkbox, FormControlLabel, Link, Stack, TextField } from "@mui/material";
import { Button } from "../../ui/buttons/Button";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import { deployment } from "../deployment";
import { SetPasswordController } from "./SetPasswordController";

export default view(SetPasswordController, (window: SetPasswordController) => (
  <Window
    title="Create New Password"
    width={320}
    onClose={() => window.close()}
    buttons={
      <Button look="vexo-button-contained-primary" disabled={!window.maySubmit} onClick={window.submit}>
        Submit
      </Button>
    }
  >
    <Stack spacing={1} sx={{ pt: 1 }}>
      <TextField
        fullWidth
        label="New password"
        placeholder="Input new password"
        type="password"
        autoComplete="new-password"
        value={window.password}
        error={Boolean(window.password) && !window.isPasswordValid}
        helperText="8 to 64 characters"
        onChange={({ target }) => {
          window.password = target.value;
        }}
        slotProps={{ htmlInput: { "data-autofocus": "" } }}
      />
      <FormControlLabel
        control={
          <Checkbox
            checked={window.agrees}
            onChange={(_, checked) => {
              window.agrees = checked;
            }}
          />
        }
        label={
          <>
            I agree to the{" "}
            {deployment.termsUrl ? (
              <Link href={deployment.termsUrl} target="_blank" rel="noopener">
                Terms and Conditions
              </Link>
            ) : (
              "Terms and Conditions"
            )}
          </>
        }
      />
    </Stack>
  </Window>
));
