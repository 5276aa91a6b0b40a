/*
 * Drives a running Vexo in a browser through sign-in and sign-out, failures while starting, and
 * pages reached by special addresses. One server, held in `vexo`, serves the whole run: each test
 * opens its own browser context, so cookies, storage and routes don't carry over, while changes on
 * the server do. Several tests replace network answers by routes, which must be registered before
 * the page asks for the file concerned. Since the page changes at its own pace, results are
 * awaited by locators or `expect.poll` rather than read once, unless an earlier wait has settled
 * them.
 */
import type { BrowserContext, Page, Route } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { chooseForAccount, openVexo, PASSWORD, signIn, type Vexo } from "./openVexo.ts";

let vexo: Vexo;

beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("signing in shows who is signed in, lives on after a reload, and ends by signing out", async () => {
  const device = await vexo.newDevice();
  const page = await device.newPage();
  // The listeners have to be attached before the first `goto`, or errors of the first load would
  // be missed. The array goes on filling until the last line of the test checks it.
  const failures = watch(page);
  await page.goto("/");
  await page.getByLabel("Email").fill("admin@vexo.example");
  await page.getByLabel("Password").fill("wrong");
  await page.getByLabel("Password").press("Enter");
  await page.getByText("Wrong email or password.").waitFor();
  await page.getByLabel("Password").fill(PASSWORD);
  await page.getByLabel("Password").press("Enter");
  await page.getByText("Fjellheim Outdoor").waitFor();
  // `count()` answers at once instead of waiting, so it is polled until the sign-in window is
  // gone.
  await expect.poll(() => page.getByRole("dialog").count()).toBe(0);

  await page.reload();
  await chooseForAccount(page, "Sign Out");
  await page.getByLabel("Email").waitFor();
  await expect.poll(() => page.getByLabel("Email").inputValue()).toBe("admin@vexo.example");
  expect(failures).toEqual([]);
});

test("whoever signs in before the application has loaded sees that it is on its way", async () => {
  const device = await vexo.newDevice();
  // A route that is neither continued, fulfilled nor aborted leaves its request pending. Keeping
  // the routes here lets the test decide when the script arrives.
  const held: Route[] = [];
  await device.route("**/application-*.js", (route) => void held.push(route));
  const page = await signIn(device);
  const startPicture = page.getByRole("img", { name: "Loading" });
  await startPicture.waitFor();
  // The picture must have been seen before this line, because it may vanish as soon as the script
  // is let through.
  await held[0].continue();
  await page.getByRole("button", { name: "Load Latest" }).waitFor();
  await expect.poll(() => startPicture.count()).toBe(0);
});

// The first column only fills the title. The second is what the network answers when the page asks
// again, where undefined means that no such answer is set up; the third is the message expected.
test.each([
  ["the line breaks", undefined, "No internet connection. Are you online?"],
  ["the network has a page of its own", "<h1>Welcome</h1>", "The network answered in place of the server."],
  [
    "there is a newer version",
    '<div id="splash"></div><script type="module" src="/assets/index-newer.js"></script>',
    "This page belongs to an older version.",
  ],
])("when a part of the application doesn't load because %s, Vexo says so", async (_, answer, message) => {
  const device = await vexo.newDevice();
  // The second route is awaited before the script is aborted, so it is already in place when the
  // page reacts to the failure by asking for `/?_dc=`.
  await device.route("**/application-*.js", async (route) => {
    if (answer)
      await device.route(/\/\?_dc=/, (page) => page.fulfill({ contentType: "text/html", body: answer }));
    await route.abort();
  });
  const page = await device.newPage();
  await page.goto("/");
  await page.getByText(message).waitFor();
  await page.getByText("Vexo could not start").waitFor();
  await page.getByLabel("Email").waitFor({ state: "detached" });
});

test("a tab for which the network has sent a page of its own is whole with the next press", async () => {
  // Requests that a service worker handles can pass by Playwright's routes, so workers are blocked
  // here. The context is made directly and therefore needs its own `baseURL`.
  const device = await vexo.browser.newContext({ baseURL: vexo.address, serviceWorkers: "block" });
  const page = await signIn(device);
  const insights = page.getByRole("tab", { name: "Insights" });
  await insights.waitFor();
  // Registered only after the tab has appeared, so that the start itself gets its real style
  // sheets. The answer is a success with the wrong content, not a failed request.
  await device.route("**/assets/*.css", (route) =>
    route.fulfill({ contentType: "text/html", body: "Welcome" }),
  );
  await insights.click();
  await page.getByText("No internet connection").waitFor();
  await device.unroute("**/assets/*.css");
  await insights.click();
  const report = page.locator("iframe");
  await report.waitFor();
  // An iframe without styles is 300 pixels wide by default, so a width above 1000 shows that its
  // layout has arrived. A missing box gives undefined, which fails the comparison too.
  expect((await report.boundingBox())?.width).toBeGreaterThan(1000);
});

test("a user goes on for another company, or with a partner", async () => {
  const device = await vexo.newDevice();
  const page = await signIn(device);
  await chooseForAccount(page, "Switch Account");
  const choose = page.getByRole("dialog", { name: "Switch Account" });
  await choose.getByLabel("Work with Partner").check();
  // Without `exact`, "Partner" would also match the label "Work with Partner".
  await choose.getByLabel("Partner", { exact: true }).click();
  await page.getByRole("option", { name: "Lotus Garment Works" }).click();
  await choose.getByRole("button", { name: "Switch Account" }).click();
  await page.getByText("You successfully switched to").waitFor();
});

test("all tabs sign out and in together, and can go on writing; what one holds unsaved is asked about", async () => {
  const device = await vexo.newDevice();
  // The awaits in the array run in order: the second tab opens in a context that is already signed
  // in, which is why it waits for "Administration" and not for "Sign In".
  const [page, other] = [await signIn(device), await openPage(device, "Administration")];
  await chooseForAccount(other, "Sign Out");
  // The sign-out came from `other`, yet the password is typed in `page`. The field in `other` must
  // then disappear without any input there.
  await page.getByLabel("Password").fill(PASSWORD);
  await page.getByLabel("Password").press("Enter");
  await other.getByLabel("Password").waitFor({ state: "hidden" });
  await chooseForAccount(page, "My Settings");
  await page.getByRole("dialog", { name: "My User Settings" }).getByRole("textbox").first().fill("Ada");
  await chooseForAccount(other, "Sign Out");
  const question = other.getByRole("dialog", { name: "Discard changes" });
  await question.getByRole("button", { name: "Yes" }).click();
  for (const tab of [page, other]) await tab.getByLabel("Password").waitFor();
  await expect.poll(() => other.getByRole("dialog").count()).toBe(1); // the sign-in window, and no refusal
});

test("going back asks before it leaves", async () => {
  const page = await openPage(await vexo.newDevice());
  // A visible button isn't enough here: going back has to wait until the history entry is marked
  // as loaded.
  await page.waitForFunction(() => history.state?.loaded);
  // The second "No" proves that the question returns after it has been declined once. "Yes" then
  // leads to about:blank, where the new tab stood before `goto`.
  for (const answer of ["No", "No", "Yes"]) {
    await page.evaluate(() => history.back());
    const question = page.getByRole("dialog", { name: "Confirm Exit" });
    await question.getByRole("button", { name: answer }).click();
  }
  await page.waitForURL("about:blank");
});

test("on a phone nothing is cut off", async () => {
  const device = await vexo.newDevice({ width: 390, height: 844 });
  const page = await device.newPage();
  await page.goto("/");
  await page.getByLabel("Email").waitFor();
  await expect.poll(() => cutOff(page)).toEqual([]);
  await page.close();
  expect(await cutOff(await signIn(device))).toEqual([]);
});

test("the address of a reset password opens nothing but the window for a new one", async () => {
  const page = await (await vexo.newDevice()).newPage();
  await page.goto("/?userId=1&token=2&expiry=3");
  await page.getByText("This link is no longer valid.").waitFor();
  await page.getByLabel("Email").fill("designer@vexo.example");
  await page.getByRole("button", { name: "Forgot Password" }).click();
  await page.getByText("We will send an email.").waitFor();
  expect(await vexo.mailTo("designer@vexo.example")).toContain("To set your password");
  await page.getByRole("button", { name: "Sign In" }).click();
  // A string without wildcards must match the whole address, so this passes only once the query
  // with the reset parameters is gone.
  await page.waitForURL(`${vexo.address}/`);
});

test("who sets a password where a colleague is signed in doesn't go on in the colleague's name", async () => {
  const device = await vexo.newDevice();
  // Both tabs belong to one context and share its cookies, so the link is opened in a browser
  // where the colleague's session is alive.
  const colleague = await signIn(device);
  const page = await device.newPage();
  await page.request.get("/api/account/reset/?userName=inspector@vexo.example");
  const mail = await vexo.mailTo("inspector@vexo.example");
  await page.goto(/http\S+/.exec(mail ?? "")?.[0] ?? "");
  const submit = page.getByRole("button", { name: "Submit" });
  await page.getByPlaceholder("Input new password").fill("1234567");
  await page.getByRole("checkbox", { name: "I agree" }).check();
  // The box is already ticked, so it is the password of seven characters that keeps the button
  // disabled.
  await expect.poll(() => submit.isDisabled()).toBe(true);
  await page.getByPlaceholder("Input new password").fill(PASSWORD);
  await submit.click();
  await page.waitForURL(`${vexo.address}/`);
  for (const each of [page, colleague]) await each.getByLabel("Password").waitFor();
  expect(await page.getByLabel("Email").inputValue()).toBe("inspector@vexo.example");
});

// The columns are the address the visitor came from, whether the token request succeeds, and where
// the browser must end. In the first row `return_to=[^&]+$` also checks the encoding: a bare
// `&b=2` would break the match. The third row's host isn't the configured help desk, so the
// support address is expected.
test.each([
  [
    "https://help.example/tickets?a=1&b=2",
    true,
    /^https:\/\/help.example\/access\/jwt\?jwt=[^&]+&return_to=[^&]+$/,
  ],
  ["https://help.example/tickets", false, /^https:\/\/help.example\/tickets$/],
  ["https://evil.example/", false, /^https:\/\/support.example\/$/],
])("the help desk's visitor from %s is signed in (%s) and sent on to %s", async (from, succeeds, to) => {
  const device = await vexo.newDevice();
  const settings = { helpDeskUrl: "https://help.example", supportUrl: "https://support.example/" };
  await device.route("**/settings.js", (route) =>
    route.fulfill({ contentType: "text/javascript", body: `vexoSettings = ${JSON.stringify(settings)}` }),
  );
  // Answers every https address with an empty body, so the help desk needn't exist and the
  // navigation can still be observed.
  await device.route(/^https:/, (route) => route.fulfill({ body: "" }));
  if (!succeeds) await vexo.order({ path: "account/zendesk/jwt", status: 500 });
  const page = await device.newPage();
  await page.goto(`/?zendesk-sso&return_to=${encodeURIComponent(from)}`);
  await page.getByLabel("Email").fill("admin@vexo.example");
  await expect.poll(() => page.getByRole("button", { name: "Close" }).count()).toBe(0);
  await page.getByLabel("Password").fill(PASSWORD);
  await page.getByLabel("Password").press("Enter");
  await page.waitForURL(to);
});

test("a browser that is too old is told so", async () => {
  // Only the user agent string claims to be old; the browser keeps its real abilities.
  const userAgent = "Mozilla/5.0 (X11; Linux x86_64; rv:60.0) Gecko/20100101 Firefox/60.0";
  const device = await vexo.browser.newContext({ userAgent, baseURL: vexo.address });
  const page = await device.newPage();
  await page.goto("/");
  await page.getByRole("dialog", { name: "Sorry, this browser is not supported" }).waitFor();
  await expect.poll(() => page.getByRole("button").count()).toBe(0);
});

test("whoever opens Vexo by http from another machine is told what it needs", async () => {
  const device = await vexo.newDevice();
  // Fetches each request from the local server and returns the answer under the other host name.
  // Browsers don't count plain http from such a host as a secure context, unlike localhost.
  await device.route("http://vexo.lan/**", async (route) => {
    const url = route.request().url().replace("http://vexo.lan", vexo.address);
    await route.fulfill({ response: await route.fetch({ url }) });
  });
  const page = await device.newPage();
  await page.goto("http://vexo.lan/");
  await page.getByRole("dialog", { name: "Vexo needs https" }).waitFor();
});

test("the page runs no script but the application's own", async () => {
  const page = await openPage(await vexo.newDevice());
  const ran = await page.evaluate(async () => {
    const script = document.createElement("script");
    script.textContent = "document.title = 'inline'";
    document.head.append(script);
    // The browser's test tools may evaluate, but what runs later is on its own.
    return new Promise((resolve) => {
      // The result tells the cases apart: "evaluated" if `new Function` was allowed, "inline" if
      // the appended script ran and evaluation was refused, and "Vexo" if both were refused.
      setTimeout(() => {
        try {
          resolve(new Function("return 'evaluated'")());
        } catch {
          resolve(document.title);
        }
      });
    });
  });
  expect(ran).toBe("Vexo");
});

/**
 * Opens the start page without signing in. The named button is the sign of readiness, so a device
 * that is already signed in needs another name than the default.
 */
async function openPage(device: BrowserContext, button = "Sign In"): Promise<Page> {
  const page = await device.newPage();
  await page.goto("/");
  await page.getByRole("button", { name: button, exact: true }).waitFor();
  return page;
}

/** Script errors, and what the security policy has refused. */
function watch(page: Page): string[] {
  const failures: string[] = [];
  page.on("pageerror", (error) => failures.push(error.message));
  page.on("console", (message) => {
    // Refusals by the policy arrive as console messages, not as page errors; other console output
    // is ignored.
    if (message.text().includes("Content Security Policy")) failures.push(message.text());
  });
  return failures;
}

/** The texts and controls that reach beyond the screen's sides. */
function cutOff(page: Page): Promise<string[]> {
  return page.evaluate(() =>
    [...document.querySelectorAll("h1, h2, p, dd, img, button, input")]
      .filter((element) => {
        const { left, right, width } = element.getBoundingClientRect();
        // Elements without width are hidden and don't count. On a screen 390 wide, a right edge at
        // 390 passes and one at 391 is reported.
        return width > 0 && (left < 0 || right > window.innerWidth);
      })
      .map((element) => element.outerHTML),
  );
}
