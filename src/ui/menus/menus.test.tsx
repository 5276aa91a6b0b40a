/*
 * Opens a button's menu in a browser and works it by keyboard, mouse and file choice, then checks
 * the focus, what is shown and which callbacks ran. Each test goes through open, which draws the
 * page and waits for the menu. Where pauses matter, the shared ManualClock is put in place after
 * that and moved by hand; afterEach calls setClock again and resets the shared mock.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { ManualClock, setClock } from "../../base/dates/clock";
import { Button } from "../buttons/Button";
import { draw } from "../testing/draw";
import type { MenuEntries, MenuEntry } from "./MenuEntry";

const behind = vi.fn();
const clock = new ManualClock();

afterEach(() => {
  behind.mockReset();
  setClock();
});

async function open(menu: MenuEntries): Promise<void> {
  draw(
    <>
      <Button menu={menu}>Actions</Button>
      <button type="button" style={{ position: "fixed", right: 0, bottom: 0 }} onClick={behind}>
        Behind
      </button>
    </>,
  );
  await page.getByRole("button", { name: "Actions" }).click();
  await expect.element(page.getByRole("menu")).toBeVisible();
}

const item = (name: string) => page.getByRole("menuitem", { name, exact: true });

test("the keyboard reaches every entry, also of menus within it", async () => {
  await page.viewport(800, 600);
  const run = vi.fn();
  const task = { text: "Task", glyph: "list-check", run } as const;
  await open([
    { text: "Edit" },
    { text: "Locked", disabled: true },
    { text: "Replace", files: { pick: vi.fn() } },
    { text: "New", menu: [{ text: "Form" }, task] },
  ]);
  await expect.element(item("Edit")).toHaveFocus();
  // Locked is no stop, so one step leads to Replace, where the file input takes the focus instead
  // of the entry.
  await userEvent.keyboard("{ArrowDown}");
  await expect.element(page.getByLabelText("Replace")).toHaveFocus();
  // With the stops Edit, Replace and New, Shift+Tab goes back to Edit, ArrowUp wraps round to New
  // and ArrowRight opens its menu.
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}{ArrowUp}{ArrowRight}");
  await expect.element(item("Form")).toHaveFocus();
  await userEvent.keyboard("{Escape}");
  await expect.element(item("Form")).not.toBeInTheDocument();
  await expect.element(item("New")).toHaveFocus();
  await userEvent.keyboard("{ArrowRight}");
  await expect.element(item("Form")).toHaveFocus();
  // The letter finds Task by its text alone; the glyph doesn't count as part of the name.
  await userEvent.keyboard("t{Enter}");
  expect(run).toHaveBeenCalledOnce();
  await expect.element(page.getByRole("menu")).not.toBeInTheDocument();
  await expect.element(page.getByRole("button", { name: "Actions" })).toHaveFocus();
});

test("the press that closes a menu reaches nothing behind it", async () => {
  await open([{ text: "Edit" }]);
  await userEvent.click(document.body, {
    position: { x: window.innerWidth - 10, y: window.innerHeight - 10 },
  });
  await expect.element(page.getByRole("menu")).not.toBeInTheDocument();
  expect(behind).not.toHaveBeenCalled();
  // Shows that the button answers once the menu is gone, so its silence before has to do with the
  // menu.
  await page.getByRole("button", { name: "Behind" }).click();
  expect(behind).toHaveBeenCalledOnce();
});

test("letters that are typed in one go are one name, the same one again leads on", async () => {
  await open(["Top", "Tags", "Ready To Ship", "Rejected", "Urgent", "Ready"].map((text) => ({ text })));
  setClock(clock);
  // For "ready to", the first letter leads from Urgent to Ready, which fits until the space; then
  // the search goes round to Ready To Ship. In "tt", the first t leads from Top to Tags and the
  // second, being the same letter, on to Top again.
  for (const [typed, name] of [
    ["rej", "Rejected"],
    ["urgent", "Urgent"],
    ["ready to", "Ready To Ship"],
    ["t", "Top"],
    ["tt", "Top"],
  ]) {
    await userEvent.keyboard(typed);
    await expect.element(item(name)).toHaveFocus();
    // More than the 1000 ms of WORD_PAUSE, so the next row begins a new name.
    await clock.advance(1500);
  }
});

test("a mouse that rests where a menu opens opens none of its entries, until it moves", async () => {
  await page.viewport(800, 600);
  await open([{ text: "New", menu: [{ text: "Form" }] }, { text: "Edit" }]);
  setClock(clock);
  // Browsers send this event, without a move, when something appears under a resting mouse.
  const over = new PointerEvent("pointerover", { bubbles: true, pointerType: "mouse" });
  item("New").element().dispatchEvent(over);
  await clock.advance(500);
  // Leaves time to draw a menu that opened after all; the check below could pass too early
  // otherwise.
  for (const _ of [1, 2]) await new Promise(requestAnimationFrame);
  await expect.element(item("Form")).not.toBeInTheDocument();
  await userEvent.hover(item("New"));
  await clock.advance(500);
  await expect.element(item("Form")).toBeVisible();
});

test("a menu that is higher than the page scrolls to its last entry", async () => {
  await page.viewport(800, 300);
  const run = vi.fn();
  // Twenty-one entries don't fit in 300 pixels, so the last one can be clicked only if the list
  // scrolls.
  await open([...Array.from({ length: 20 }, (_, i) => ({ text: `Entry ${i}` })), { text: "Delete", run }]);
  await item("Delete").click();
  expect(run).toHaveBeenCalledOnce();
});

test("entries are asked for each time, and may take a while", async () => {
  const answers = [[{ text: "First" }], [{ text: "Second" }]];
  let arrive: (entries: MenuEntry[]) => void = () => {};
  const load = () =>
    new Promise<MenuEntry[]>((resolve) => {
      arrive = resolve;
    });
  for (const answer of answers) {
    await open(load);
    await expect.element(page.getByText("Loading...")).toBeVisible();
    // The promise stays pending until here, so the loading text can't be missed.
    arrive(answer);
    await item(answer[0].text).click();
    await expect.element(page.getByRole("menu")).not.toBeInTheDocument();
  }
});

test("a file entry hands over the files, the same one again, too", async () => {
  const pick = vi.fn();
  const file = new File(["x"], "report.pdf");
  for (const times of [1, 2]) {
    await open([{ text: "Replace", files: { accept: ".pdf", pick } }]);
    await userEvent.upload(page.getByLabelText("Replace"), file);
    await expect.element(page.getByRole("menu")).not.toBeInTheDocument();
    expect(pick).toHaveBeenCalledTimes(times);
  }
  expect(pick.mock.calls[0][0][0].name).toBe("report.pdf");
});

test("a disabled entry doesn't run, and says why", async () => {
  const run = vi.fn();
  await open([{ text: "Unlock", disabled: true, tip: "Only who locked it\ncan do that", run }]);
  await item("Unlock").hover();
  await expect.element(page.getByRole("tooltip")).toHaveTextContent("Only who locked it can do that");
  item("Unlock").element().setAttribute("data-tip", "Unlocked now");
  await expect.element(page.getByRole("tooltip")).toHaveTextContent("Unlocked now");
  // Without force, the click would wait for the entry to become enabled, which it never does here.
  await item("Unlock").click({ force: true });
  expect(run).not.toHaveBeenCalled();
});

test("a menu whose entries can't be loaded closes", async () => {
  let fail: (reason?: unknown) => void = () => {};
  await open(() => new Promise((_, reject) => (fail = reject)));
  fail();
  await expect.element(page.getByRole("menu")).not.toBeInTheDocument();
});

test("an entry that a key reveals is gone again at the next opening", async () => {
  await open([{ text: "Edit" }, { text: "Raw", revealedBy: "A" }]);
  // Only capitals are noted, so the small letter reveals nothing.
  await userEvent.keyboard("a");
  await expect.element(item("Raw")).not.toBeInTheDocument();
  await userEvent.keyboard("A");
  await item("Raw").click();
  await page.getByRole("button", { name: "Actions" }).click();
  // Waits for the drawn menu first: Raw would also be missing from one that isn't there yet.
  await expect.element(item("Edit")).toBeVisible();
  await expect.element(item("Raw")).not.toBeInTheDocument();
});
