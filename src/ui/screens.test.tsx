import { observable } from "mobx";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { AppThemeProvider } from "./AppThemeProvider";
import { type Directory, openFrom, Screen, ViewController, view, Windows } from "./screens";
import { appTheme } from "./theme";
import { Window } from "./windows/Window";

class Viewport extends ViewController {
  override readonly model = new (class {
    @observable accessor isOnline = true;
  })();
}

class LoginController extends ViewController<undefined, boolean> {}
const Login = view(LoginController, (login: LoginController) => (
  <Window title="Sign In" onClose={() => login.close(false)}>
    <button type="button" onClick={() => login.close(true)}>
      Enter
    </button>
  </Window>
));

class PortalController extends ViewController<{ focusedForm?: unknown }> {
  @observable accessor answers: unknown[] = [];
  signIn = async () => {
    this.answers.push(await this.open("vexo-login"));
  };
}
const Portal = view(PortalController, (portal: PortalController) => (
  <main>
    <button type="button" onClick={portal.signIn}>
      Sign in
    </button>
    <output>{portal.answers.join()}</output>
    <p>{portal.inherited("isOnline") ? "online" : "offline"}</p>
  </main>
));

const screens: Directory = {
  "vexo-login": async () => ({ default: Login }),
  portal: async () => ({ default: Portal }),
};

let root: Root;
let viewport: Viewport;

beforeEach(() => {
  viewport = new Viewport(undefined);
  openFrom(screens, viewport);
  root = createRoot(document.body.appendChild(document.createElement("div")));
  root.render(
    <AppThemeProvider theme={appTheme}>
      <Screen alias="portal" inputs={{}} parent={viewport} />
      <Windows />
    </AppThemeProvider>,
  );
});

afterEach(() => {
  root.unmount();
  document.body.replaceChildren();
});

test("a screen inside another opens a window and gets its answer", async () => {
  await page.getByRole("button", { name: "Sign in" }).click();
  await page.getByRole("button", { name: "Enter" }).click();
  await expect.element(page.getByRole("status").last()).toHaveTextContent("true");
  await page.getByRole("button", { name: "Sign in" }).click();
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("status").last()).toHaveTextContent("true,false");
});
