import { Divider, Link, TextField, Typography } from "@mui/material";
import type { KeyboardEvent } from "react";
import { Button } from "../../ui/buttons/Button";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import { BrandLogo } from "../BrandLogo";
import { deployment } from "../deployment";
import { Info } from "../Info";
import { LoginController } from "./LoginController";
import "./login.css";

const microsoftGlyph = 0xf3ca;
const hasKeyboard = Info.os !== "Android" && Info.os !== "iOS";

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
      onSubmit={(event) => {
        event.preventDefault();
        void login.login();
      }}
    >
      <Typography variant="h2" component="h1">
        Welcome Back.
      </Typography>
      <Typography color="textSecondary">Please login to your account.</Typography>
      <UserName login={login} />
      {!login.ADOnly && (
        <>
          <Password login={login} />
          <Button type="submit" size="large" look="vexo-button-contained-primary">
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
      )}
      {deployment.microsoftClientId && (
        <>
          {!login.ADOnly && <Divider>OR</Divider>}
          <Button size="large" glyph={microsoftGlyph} onClick={login.loginAD}>
            Sign In With Microsoft
          </Button>
        </>
      )}
      {login.isClosable && (
        <Link component="button" type="button" color="primary.dark" onClick={() => login.close(false)}>
          Work offline
        </Link>
      )}
    </form>
  </Window>
));

function UserName({ login }: { login: LoginController }) {
  return (
    <TextField
      label="Email"
      placeholder="Input your Email"
      type="email"
      name="username"
      autoComplete="username"
      value={login.userName}
      error={Boolean(login.userNameError) || login.isRefused}
      helperText={login.userNameError}
      onChange={({ target }) => login.onUserNameChange(target.value)}
      onKeyDown={toPassword}
      slotProps={{ htmlInput: { "data-autofocus": hasKeyboard && !login.userName ? "" : undefined } }}
    />
  );
}

function Password({ login }: { login: LoginController }) {
  return (
    <TextField
      label="Password"
      placeholder="Input your Password"
      type="password"
      name="password"
      autoComplete="current-password"
      value={login.password}
      error={Boolean(login.passwordError)}
      helperText={login.passwordError}
      onChange={({ target }) => login.onPasswordChange(target.value)}
      onKeyDown={(event) => {
        if (event.key === "Tab" && !event.shiftKey && login.password) void login.login();
      }}
      slotProps={{ htmlInput: { "data-autofocus": hasKeyboard && login.userName ? "" : undefined } }}
    />
  );
}

/** Enter goes on to the password, as Tab does; with Microsoft only, there is none. */
function toPassword(event: KeyboardEvent<HTMLElement>): void {
  const password = event.currentTarget.closest("form")?.querySelector<HTMLElement>("[name=password]");
  if (event.key !== "Enter" || !password) return;
  event.preventDefault();
  password.focus();
}
