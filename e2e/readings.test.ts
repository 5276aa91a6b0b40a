/*
 * Types readings into table cells at a desk and on a phone, and compares them with what the device
 * keeps in `localStorage`. One template with a plain table and a measurement table is posted and
 * published first, and the tests open new documents of it in browser contexts of their own. The
 * last test sends raw touch events to see what a finger hits where the heading meets the first
 * row.
 */
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { finishTemplate } from "../server/seed/templates/finishTemplate.ts";
import { TestClient } from "../server/testing/TestClient.ts";
import { newDocument, openVexo, signIn, type Vexo } from "./openVexo.ts";
import { button, cell } from "./steps.ts";

/**
 * The default data repeats this for rows 0 to 2, as in `chart.0.mp`. The size name M is what the
 * column names with `{M}` refer to.
 */
const chart = { pos: "A", mp: "Chest", "sizes.0.name": "M" };
const template = {
  name: "Readings",
  pages: [
    {
      xtype: "page",
      layout: { type: "vbox", align: "stretch" },
      items: [
        {
          xtype: "table",
          key: "weights",
          title: "Weights",
          rows: 3,
          toolbar: true,
          columns: [{ xtype: "numbercol", key: "grams", text: "Grams" }],
        },
        { xtype: "measurementtable", key: "chart", title: "Chart", toolbar: true, blockSize: 2 },
      ],
    },
  ],
  defaultData: [
    {
      name: "Standard",
      data: [0, 1, 2].flatMap((row) =>
        Object.entries(chart).map(([k, v]) => ({ k: `chart.${row}.${k}`, v })),
      ),
    },
  ],
};

let vexo: Vexo;
beforeAll(async () => {
  vexo = await openVexo();
  const designer = await TestClient.signedIn(vexo.address);
  const { json } = await designer.post(
    "template/",
    finishTemplate(template as never, () => undefined),
  );
  // The template is posted first, because publishing needs the id from the answer.
  await designer.post(`template/publish/${json.templateId}`);
});
afterAll(() => vexo.end());

const phone = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true };

test.each([
  ["at a desk", {}, (target: Locator) => target.click()],
  ["on a phone", phone, (target: Locator) => target.tap()],
])("readings are stored in the cells into which they were typed, %s", async (_, device, press) => {
  const page = await signIn(await vexo.browser.newContext({ baseURL: vexo.address, ...device }));
  await newDocument(page, "Readings");
  const grids = page.getByRole("grid");
  // Grid 0 is Weights and grid 1 is Chart; rows count from 0.
  const cellIn = (grid: number, row: number, column: string) =>
    cell(grids.nth(grid).locator(".grid-row").nth(row), column);
  // Enter stores a reading and leads to the cell below, so a list of readings fills a column
  // downwards from the pressed cell.
  const type = async (...readings: string[]) => {
    for (const reading of readings) {
      await page.keyboard.type(reading);
      await page.keyboard.press("Enter");
    }
  };

  await press(cellIn(0, 0, "grams"));
  // "252,x" is no number, so row 1 is absent from the stored numbers below. 253.3 still has to
  // land in row 2, and the added row is number 3.
  await type("251.1", "252,x", "253.3");
  await press(button(page, "Add Row").first());
  await type("254.4");
  await expect
    .poll(() => stored(page, "weights."))
    .toEqual({ "0.grams": 251.1, "2.grams": 253.3, "3.grams": 254.4 });
  // This round presses each cell before typing and overwrites rows 0 to 2. Row 3 isn't touched and
  // keeps 254.4.
  for (const [row, reading] of ["251.5", "252.2", "253.5"].entries()) {
    await press(cellIn(0, row, "grams")); // where Enter has led already
    await type(reading);
  }

  // The chart has three rows but the last column gets four readings: after 0.3 in row 2, Enter
  // leads to the top of the next measurement, so 0.4 is stored as `0.sizes.0.measurements.1._`.
  for (const [column, readings] of [
    ["uppTol", ["1", "2", "3"]],
    ["sizes.{M}.spec of M", ["51", "52", "53"]],
    ["sizes.{M}.measurements.0._", ["0.1", "0.2", "0.3", "0.4"]],
  ] as const) {
    await press(cellIn(1, 0, column));
    await type(...readings);
  }
  await expect
    .poll(() => stored(page, "weights."))
    .toEqual({
      "0.grams": 251.5,
      "1.grams": 252.2,
      "2.grams": 253.5,
      "3.grams": 254.4,
    });
  await expect
    .poll(() => stored(page, "chart."))
    .toMatchObject({
      "2.uppTol": 3,
      "0.sizes.0.spec": 51,
      "2.sizes.0.spec": 53,
      "0.sizes.0.measurements.0._": 0.1,
      "2.sizes.0.measurements.0._": 0.3,
      "0.sizes.0.measurements.1._": 0.4,
    });
});

test("a finger on the upper edge of a table's first row is on its cell, not on the menu of the heading", async () => {
  const page = await signIn(await vexo.browser.newContext({ baseURL: vexo.address, ...phone }));
  await newDocument(page, "Readings");
  const menu = await page.getByRole("button", { name: "Grams: menu" }).boundingBox();
  const row = await page.locator(".grid-row").first().boundingBox();
  if (!menu || !row) throw new Error("The table isn't seen.");
  const touch = await page.context().newCDPSession(page);
  // The centre is 3 px below the row's upper edge and the radius is 12, so the touch reaches 9 px
  // up into the heading, right at its menu button.
  const finger = { x: menu.x + menu.width / 2, y: row.y + 3, radiusX: 12, radiusY: 12 };
  await touch.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [finger] });
  await touch.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  // The text box appears when the cell is being edited, which shows that the touch went to the
  // cell.
  await page.getByRole("textbox", { name: "Grams" }).waitFor();
});

/** The numbers that the device has stored for a table. */
async function stored(page: Page, table: string): Promise<Record<string, number>> {
  const data: { k: string; v: unknown }[] = await page.evaluate(() => {
    const key = Object.keys(localStorage).find((name) => name.startsWith("Forms-"));
    return JSON.parse(localStorage.getItem(key ?? "") ?? "{}").data;
  });
  const numbers = data.filter(({ k, v }) => k.startsWith(table) && typeof v === "number");
  // The table's name is cut off the key: `weights.0.grams` becomes `0.grams`.
  return Object.fromEntries(numbers.map(({ k, v }) => [k.slice(table.length), v as number]));
}
