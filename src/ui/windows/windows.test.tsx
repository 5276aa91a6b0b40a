/*
 * Drives windows, floating panels and masks in a browser and checks where the focus goes, which
 * layer Escape closes and what can still be pressed. Two MobX observables hold the state that the
 * tests share: the names of the open windows and the text of the mask. A press on an opener's
 * button adds its name, the observer draws the window, and closing takes the name out again, so a
 * test can follow a window through the set as well as on the page. Drawing and focus changes come
 * with a delay, which is why steps wait for a layer to show before they send it keys.
 */
import { observable, runInAction } from "mobx";
import { observer } from "mobx-react-lite";
import type { ReactNode } from "react";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Button } from "../buttons/Button";
import { Field } from "../fields/Field";
import { Cards } from "../layouts/Cards";
import { FloatingPanel } from "../panels/FloatingPanel";
import { button } from "../testing/button";
import { draw } from "../testing/draw";
import { Mask } from "./Mask";
import { Window, type WindowProps } from "./Window";
import { windowStack } from "./WindowStack";

/** Names of the windows that are open. */
const open = observable.set<string>();
/**
 * Text of the mask that a test draws; undefined stands for no mask.
 */
const mask = observable.box<string | undefined>(undefined);

// Both observables outlive a test, so a name or text left in them would open a window or mask in
// the next one. The action makes observers react once to both changes.
afterEach(() => {
  runInAction(() => {
    open.clear();
    mask.set(undefined);
  });
});

function show(content: ReactNode): void {
  draw(content);
}

/**
 * The name serves as key in the set, as window title and, after "Open ", as button label. The
 * settings are spread last, so a caller can replace onClose, even with undefined. The children
 * exist only while the window is open, which lets openers be nested.
 */
const Opener = observer(({ name, children, ...settings }: { name: string } & WindowProps) => (
  <>
    <Button onClick={() => open.add(name)}>Open {name}</Button>
    {open.has(name) && (
      <Window title={name} onClose={() => open.delete(name)} {...settings}>
        {children}
      </Window>
    )}
  </>
));

test("Escape closes the topmost window, and the focus goes back to the one below", async () => {
  show(
    <Opener name="Outer">
      <Field type="textfield" label="Name" autoFocus />
      <Opener name="Inner" />
    </Opener>,
  );
  await button("Open Outer").click();
  await expect.element(page.getByLabelText("Name")).toHaveFocus();
  await button("Open Inner").click();
  await expect.element(page.getByRole("dialog", { name: "Inner" })).toBeVisible();
  // Both windows are open here. This press may close only Inner, and the check on its opener's
  // focus below shows that Outer is still there to take the next Escape.
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByRole("dialog", { name: "Inner" })).not.toBeInTheDocument();
  await expect.element(button("Open Inner")).toHaveFocus();
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => open.size).toBe(0);
  await expect.element(button("Open Outer")).toHaveFocus();
});

test("the focus goes back to the page, if that had it last, beside a floating window that was used before", async () => {
  show(
    <>
      <Opener name="Chat" modal={false} takesFocus width={200}>
        <input aria-label="Your message" />
      </Opener>
      <Opener name="Question" />
    </>,
  );
  await button("Open Chat").click();
  await page.getByLabelText("Your message").click();
  // One place is inside the floating window, the other on the page. Chat stays open in both
  // rounds, so the second shows that the page gets the focus back although Chat was used earlier.
  for (const place of [page.getByLabelText("Your message"), button("Open Question")]) {
    (place.element() as HTMLElement).focus();
    // Opened through the set, not by a press, since a press on the button would itself move the
    // focus that the test has just placed.
    runInAction(() => open.add("Question"));
    await expect.element(page.getByRole("dialog", { name: "Question" })).toBeVisible();
    await userEvent.keyboard("{Escape}");
    await expect.element(place).toHaveFocus();
  }
});

test("Escape closes nothing beneath a floating window that can't be closed", async () => {
  show(
    <>
      <Opener name="Chat" modal={false} takesFocus width={200} />
      <Opener name="Call" modal={false} takesFocus width={200} onClose={undefined} />
    </>,
  );
  for (const name of ["Chat", "Call"]) await button(`Open ${name}`).click();
  await expect.element(page.getByRole("dialog", { name: "Call" })).toBeVisible();
  // Call is on top and its onClose is undefined. Chat below it could be closed, so an Escape that
  // is passed on would take its name out of the set.
  await userEvent.keyboard("{Escape}");
  await userEvent.keyboard("{Escape}");
  expect([...open]).toEqual(["Chat", "Call"]);
});

test("the second click of one that closes a window does nothing to what lies beneath", async () => {
  const edit = vi.fn();
  const beneath = { position: "fixed", inset: 0 } as const;
  // Set before drawing, so the window is there from the first render and needs no press on its
  // opener.
  runInAction(() => open.add("Question"));
  show(
    <>
      <input type="checkbox" aria-label="Beneath" style={beneath} onDoubleClick={edit} />
      <Opener name="Question">
        <Button onClick={() => open.delete("Question")}>No</Button>
      </Opener>
    </>,
  );
  // The first click takes the name out of the set, so the window can be gone when the second click
  // and the double-click event arrive. The checkbox shows a stray click, the mock a stray
  // double-click.
  await button("No").dblClick();
  expect(open.size).toBe(0);
  await expect.element(page.getByLabelText("Beneath")).not.toBeChecked();
  expect(edit).not.toHaveBeenCalled();
});

test("Enter in a field presses the main button with what was just typed, unless it picks from a list", async () => {
  const values = observable({ name: "", size: "" });
  const saved = vi.fn();
  const Settings = observer(() => (
    <Window
      title="Settings"
      submitsOnEnter
      buttons={
        <Button look="primary" disabled={!values.name} onClick={() => saved({ ...values })}>
          Save
        </Button>
      }
    >
      <Field type="textfield" label="Name" bind={[values, "name"]} />
      <Field type="combo" label="Size" items={[{ t: "Large" }]} bind={[values, "size"]} />
    </Window>
  ));
  show(<Settings />);
  // The first Enter finds the name empty and the button disabled, so it saves nothing. "Ada"
  // enables the button, and the second Enter saves: one call, not two.
  await userEvent.type(page.getByLabelText("Name"), "{Enter}Ada{Enter}");
  await expect.poll(() => saved.mock.calls).toEqual([[{ name: "Ada", size: "" }]]);

  await userEvent.type(page.getByRole("combobox"), "La");
  // The list has to be showing before Enter is sent; the key is then meant to pick "Large" and not
  // to press Save a second time.
  await expect.element(page.getByRole("option", { name: "Large" })).toBeVisible();
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => values.size).toBe("Large");
  expect(saved).toHaveBeenCalledOnce();
});

test("a window that is gone at once leaves Escape and the focus to the one below", async () => {
  show(<Opener name="Outer" />);
  await button("Open Outer").click();
  for (let i = 0; i < 5; i++) {
    const dialog = page.getByRole("dialog", { name: "Outer" });
    await expect.element(dialog).toBeVisible();
    show(
      <>
        <Opener name="Outer" />
        <Window title="Brief" />
      </>,
    );
    await expect.element(page.getByRole("dialog", { name: "Brief" })).toBeVisible();
    // Drawing without Brief removes it from outside, with no Escape or onClose involved. The focus
    // must then be back in Outer before the next round starts.
    show(<Opener name="Outer" />);
    await expect.poll(() => dialog.element().parentElement?.contains(document.activeElement)).toBe(true);
  }
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => open.size).toBe(0);
});

test("what lies beneath a modal window can't be reached; a floating window lets it be", async () => {
  show(
    <>
      <Opener name="Modal" />
      <Opener name="Floating" modal={false} />
    </>,
  );
  await button("Open Floating").click();
  const opener = button("Open Modal").element();
  expect(opener.closest("[inert]")).toBeNull();
  // Floating is still open at this point, so the inert ancestor that appears now comes from the
  // modal window alone.
  await button("Open Modal").click();
  await expect.element(page.getByRole("dialog", { name: "Modal" })).toBeVisible();
  expect(opener.closest("[inert]")).not.toBeNull();
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => opener.closest("[inert]")).toBeNull();
});

test("a press beside a panel closes it, a press in it or at its anchor doesn't", async () => {
  const close = vi.fn();
  show(
    <>
      <button type="button">Elsewhere</button>
      <button type="button" id="anchor">
        Anchor
      </button>
    </>,
  );
  // The lookup by id doesn't wait, so the button must be on the page first. The panel needs a real
  // element as its anchor, hence the two drawings; the buttons stay the same in both so that React
  // can keep them.
  await expect.element(button("Anchor")).toBeVisible();
  const anchor = document.getElementById("anchor") as Element;
  show(
    <>
      <button type="button">Elsewhere</button>
      <button type="button" id="anchor">
        Anchor
      </button>
      <FloatingPanel at={anchor} onClose={close}>
        Details
      </FloatingPanel>
    </>,
  );
  await page.getByText("Details").click();
  await button("Anchor").click();
  expect(close).not.toHaveBeenCalled();
  await button("Elsewhere").click();
  // The mock doesn't remove the panel, so it was still open through all three presses and only the
  // last one counted.
  expect(close).toHaveBeenCalledExactlyOnceWith("outside");
});

test("a mask keeps its element from being used, and gives the focus back", async () => {
  const Masked = observer(() => (
    <section>
      <input aria-label="Name" />
      <Mask text={mask.get()} />
    </section>
  ));
  show(<Masked />);
  await page.getByLabelText("Name").click();
  mask.set("Saving...");
  await expect.element(page.getByText("Saving...")).toBeVisible();
  await expect.element(page.getByLabelText("Name")).not.toHaveFocus();
  mask.set(undefined);
  await expect.element(page.getByLabelText("Name")).toHaveFocus();
});

test.each([
  ["has what is typed while a mask lies over it", false, "Ann"],
  ["has nothing of what is typed after a press on something else there", true, ""],
])("a window's first field %s", async (_, isLeft, typed) => {
  // Set before the form is drawn, so the mask lies over the field from the moment it asks for the
  // focus.
  mask.set("Loading...");
  const Form = observer(() => (
    <Window title="Form">
      <Field type="textfield" label="Name" autoFocus />
      <Mask text={mask.get()} />
    </Window>
  ));
  show(<Form />);
  await expect.element(page.getByText("Loading...")).toBeVisible();
  if (isLeft) await page.getByText("Loading...").click();
  // Two letters come under the mask and one after it. Without a press elsewhere they add up to
  // "Ann"; after one, even the last "n" must not reach the field.
  await userEvent.keyboard("An");
  mask.set(undefined);
  await expect.element(page.getByText("Loading...")).not.toBeInTheDocument();
  await userEvent.keyboard("n");
  await expect.element(page.getByLabelText("Name")).toHaveValue(typed);
});

test("what comes in place of the focused element takes over the focus, also from under a mask", async () => {
  const list = (name: string, isMasked = false) => (
    <section>
      <button type="button">Refresh</button>
      <button type="button" key={name}>
        {name}
      </button>
      <Mask text={isMasked ? "Loading..." : undefined} />
    </section>
  );
  // The key in the list is the name, so another name makes React replace the button instead of
  // relabelling it, and the focused element disappears.
  const take = (name: string) => windowStack.inheritFocus(button(name).element() as HTMLElement);
  show(list("Load"));
  await button("Load").click();
  // "Load" is still there and focused, so nothing has been replaced and "Refresh" must not get the
  // focus.
  take("Refresh");
  await expect.element(button("Load")).toHaveFocus();

  show(list("Documents", true));
  await expect.element(page.getByText("Loading...")).toBeVisible();
  // The request comes while the mask is up. It has to be remembered, as the focus moves only once
  // the mask is gone.
  take("Documents");
  await expect.element(button("Documents")).not.toHaveFocus();
  show(list("Documents"));
  await expect.element(button("Documents")).toHaveFocus();
});

test("a mask goes with the card or element that is hidden, and comes back with it", async () => {
  const active = observable.box("list");
  const isCollapsed = observable.box(false);
  const Page = observer(() => (
    <Cards
      active={active.get()}
      cards={[
        {
          id: "list",
          content: (
            <section hidden={isCollapsed.get()}>
              Documents
              <Mask text="Loading..." />
            </section>
          ),
        },
        { id: "tasks", content: <button type="button">New Task</button> },
      ]}
    />
  ));
  show(<Page />);
  // Hides the shared observable of the same name; this mask has a fixed text.
  const mask = page.getByText("Loading...");
  const change = (set: () => void) => runInAction(set);
  await expect.element(mask).toBeVisible();
  change(() => active.set("tasks"));
  // An inactive card takes the mask out of the document, whereas a hidden section, further down,
  // need only make it invisible.
  await expect.element(mask).not.toBeInTheDocument();
  change(() => active.set("list"));
  await expect.element(mask).toBeVisible();
  change(() => isCollapsed.set(true));
  await expect.element(mask).not.toBeVisible();
});

test("a mask stays beneath the modal windows that are open, unless it shall cover them", async () => {
  const Page = observer(({ overWindows }: { overWindows: boolean }) => (
    <section>
      <Opener name="Photo" />
      <Mask text={mask.get()} overWindows={overWindows} />
    </section>
  ));
  // Compares layers by the z-index of their outermost element, a direct child of the body. The
  // exact match keeps "Photo" from also finding the button "Open Photo".
  const level = (text: string) => {
    const layer = page.getByText(text, { exact: true }).element().closest<HTMLElement>("body > *");
    return Number(layer?.style.zIndex);
  };
  for (const overWindows of [false, true]) {
    show(<Page overWindows={overWindows} />);
    // In the second round Photo is still open and this changes nothing. The mask was cleared, so
    // it comes after the window in both rounds.
    open.add("Photo");
    await expect.element(page.getByRole("dialog")).toBeVisible();
    mask.set("Loading...");
    await expect.element(page.getByText("Loading...")).toBeVisible();
    expect(level("Loading...") > level("Photo")).toBe(overWindows);
    mask.set(undefined);
  }
});

test("what is typed into stays in view when the keyboard takes most of the page", async () => {
  const { innerWidth, innerHeight } = window;
  show(
    <Opener name="Settings" buttons={<Button>Save</Button>}>
      {["Name", "Country", "Language", "Separator"].map((label) => (
        <input key={label} aria-label={label} style={{ display: "block", height: 40, margin: "60px 0" }} />
      ))}
    </Opener>,
  );
  await button("Open Settings").click();
  await page.getByLabelText("Separator").click();
  // Four fields of 40 pixels with 60 between them need far more than 170, so the last one is in
  // view only if it is scrolled there.
  await page.viewport(844, 170);
  await expect.element(page.getByLabelText("Separator")).toBeInViewport({ ratio: 1 });
  await page.viewport(innerWidth, innerHeight);
});

test("a window that one works beside doesn't fill a low page", async () => {
  const { innerWidth, innerHeight } = window;
  // Runs after a failed expectation too, so later tests don't inherit the low page.
  onTestFinished(() => page.viewport(innerWidth, innerHeight));
  await page.viewport(844, 170);
  show(<Opener name="Exports" modal={false} width={440} />);
  await button("Open Exports").click();
  await expect.element(page.getByRole("dialog")).toBeVisible();
  // A window that filled the page would measure 844 here.
  expect(page.getByRole("dialog").element().getBoundingClientRect().width).toBe(440);
});
