/*
 * Drives the embedded layer in a real browser through its export table, the way a host page does:
 * it takes services, functions and components by name, calls them, and reads the effects back
 * through the store's selectors or the page. The store, `localStorage` and the `app` service are
 * shared by all the tests, so the first two are emptied after each one.
 */
import type { ComponentType } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { draw } from "../ui/testing/draw";
import type { AppService } from "./AppService";
import { embeddedLayer } from "./embeddedLayer";
import { service } from "./services";
import { LocalStorageService } from "./services/LocalStorageService";
import { selectCurrentUser, selectIsSignedIn, selectTemplates } from "./store/selectors";
import { resetStore, store, subscribeToSelector } from "./store/store";

const app = embeddedLayer.get("app") as AppService;

afterEach(() => {
  localStorage.clear();
  resetStore();
});

test("the main layer gets the services that the pages use, and nothing for an unknown name", () => {
  // Importing the module is what sets the global, so no call has to come before this.
  expect(globalThis.Vexo).toBe(embeddedLayer);
  expect(app.getTemplateService()).toBe(service("ITemplateService"));
  expect(app.getAuthADService().getSignInClient()).toBeUndefined();
  expect(embeddedLayer.get("VexoNothing")).toBeUndefined();
});

test("the stored user is known at start; a signed-out or unreadable one is not signed in", () => {
  const users = app.getCurrentUserService();
  // The timeout lies far in the future, so the user counts as signed in whenever the test runs.
  localStorage.setItem("User-1", JSON.stringify({ id: 1, tenantId: "t1", timeout: "2999-01-01T00:00:00Z" }));
  users.ensureUserIsLoaded();
  expect([selectCurrentUser(store)?.tenantId, selectIsSignedIn(store)]).toEqual(["t1", true]);
  users.setUser({ tenantId: "t1", timeout: 0 });
  expect(selectIsSignedIn(store)).toBe(false);
  // Cut-off JSON must not throw here, and must also clear the user that was set just before.
  localStorage.setItem("User-1", '{"id":1,');
  users.loadUserFromLocalStorage();
  expect(selectCurrentUser(store)).toBeUndefined();
});

test("pushed templates and documents replace those of the same id", async () => {
  const templates = app.getTemplateService();
  const heard = vi.fn();
  // The selector builds a new array on each run, so the listener can stay quiet about an unchanged
  // list only if contents are compared, not references.
  const stop = subscribeToSelector((state) => selectTemplates(state).map(({ name }) => name), heard);
  templates.setTemplates([{ id: "x", templateId: "1", name: "Audit" }]);
  templates.updateTemplate({ id: "y", templateId: "2", name: "Inspection" });
  templates.updateTemplate({ id: "y", templateId: "2", name: "Inspection" });
  // The name differs from the stored one, so the match can't rest on the whole record.
  templates.removeTemplate({ id: "x", templateId: "1", name: "" });
  stop();
  // Each call has one argument, so `flat` leaves a list of name lists. It starts with the empty
  // list from before the first push, and the repeated update of "y" adds no entry.
  expect(heard.mock.calls.flat()).toEqual([[], ["Audit"], ["Audit", "Inspection"], ["Inspection"]]);

  const forms = app.getLocalFormService();
  await forms.setForms([{ formId: "a", templateId: "1", title: "A" }]);
  forms.addForms([{ formId: "b", templateId: "1" }]);
  forms.updateForm({ formId: "a", templateId: "1", title: "B" });
  forms.removeForms(["b"]);
  expect(store.localForms.state.forms).toEqual({ a: { formId: "a", templateId: "1", title: "B" } });
});

test("an exported button downloads the server's CSV under its name, and Excel can read its letters", async () => {
  const headers = { "Content-Disposition": 'attachment; filename="users.csv"', "Content-Type": "text/csv" };
  // Only the CSV address gets the file; other requests, such as one for a token, get a short text.
  vi.stubGlobal(
    "fetch",
    async (url: string) => new Response(url.endsWith("/users/csv") ? "\ufeffBöhm" : "token", { headers }),
  );
  // This spy still calls the real function and merely records the blob. The one on `click`
  // replaces it, so that the browser starts no download.
  const files = vi.spyOn(URL, "createObjectURL");
  const saved = vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(() => {});
  store.currentUser.setUser({ timeout: "2999-01-01T00:00:00Z" });
  const Export = (await embeddedLayer.get("VexoExportUsersAsCSVButton")) as ComponentType;
  draw(<Export />);
  await page.getByRole("button", { name: "Download CSV" }).click();
  // The click returns before the requests are done, so the link has to be waited for. `contexts`
  // holds the `this` of each call, here the link element.
  await expect.poll(() => saved.mock.contexts).toMatchObject([{ download: "users.csv" }]);
  const bytes = new Uint8Array(await (files.mock.calls[0][0] as Blob).arrayBuffer());
  // By default `TextDecoder` drops a leading byte order mark, and the test couldn't tell whether
  // the file has one. Excel needs it to read the "ö" as UTF-8.
  expect(new TextDecoder("utf-8", { ignoreBOM: true }).decode(bytes)).toBe("\ufeffBöhm");
  vi.unstubAllGlobals();
});

test("applying the theme again adds no style sheet", () => {
  const apply = embeddedLayer.get("applyThemeToPage") as () => void;
  apply();
  // Counted after the first call, so only what the second one adds can fail the test.
  const sheets = document.adoptedStyleSheets.length;
  apply();
  expect(document.adoptedStyleSheets).toHaveLength(sheets);
  const value = (name: string) => getComputedStyle(document.documentElement).getPropertyValue(name).trim();
  expect([value("--palette-text-primary"), value("--typography-font-weight-regular")]).toEqual([
    "#192434",
    "400",
  ]);
});

test("storage reads records as records and texts as texts", () => {
  const storage = new LocalStorageService();
  storage.setItem("list", [1]);
  storage.setItem("text", "plain");
  // A stored null reads back like a key that was never set.
  storage.setItem("none", null);
  expect(["list", "text", "none", "missing"].map((key) => storage.getItem(key))).toEqual([
    [1],
    "plain",
    undefined,
    undefined,
  ]);
});
