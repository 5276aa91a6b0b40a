/*
 * Shows the window for setting a new password in one of two forms, depending on the controller's
 * refusal. While there is none, it asks for a password and for consent, and Submit stays disabled
 * until maySubmit holds. Once the token check has stored a reason, the same window shows that
 * reason with an email field, and its buttons lead to the sign-in or have a new link mailed. The
 * fields write straight into the controller, so nothing is kept here.
 */
import Link from "@mui/material/Link";
import { observer } from "mobx-react-lite";
import { Button } from "../../ui/buttons/Button";
import { Field } from "../../ui/fields/Field";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import { deployment } from "../settings/deployment";
import { LONGEST, SetPasswordController, SHORTEST } from "./SetPasswordController";
import "./accountWindows.css";

export default view(SetPasswordController, (window: SetPasswordController) => {
  // The check starts in the controller's constructor and answers later, so the password form shows
  // first and may give way to the other.
  const { refusal } = window;
  return (
    <Window
      title="Create New Password"
      width={320}
      onClose={() => window.close()}
      submitsOnEnter
      buttons={
        refusal ? (
          <>
            <Button onClick={() => window.close()}>Sign In</Button>
            <Button look="primary" disabled={window.isBusy} onClick={window.resetPassword}>
              Forgot Password
            </Button>
          </>
        ) : (
          <Button look="primary" disabled={!window.maySubmit} onClick={window.submit}>
            Submit
          </Button>
        )
      }
    >
      <div className="account-fields">
        {refusal ? <NewLink window={window} reason={refusal} /> : <NewPassword window={window} />}
      </div>
    </Window>
  );
});

/**
 * The limits on the field are a help for typing; maySubmit tests the same ones, so 7 characters
 * keep Submit disabled and 8 or 64 pass.
 */
const NewPassword = observer(({ window }: { window: SetPasswordController }) => (
  <>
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
          // The box shows what agrees holds, so without this write a click would not tick it.
          window.agrees = target.checked;
        }}
      />
      <span>
        I agree to the <Terms />
      </span>
    </label>
  </>
));

/**
 * The address starts empty when the token is refused at opening. It is trimmed and tested on the
 * click, before a link is asked for.
 */
const NewLink = observer(({ window, reason }: { window: SetPasswordController; reason: string }) => (
  <>
    <p role="alert">{reason}</p>
    <Field
      type="textfield"
      label="Email"
      emptyText="Input your Email"
      inputType="email"
      autoComplete="username"
      autoFocus
      checkChangeBuffer={0}
      bind={[window, "userName"]}
    />
  </>
));

function Terms() {
  const title = "Terms and Conditions";
  // Without an address, the name stands as plain text, so the sentence around it still reads
  // whole.
  if (!deployment.termsUrl) return title;
  return (
    <Link href={deployment.termsUrl} target="_blank" rel="noopener">
      {title}
    </Link>
  );
}
