/*
 * Tests the layout components in a real browser, since they depend on measured widths, scrolling
 * and focus. Most tests draw into a box of fixed size through show, act as a user would, and then
 * check both the page and the model behind it, an ActiveCard or a Region. The order of steps
 * within a test matters, as later ones build on what was typed, dragged or hidden before.
 */
import { observer } from "mobx-react-lite";
import { type ReactNode, useState } from "react";
import { beforeEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { draw } from "../testing/draw";
import { ActiveCard } from "./ActiveCard";
import { Drawer } from "./Drawer";
import { Region } from "./Region";
import { Split } from "./Split";
import { type TabPage, Tabs } from "./Tabs";

// Local storage outlasts a single test: cleared, it can't hand one test what another has left.
beforeEach(() => {
  localStorage.clear();
});

/**
 * The fixed width decides what fits: two tabs do, seven don't.
 */
function show(content: ReactNode): void {
  draw(<div style={{ width: 400, height: 200, display: "flex" }}>{content}</div>);
}

/**
 * Without exact, a name would also match where it is only a part of a longer one.
 */
const tab = (name: string) => page.getByRole("tab", { name, exact: true });
const text = (name: string) => page.getByRole("textbox", { name, exact: true });
/**
 * The content is 1000 pixels high in a box of 200, so that its card has something to scroll.
 */
const pageOf = (name: string): TabPage => ({
  id: name,
  text: name,
  content: (
    <div style={{ height: 1000 }}>
      <input aria-label={name} />
    </div>
  ),
});
/**
 * As an observer it draws again when active.id changes, which is how a click that went through
 * active.show reaches the tabs.
 */
const Example = observer(({ active, names }: { active: ActiveCard; names: string[] }) => (
  <Tabs label="Pages" pages={names.map(pageOf)} active={active.id} onActivate={active.show} />
));

test("a page is drawn when it is first shown, and keeps what it holds while others come and go", async () => {
  const active = new ActiveCard("First");
  show(<Example active={active} names={["First", "Second"]} />);
  await text("First").fill("typed");
  expect(text("Second").elements()).toHaveLength(0);
  // Looks the card up anew at each call, so the last check sees the one that is in the page then.
  const card = () => text("First").element().closest(".card") as Element;
  card().scrollTop = 150;
  await tab("Second").click();
  await expect.element(text("Second")).toBeVisible();
  // First moves from the first place to the last, with a new page before it. Its card is keyed by
  // id, so the element stays, with its text and scroll position.
  show(<Example active={active} names={["Second", "New", "First"]} />);
  await tab("First").click();
  await expect.element(text("First")).toHaveValue("typed");
  expect(card().scrollTop).toBe(150);
});

test("leaving a page can be refused, to a click and to code", async () => {
  const active = new ActiveCard("First");
  // A promise here and a plain boolean further down: show awaits either.
  active.mayLeave = async () => false;
  show(<Example active={active} names={["First", "Second"]} />);
  await tab("Second").click();
  expect(await active.show("Second")).toBe(false);
  await expect.element(tab("First")).toHaveAttribute("aria-selected", "true");
  active.mayLeave = () => true;
  await tab("Second").click();
  await expect.element(tab("Second")).toHaveAttribute("aria-selected", "true");
});

test("a menu lists the tabs when they don't fit", async () => {
  const active = new ActiveCard("First");
  const list = page.getByRole("button", { name: "All tabs" });
  show(<Example active={active} names={["First", "Second"]} />);
  await expect.element(tab("First")).toBeVisible();
  expect(list.elements()).toHaveLength(0);
  show(
    <Example active={active} names={["First", "Second", "Third", "Fourth", "Fifth", "Sixth", "Seventh"]} />,
  );
  await list.click();
  await page.getByRole("menuitem", { name: "Seventh" }).click();
  await expect.element(text("Seventh")).toBeVisible();
});

test("a region keeps the size that it was dragged to, within its limits", async () => {
  const settings = { size: 100, min: 60, max: 300, stateId: "test-region" };
  const region = new Region(settings);
  show(
    <Split side="right" region={region} label="notes" collapsible panel={<p>Notes</p>}>
      Document
    </Split>,
  );
  const bar = page.getByRole("separator");
  // The panel stands at the right, so dragging the bar to the left makes it larger: from 100 by
  // roughly the 100 pixels between the bar and the target.
  await userEvent.dragAndDrop(bar, page.getByText("Document"), {
    sourcePosition: { x: 4, y: 10 },
    targetPosition: { x: 200, y: 10 },
  });
  const dragged = region.size;
  expect(dragged).toBeGreaterThan(150);
  expect(dragged).toBeLessThan(300);
  // Called without a room, so only the region's own maximum of 300 holds.
  region.resize(1000);
  expect(region.size).toBe(300);
  // resize saves nothing by itself. Hiding the panel does, and writes the size along with the
  // collapsed state, so a new region under the same stateId starts at 300 and not at the 100 of
  // its settings.
  await page.getByRole("button", { name: "Hide notes" }).click();
  expect(new Region(settings)).toMatchObject({ size: 300, collapsed: true });
});

test("beside a panel the other part keeps its least width; where there is no room for both, the panel is there alone", async () => {
  const region = new Region({ size: 480, min: 240 });
  const text = page.getByText("Document");
  const split = (width: number) => (
    <div style={{ width, height: 200, display: "flex" }}>
      <Split side="right" region={region} label="notes" leastRest={320} panel={<p>Notes</p>}>
        <div>Document</div>
      </Split>
    </div>
  );
  // 320 and 240 fit into 600, so both parts are there. The panel wants 480 but gets at most 600 -
  // 321 = 279, which leaves 320 beside the line of 1 pixel.
  draw(split(600));
  await expect.poll(() => text.element().getBoundingClientRect().width).toBe(320);
  // 500 is less than 320 + 240 = 560, and the panel can't be put away, so it takes the whole
  // width.
  draw(split(500));
  await expect.element(text).not.toBeVisible();
  expect(page.getByText("Notes").element().getBoundingClientRect().width).toBe(500);
});

/**
 * The Save button is drawn only while the drawer is open. Pressing it removes the very element
 * that has the focus, and the drawer has to notice that the focus is lost.
 */
function TaskInDrawer() {
  const [open, setOpen] = useState(false);
  const save = (
    <button type="button" onClick={() => setOpen(false)}>
      Save
    </button>
  );
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        Open
      </button>
      <Drawer open={open} width={100} label="Task">
        {open && save}
      </Drawer>
    </>
  );
}

test("when a drawer closes, the focus goes back to where it was opened", async () => {
  show(<TaskInDrawer />);
  const opener = page.getByRole("button", { name: "Open" });
  await opener.click();
  await page.getByRole("button", { name: "Save" }).click();
  await expect.element(opener).toHaveFocus();
});
