/*
 * Runs repeating panels and pages in a real browser, since the tests depend on layout, scrolling,
 * focus and the clipboard. Most of them draw a panel with `show`, work its buttons as a user
 * would, and then compare the panel's children or the values from `namesIn`, whose order is that
 * of the rows. Drawing and measuring take time, so what depends on them is polled or waited for.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { create, type Settings } from "../../../ui/Component";
import { ComponentView } from "../../../ui/components/ComponentView";
import type { BaseField } from "../../../ui/fields/BaseField";
import { draw } from "../../../ui/testing/draw";
import "..";
import type { PhotoField } from "../media/PhotoField";
import type { DynamicPanel } from "./DynamicPanel";

/**
 * Draws a panel 400 pixels wide with a paragraph after it, as a place to click outside. The given
 * settings come last, so a test can replace the defaults, such as the layout. It returns once the
 * panel has its element.
 */
async function show(settings: Settings): Promise<DynamicPanel> {
  const panel = create("dynamicpanel", { key: "rows", width: 400, layout: { type: "vbox" }, ...settings });
  draw(
    <>
      <ComponentView component={panel} />
      <p>Beside</p>
    </>,
  );
  await vi.waitUntil(() => panel.element);
  return panel;
}

const row = { xtype: "container", width: 200, height: 100, items: [{ xtype: "textfield", key: "name" }] };
const namesIn = (panel: DynamicPanel) =>
  panel.all("textfield").map((field) => (field as BaseField).getValue());

test("rows are moved and removed by tools over them, until a click beside the panel", async () => {
  const panel = await show({ rows: 3, toolbar: true, items: [row] });
  panel.all("textfield").forEach((field, at) => void (field as BaseField).setValue(`row ${at}`));
  await page.getByRole("button", { name: "Move", exact: true }).click();
  // While rows are being moved, the other mode can't be started.
  await expect.element(page.getByRole("button", { name: "Remove", exact: true })).toBeDisabled();
  await page.getByRole("button", { name: "Move 1 down" }).click();
  expect(namesIn(panel)).toEqual(["row 1", "row 0", "row 2"]);
  const beside = page.getByText("Beside");
  // A lone `pointerdown` without a click must not end the mode.
  beside.element().dispatchEvent(new PointerEvent("pointerdown", { bubbles: true })); // a finger that scrolls
  await expect.element(page.getByRole("button", { name: "Move 1 down" })).toBeVisible();
  await beside.click();
  await expect.element(page.getByRole("button", { name: "Move 1 down" })).not.toBeInTheDocument();

  await page.getByRole("button", { name: "Remove", exact: true }).click();
  const tool = (name: string) => page.getByRole("button", { name, exact: true });
  // After the first click "row 0" moves up beneath the pointer. The second click must not remove
  // it too, so of "row 1", "row 0", "row 2" two remain.
  await tool("Remove 1").dblClick(); // where the next row has come meanwhile
  expect(namesIn(panel)).toEqual(["row 0", "row 2"]);
  // The same holds for keys: two presses of Enter take away one row, "row 0".
  await userEvent.keyboard("{Tab}{Enter}{Enter}");
  expect(namesIn(panel)).toEqual(["row 2"]);
  // A listener that returns false prevents the removal.
  panel.on("beforedelete", () => false);
  await tool("Remove 1").click();
  expect(namesIn(panel)).toEqual(["row 2"]);
});

test("the tools of a row that is higher than the screen are in view", async () => {
  // The margin leaves room to scroll below a row of 3000 pixels, so the top of the row can be out
  // of view when the tools appear.
  await show({ rows: 1, toolbar: true, items: [{ ...row, height: 3000 }], margin: "0 0 3000 0" });
  const remove = page.getByRole("button", { name: "Remove", exact: true });
  await expect.element(remove).toBeInTheDocument();
  remove.element().scrollIntoView();
  await remove.click();
  await expect.element(page.getByRole("button", { name: "Remove 1" })).toBeInViewport();
});

test("after the last row is removed, the one before it is in view", async () => {
  // Two rows end at about 6000 pixels, and the margin keeps the document long enough to stay
  // scrolled once one of them is gone.
  const panel = await show({ rows: 2, items: [{ ...row, height: 3000 }], margin: "0 0 6000 0" });
  const [first] = panel.children;
  panel.toggle("remove");
  const remove = page.getByRole("button", { name: "Remove 2" });
  await expect.element(remove).toBeInTheDocument();
  // This lies within the second row. When that is removed, the first ends near 3000, so without
  // scrolling back just the empty margin would be in view.
  scrollTo(0, 5000);
  await vi.waitUntil(() => !first.element); // far from the view, it isn't drawn
  await remove.click();
  expect(panel.children).toEqual([first]);
  await vi.waitUntil(() => first.element);
  await expect.element(first.element ?? null).toBeInViewport();
});

test("in a table of as many columns as fit, rows move by lines, with tools over their whole cells", async () => {
  // A cell is 150 + 2 × 10 = 170 pixels wide, so two fit into 400 and the third row starts a new
  // line.
  const items = [{ ...row, width: 150, margin: 10 }];
  const panel = await show({ rows: 3, toolbar: true, layout: { type: "table" }, items });
  const [first, second, third] = panel.children;
  second.set({ height: 200 });
  await page.getByRole("button", { name: "Move", exact: true }).click();
  // Missing tools give 0 by 0, so the poll goes on instead of failing on undefined.
  const toolsSize = () => {
    const { width, height } = first.element?.querySelector(".row-tools")?.getBoundingClientRect() ?? {};
    return [width, height].map((size) => Math.round(size ?? 0));
  };
  await expect.poll(toolsSize).toEqual([170, 220]);
  // A line down would be two places on, past the end, so the second row becomes the last.
  await page.getByRole("button", { name: "Move 2 down" }).click();
  expect(panel.children).toEqual([first, third, second]);
  // A line up is two places back: from the third place to the first.
  await page.getByRole("button", { name: "Move 3 up" }).click();
  expect(panel.children).toEqual([second, first, third]);
});

test("a table is pasted into rows, a text into its field, and neither into a locked panel", async () => {
  const panel = await show({ rows: 1, items: [row] });
  // Returns whether the panel took the paste over. An event made by script inserts no text of its
  // own, so a paste left to the field changes no value here.
  const paste = (text: string) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", text);
    const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
    page.getByRole("textbox").first().element().dispatchEvent(event);
    return event.defaultPrevented;
  };
  // Two lines fill the existing row and add a second.
  expect(paste("a\nb")).toBe(true);
  expect(namesIn(panel)).toEqual(["a", "b"]);
  await userEvent.click(page.getByRole("textbox").first());
  expect(paste("c")).toBe(false);
  // The triple click selects the field's text; a single value is still left to the field then.
  await userEvent.tripleClick(page.getByRole("textbox").first());
  expect(paste("c")).toBe(false);
  panel.set({ readOnly: true });
  // Three lines would need a third row, but a read-only panel neither takes them nor changes.
  expect(paste("c\nd\ne")).toBe(false);
  expect(namesIn(panel)).toEqual(["a", "b"]);
});

test("what is pasted into a table of a row makes no new rows", async () => {
  const table = {
    xtype: "table",
    key: "steps",
    rows: 1,
    columns: [{ xtype: "gridcol", key: "step", text: "Step" }],
  };
  const panel = await show({ rows: 1, items: [{ xtype: "container", width: 200, items: [table] }] });
  const clipboardData = new DataTransfer();
  clipboardData.setData("text/plain", "a\nb");
  const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
  await expect.element(page.getByRole("grid")).toBeVisible();
  // The event bubbles from the inner table up to the panel, which must not make a second row of
  // the second line.
  page.getByRole("grid").element().dispatchEvent(event);
  expect(panel.children).toHaveLength(1);
});

test("photos of an album stand side by side, each as wide as its height allows", async () => {
  const photo = { xtype: "photofield", height: 100 };
  const panel = await show({
    rows: 3,
    layout: { type: "table", columns: 4 },
    items: [{ xtype: "container", items: [photo] }],
  });
  const photos = panel.all("photofield") as PhotoField[];
  // A canvas gives a picture of exactly known proportions without a file.
  const picture = (width: number, height: number) =>
    Object.assign(document.createElement("canvas"), { width, height }).toDataURL();
  photos[0].setSrc(picture(600, 400));
  photos[1].setSrc(picture(400, 400));
  // Each of the four columns is 400 / 4 = 100 pixels wide. At a height of 100, the 600 × 400
  // picture becomes 150 wide and needs two columns, the square one needs one, and the photo
  // without a picture sets nothing. Sizes are known only after loading, hence the poll.
  await expect.poll(() => panel.children.map((child) => child.get("colspan"))).toEqual([2, 1, undefined]);
  expect(photos.map(({ width, height }) => [width, height])).toEqual([
    [150, 100],
    [100, 100],
    [undefined, 100],
  ]);
});

test("the tab of a page that is added below comes into view", async () => {
  // The page is so high that reaching the button below it scrolls the tabs out of view.
  const items = [{ xtype: "page", title: "Sample", items: [{ ...row, height: 3000 }] }];
  const pages = create("dynamicpages", { key: "samples", width: 400, toolbar: true, rows: 1, items });
  draw(<ComponentView component={pages} />);
  await page.getByRole("button", { name: "Add Page" }).click();
  await expect.element(page.getByRole("tab", { selected: true })).toBeInViewport();
});
