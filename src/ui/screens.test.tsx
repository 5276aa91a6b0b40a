/*
 * Tests how screens open, answer, close, come back and fail, in a real browser. Before each test a
 * new Viewport becomes the root controller and a portal is drawn beneath it, so windows hang
 * either under the portal, by its button, or under the viewport, by a bare open(). A promise from
 * open() settles only when its window is gone, which is why tests hold on to it and await it after
 * closing.
 */
import { observable } from "mobx";
import { observer } from "mobx-react-lite";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { handleErrorsWith } from "../base/events/raise";
import { Cards } from "./layouts/Cards";
import { type Directory, open, openFrom, Screen, ViewController, view } from "./screens";
import type { Inputs } from "./screens/directory";
import { draw } from "./testing/draw";
import { Window } from "./windows/Window";

/**
 * Holds the one inherited value, isOnline, at the top of the parent chain, where inherited and
 * setInherited find it from any screen below.
 */
class Viewport extends ViewController {
  override readonly model = new (class {
    @observable accessor isOnline = true;
  })();
}

/** Asks before it closes, and is kept for the next time. */
class SwitchAccountController extends ViewController {
  @observable accessor search = "";
  mayLeave = true;

  /**
   * Only close() asks this; end() passes it by.
   */
  override async mayClose(): Promise<boolean> {
    return this.mayLeave;
  }
}
/**
 * Records each controller that the view makes, so that tests can reach the instance and count how
 * often one was made.
 */
const created = vi.fn();
const SwitchAccount = view(
  class extends SwitchAccountController {
    constructor(...given: ConstructorParameters<typeof SwitchAccountController>) {
      super(...given);
      created(this);
    }
  },
  (account: SwitchAccountController) => (
    <Window title="Switch Account" onClose={() => account.close()}>
      <input
        aria-label="Search"
        value={account.search}
        onChange={({ target }) => {
          account.search = target.value;
        }}
      />
    </Window>
  ),
  { keep: true },
);

class LoginController extends ViewController<undefined, boolean> {}
const Login = view(LoginController, (login: LoginController) => (
  <Window title="Sign In" onClose={() => login.close(false)}>
    <button type="button" onClick={() => login.close(true)}>
      Enter
    </button>
  </Window>
));

class PortalController extends ViewController<Inputs<"portal">> {
  @observable accessor answers: unknown[] = [];
  /**
   * Waits until the window is gone, so answers are listed in the order in which the windows close.
   */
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
  "vexo-switch-account": async () => ({ default: SwitchAccount }),
  portal: async () => ({ default: Portal }),
};

let viewport: Viewport;

beforeEach(() => {
  viewport = new Viewport(undefined);
  openFrom(screens, viewport);
  draw(<Screen alias="portal" inputs={{}} parent={viewport} />);
});

afterEach(() => {
  // Ending the root ends the controllers beneath it through their parents' signals. A kept window
  // that is merely hidden ends as well, and an ended one isn't reopened by the next test.
  viewport.end();
  created.mockReset();
});

test("a screen inside another opens a window and gets its answer", async () => {
  await page.getByRole("button", { name: "Sign in" }).click();
  await page.getByRole("button", { name: "Enter" }).click();
  // An output element has the role "status".
  await expect.element(page.getByRole("status").last()).toHaveTextContent("true");
  await page.getByRole("button", { name: "Sign in" }).click();
  await userEvent.keyboard("{Escape}");
  // Escape goes through the window's onClose, which answers false, so the list grows from "true"
  // to "true,false".
  await expect.element(page.getByRole("status").last()).toHaveTextContent("true,false");
});

test("a button that is pressed twice opens its window once", async () => {
  const signIn = page.getByRole("button", { name: "Sign in" });
  await expect.element(signIn).toBeVisible();
  // Clicks the element directly, because both presses must fall in the same turn. The second then
  // finds the first still in the list of loading screens, with the same alias and parent, and
  // opens nothing.
  const press = () => (signIn.element() as HTMLElement).click();
  press();
  press();
  await expect.element(page.getByRole("dialog")).toBeVisible();
  expect(page.getByRole("dialog").elements()).toHaveLength(1);
});

test("a screen reads and sets what the screens around it hold", async () => {
  await expect.element(page.getByText("online")).toBeVisible();
  // Neither controller is drawn. The search climbs from the login past this second portal to the
  // viewport, whose value the drawn portal reads too.
  const login = new LoginController(undefined, new PortalController({}, viewport));
  login.setInherited("isOnline", false);
  await expect.element(page.getByText("offline")).toBeVisible();
  // @ts-expect-error no screen holds such a value
  expect(() => login.setInherited("isOnlin", true)).toThrow("isOnlin");
});

test("a kept window can refuse to close, and comes back as it was left", async () => {
  const dialog = page.getByRole("dialog", { name: "Switch Account" });
  let closed = open("vexo-switch-account", undefined);
  await page.getByLabelText("Search").fill("Acme");
  const account: SwitchAccountController = created.mock.lastCall?.[0];
  account.mayLeave = false;
  // The refusal leaves the window open and the promise in "closed" pending.
  await account.close();
  await expect.element(dialog).toBeVisible();

  account.mayLeave = true;
  await account.close();
  // Hiding is enough to settle the promise: the controller is kept and hasn't ended.
  await closed;
  await expect.element(dialog).not.toBeInTheDocument();

  // The same view and the same parent lead back to the hidden window. Its controller still holds
  // "Acme", and no second one is made.
  closed = open("vexo-switch-account", undefined);
  await expect.element(page.getByLabelText("Search")).toHaveValue("Acme");
  expect(created).toHaveBeenCalledOnce();
  account.mayLeave = false;
  // Ends even a kept screen that refuses to close.
  account.end();
  await closed;
  await expect.element(dialog).not.toBeInTheDocument();
});

test("a screen that isn't listed, can't be drawn or has lost its opener opens nothing", async () => {
  const report = vi.fn();
  // Returns the handler that was set before, which is put back at the end.
  const before = handleErrorsWith(report);
  await open("account-setpassword", undefined);
  expect(report.mock.lastCall?.[0].msg).toContain("account-setpassword");

  const opener = new PortalController({}, viewport);
  const opened = opener.open("vexo-login");
  // The opener ends while the code is still being loaded, so openScreen gives up before it makes a
  // controller.
  opener.end();
  expect(await opened).toBeUndefined();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  handleErrorsWith(before);
});

test("a screen whose code didn't come is asked for again with the next press, or when it is shown again", async () => {
  // Swallows the reports of the two loads that fail on purpose.
  const before = handleErrorsWith(() => undefined);
  const load = vi.fn(async () => ({ default: Portal }));
  openFrom({ portal: load }, viewport);
  const cards = observable({ active: "tasks" });
  const Tabs = observer(() => {
    const content = <Screen alias="portal" inputs={{}} parent={viewport} />;
    return <Cards active={cards.active} cards={[{ id: "tasks", content }]} />;
  });
  // Makes just the next load fail; later ones give the portal again.
  const lose = () => load.mockRejectedValueOnce(new Error("no line"));
  const attempts = (count: number) => vi.waitFor(() => expect(load).toHaveBeenCalledTimes(count));

  lose();
  draw(<Tabs />);
  await attempts(1);
  lose();
  await userEvent.click(document.body);
  await attempts(2);
  cards.active = "other";
  await userEvent.click(document.body);
  // No failure is queued now, so the third load succeeds. The press after it must not load again:
  // the count stays at 3.
  cards.active = "tasks";
  await expect.element(page.getByText("online")).toBeVisible();
  await userEvent.click(document.body);
  expect(load).toHaveBeenCalledTimes(3);
  handleErrorsWith(before);
});

test("a masked window can't be closed by Escape", async () => {
  const closed = open("vexo-switch-account", undefined);
  await expect.element(page.getByRole("dialog")).toBeVisible();
  const account: SwitchAccountController = created.mock.lastCall?.[0];
  // Two masks lie on top of each other, and the later one's text shows. Each setLoading(false)
  // takes one away, so "Switching..." comes back before the window is free.
  await Promise.all([account.setLoading("Switching..."), account.setLoading()]);
  await expect.element(page.getByText("Loading...")).toBeVisible();
  account.setLoading(false);
  await expect.element(page.getByText("Switching...")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  // One mask is still there, so Escape must have done nothing.
  expect(account.hidden).toBe(false);
  account.setLoading(false);
  await expect.element(page.getByText("Switching...")).not.toBeInTheDocument();
  await userEvent.keyboard("{Escape}");
  await closed;
});
