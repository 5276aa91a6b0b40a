import { createRoot, type Root } from "react-dom/client";
import { afterEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { Collection } from "../../base/records/Collection";
import { int, text } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { AppThemeProvider } from "../AppThemeProvider";
import { appTheme } from "../theme";
import { GridModel, type GridSettings } from "./GridModel";
import { Grid } from "./view/Grid";

class Item extends record({ id: int(), name: text(""), amount: int(0) }) {}

let root: Root | undefined;

function show(grid: GridModel<Item>, height = 300): void {
  root = createRoot(document.body.appendChild(document.createElement("div")));
  root.render(
    <AppThemeProvider theme={appTheme}>
      <div style={{ height, width: 500 }}>
        <Grid grid={grid} label="Items" />
      </div>
    </AppThemeProvider>,
  );
}

function itemGrid(count: number, settings: Partial<GridSettings<Item>> = {}): GridModel<Item> {
  const source = new Collection(Item);
  source.loadData(Array.from({ length: count }, (_, id) => ({ id, name: `Item ${id}`, amount: id % 7 })));
  const columns = [
    { dataIndex: "name", text: "Name", flex: 1 },
    { dataIndex: "amount", text: "Amount", width: 90 },
  ];
  return new GridModel<Item>({ source, columns, ...settings });
}

afterEach(() => {
  root?.unmount();
  document.body.replaceChildren();
});

test("draws the rows in view, and others after scrolling", async () => {
  const grid = itemGrid(10_000);
  show(grid);
  await expect.element(page.getByText("Item 0", { exact: true })).toBeVisible();
  expect(document.querySelectorAll(".grid-row").length).toBeLessThan(30);
  grid.view?.scrollToRow(9999);
  await expect.element(page.getByText("Item 9999")).toBeInViewport();
});

test("a click on a header sorts, another one turns the order", async () => {
  const grid = itemGrid(20);
  show(grid);
  const header = page.getByRole("columnheader", { name: "Name" });
  await header.click();
  await header.click();
  await expect.element(page.getByRole("row").nth(1)).toHaveTextContent("Item 19");
});
