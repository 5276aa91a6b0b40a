/*
 * Runs axe-core in a real browser over one small page that puts a collapsible splitter, both kinds
 * of file button and a grouped grid side by side. The page is drawn first, then awaited, then
 * examined as a whole.
 */
import axe from "axe-core";
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { flag, text } from "../base/records/fields";
import { record } from "../base/records/record";
import { FileButton } from "./buttons/FileButton";
import { IconButton } from "./buttons/IconButton";
import { checkColumn } from "./grid/columns/kinds/checkColumn";
import { GridModel } from "./grid/GridModel";
import { Grid } from "./grid/view/Grid";
import { Region } from "./layouts/Region";
import { Split } from "./layouts/Split";
import { draw } from "./testing/draw";

class Sample extends record({ lot: text("A"), passed: flag(true) }) {}

test("axe-core finds no fault in a splitter, file buttons, and a grouped grid with check marks", async () => {
  const columns = [checkColumn<Sample>({ text: "Passed", dataIndex: "passed" })];
  const grid = new GridModel({ source: { records: [new Sample()] }, columns, drawsAll: true });
  grid.rows.grouping = { id: "lot", value: (sample) => sample.lot };
  const files = { pick: () => {} };
  const panel = <Grid grid={grid} label="Samples" />;
  draw(
    <main style={{ height: 300 }}>
      <Split region={new Region({ size: 200 })} side="left" label="Samples" collapsible panel={panel}>
        <FileButton files={files}>Browse</FileButton>
        <IconButton glyph="camera" label="Photo" files={files} />
      </Split>
    </main>,
  );
  // axe judges the elements present when it is called, so an audit before the grid has its rows
  // would pass without having seen a check mark.
  await expect.element(page.getByRole("checkbox", { name: "Passed" })).toBeVisible();
  const { violations } = await axe.run("main");
  // Reduced to rule and first element, so that a failure names both.
  expect(violations.map(({ id, nodes }) => [id, nodes[0].html])).toEqual([]);
});
