import Link from "@mui/material/Link";
import { Button } from "../../ui/buttons/Button";
import { Field } from "../../ui/fields/Field";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import { deployment } from "../settings/deployment";
import { LONGEST, SetPasswordController, SHORTEST } from "./SetPasswordController";
import "./accountWindows.css";

export default view(SetPasswordController, (window: SetPasswordController) => (
  <Window
    title="Create New Password"
    width={320}
    onClose={() => window.close()}
    submitsOnEnter
    buttons={
      <Button look="primary" disabled={!window.maySubmit} onClick={window.submit}>
        Submit
      </Button>
    }
  >
    <div className="account-fields">
      <Field
        type="textfield"
        label={`New password (${SHORTEST} to ${LONGEST} characters)`}
        emptyText="Input new password"
        inputType="password"
        autoComplete="new-password"
        autoFocus
        minLength={SHORTEST}
        maxLength={LONGEST}
        checkChangeBuffer={0}
        bind={[window, "password"]}
      />
      <label className="check-box">
        <input
          type="checkbox"
          checked={window.agrees}
          onChange={({ target }) => {
            window.agrees = target.checked;
          }}
        />
        <span>
          I agree to the <Terms />
        </span>
      </label>
    </div>
  </Window>
));

function Terms() {
  const title = "Terms and Conditions";
  if (!deployment.termsUrl) return title;
  return (
    <Link href={deployment.termsUrl} target="_blank" rel="noopener">
      {title}
    </Link>
  );
}
