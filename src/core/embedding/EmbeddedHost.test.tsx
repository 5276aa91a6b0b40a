/*
 * Draws hosts before the embedded layer is there, then loads a small layer made of `exports` and
 * watches the hosts fill. The first test uses the shared ZaduVoz, which can be loaded only once;
 * the failing load therefore gets a loader of its own.
 */
import { observable } from "mobx";
import { observer } from "mobx-react-lite";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { handleErrorsWith } from "../../base/events/raise";
import { draw } from "../../ui/testing/draw";
import { EmbeddedHost } from "./EmbeddedHost";
import { EmbeddedLayerLoader, ZaduVoz } from "./ZaduVoz";

/**
 * Makes the two names valid for `componentName` and gives their props a type.
 */
declare module "./EmbeddedLayer" {
  interface EmbeddedComponents {
    VexoExample: { title: string; onClick: () => void };
    VexoNothing: object;
  }
}

const exports: Record<string, unknown> = {
  EventName: { triggerGhostMessage: "triggerGhostMessage" },
  // `own` has no `main`, so reading it as a colour would throw: only names in accentNames may be
  // looked up.
  getTheme: () => ({ palette: { accent: { red: { main: "#ff0000" }, lime: { main: "#00ff00" }, own: {} } } }),
  applyThemeToPage: () => {},
  VexoExample: ({ title, onClick }: { title: string; onClick: () => void }) => (
    <button type="button" onClick={onClick}>
      {title}
    </button>
  ),
};

test("a host shows a component of the layer, follows its props and reports a missing one", async () => {
  const raised = vi.fn();
  handleErrorsWith(raised);
  const user = observable({ name: "Minh" });
  const onClick = vi.fn();
  const Tiles = observer(() => (
    <EmbeddedHost componentName="VexoExample" props={{ title: user.name, onClick }} />
  ));
  draw(
    <>
      <Tiles />
      <EmbeddedHost componentName="VexoNothing" />
    </>,
  );
  expect(ZaduVoz.isLoaded).toBe(false);
  await ZaduVoz.load(async () => ({ get: (name) => exports[name] }));
  await page.getByRole("button", { name: "Minh" }).click();
  expect(onClick).toHaveBeenCalledOnce();
  // The observer draws the host again with new props; the component itself isn't loaded anew.
  user.name = "Ingrid";
  await expect.element(page.getByRole("button", { name: "Ingrid" })).toBeVisible();
  expect(raised.mock.calls).toMatchObject([[{ msg: "Component VexoNothing not found" }]]);
  // The order is that of accentNames, not of the theme, which has red first.
  expect(ZaduVoz.accentColorsValues).toEqual(["00ff00", "ff0000"]);

  // The event doesn't bubble; the listener on the window hears it because it captures. The tags
  // must appear as text, since the message is escaped.
  document.dispatchEvent(new CustomEvent("triggerGhostMessage", { detail: { message: "<b>Saved</b>" } }));
  await expect.element(page.getByRole("status")).toHaveTextContent("<b>Saved</b>");
});

test("a layer that can't be loaded fails whoever asks for it", async () => {
  const loader = new EmbeddedLayerLoader();
  // Asked before loading starts, so it waits on the same promise and must fail with the same
  // error.
  const asked = loader.getAppService();
  const failure = new Error("no such file");
  await expect(loader.load(() => Promise.reject(failure))).rejects.toBe(failure);
  await expect(asked).rejects.toBe(failure);
  expect(loader).toMatchObject({ isLoaded: false, isMissing: true });
});
