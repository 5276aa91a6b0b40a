/*
 * Draws the sign-in window and turns clicks and keys into calls on its LoginController, which
 * holds what is typed, checks it and asks the session to sign in. The fields show the controller's
 * values and report changes back to it, so a refusal shows up here as soon as the controller notes
 * it. The password part gives way once an account turns out to need Microsoft, and the key handler
 * allows for its absence.
 */
import Divider from "@mui/material/Divider";
import Link from "@mui/material/Link";
import Typography from "@mui/material/Typography";
import type { KeyboardEvent } from "react";
import { Button } from "../../ui/buttons/Button";
import { Field } from "../../ui/fields/textFields";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import { BrandLogo } from "../settings/BrandLogo";
import { Info } from "../settings/Info";
import { LoginController } from "./LoginController";
import "./login.css";

const MICROSOFT_GLYPH = "microsoft";
/**
 * On phones a focused field would bring up the on-screen keyboard, so neither field takes the
 * focus there. Elsewhere it goes to the email, or to the password when the name is already known.
 */
const hasKeyboard = Info.os !== "Android" && Info.os !== "iOS";

/**
 * Closing answers false: nobody has signed in. Where the controller isn't closable, both ways out
 * are missing, the window's own and the offline link.
 */
export default view(LoginController, (login: LoginController) => (
  <Window
    fullScreen
    className="login"
    title={<BrandLogo className="login-logo" />}
    onClose={login.isClosable ? () => login.close(false) : undefined}
  >
    <div className="login-picture" aria-hidden />
    <form
      className="login-form"
      noValidate
      onKeyDown={(event) => onKeyDown(event, login)}
      onSubmit={(event) => {
        // Otherwise the browser would send the form itself and load the page anew.
        event.preventDefault();
        // With noValidate the browser checks nothing; login() marks what is missing or malformed
        // and then sends no request.
        void login.login();
      }}
    >
      <Typography variant="h2" component="h1">
        Welcome Back.
      </Typography>
      <Typography color="textSecondary">Please login to your account.</Typography>
      <Field
        type="textfield"
        label="Email"
        emptyText="Input your Email"
        inputType="email"
        name="username"
        autoComplete="username"
        autoFocus={hasKeyboard && !login.userName}
        checkChangeBuffer={0}
        validateOnFocusLeave={false}
        value={login.userName}
        activeErrors={login.userNameErrors}
        onChange={login.onUserNameChange}
      />
      {!login.ADOnly && <PasswordSignIn login={login} />}

      {!login.ADOnly && <Divider>OR</Divider>}
      <Button size="large" glyph={MICROSOFT_GLYPH} onClick={login.loginAD}>
        Sign In With Microsoft
      </Button>

      {login.isClosable && (
        <Link component="button" type="button" color="primary.dark" onClick={() => login.close(false)}>
          Work offline
        </Link>
      )}
    </form>
  </Window>
));

function PasswordSignIn({ login }: { login: LoginController }) {
  return (
    <>
      <Field
        type="textfield"
        label="Password"
        emptyText="Input your Password"
        inputType="password"
        name="password"
        autoComplete="current-password"
        autoFocus={hasKeyboard && login.userName !== ""}
        checkChangeBuffer={0}
        validateOnFocusLeave={false}
        value={login.password}
        activeErrors={login.passwordErrors}
        onChange={login.onPasswordChange}
      />
      <Button type="submit" size="large" look="primary">
        Sign In
      </Button>
      <Link
        component="button"
        type="button"
        color="primary.dark"
        className={login.isRefused ? "login-forgotten highlighted" : "login-forgotten"}
        onClick={login.resetPassword}
      >
        Forgot Password
      </Link>
    </>
  );
}

/** Enter in the email goes on to the password, as Tab does; Tab in the password signs in, as Enter does. */
function onKeyDown(event: KeyboardEvent<HTMLFormElement>, login: LoginController): void {
  const input = event.target as HTMLInputElement;
  // Null while ADOnly hides the password part; Enter in the email is then left to the browser.
  const password = event.currentTarget.querySelector<HTMLElement>("[name=password]");
  if (event.key === "Enter" && input.name === "username" && password) {
    event.preventDefault();
    password.focus();
  }
  // Shift+Tab still goes back, and Tab in an empty password moves on as usual, so the links and
  // buttons below stay within reach of the keyboard.
  if (event.key === "Tab" && !event.shiftKey && input === password && input.value) {
    event.preventDefault();
    // Has to come before login(), which reads the controller's password at once.
    input.blur(); // what was typed last counts
    void login.login();
  }
}
