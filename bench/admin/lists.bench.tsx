/*
 * Times the list editor and the key picker against plain baselines, with the ratios printed by
 * `compare`. One tree of 10,000 items feeds both the bare tree and the editor, so the ratio shows
 * what the editor adds. The opening comparison builds new grids in each run, while the later ones
 * share one pair of drawn grids, so state carries over from run to run.
 */
import { test } from "vitest";
import { page } from "vitest/browser";
import { ListItemsController } from "../../src/admin/lists/ListItemsController";
import { KeyPickers } from "../../src/admin/relationships/KeyPickers";
import { TreeCollection } from "../../src/base/records/TreeCollection";
import type { StoredItem } from "../../src/base/templates/StoredItem";
import { List } from "../../src/data/lists/List";
import { ListItem } from "../../src/data/lists/ListItem";
import { Template } from "../../src/data/templates/Template";
import { GridModel } from "../../src/ui/grid/GridModel";
import { Grid } from "../../src/ui/grid/view/Grid";
import { ViewController } from "../../src/ui/screens";
import { draw } from "../../src/ui/testing/draw";
import { compare } from "../compare";
import { drawNow } from "../draw";

/**
 * Takes the first number as the size of this level and passes the rest down, so [100, 9, 10] gives
 * 100 + 900 + 9,000 items. When no number is left, `count` is undefined and the list is empty,
 * which ends the recursion. Ids grow from the path, such as .0.3.7, and are therefore unique.
 */
function level([count, ...below]: number[], path = ""): StoredItem[] {
  return Array.from({ length: count ?? 0 }, (_, n) => {
    const id = `${path}.${n}`;
    return { id, t: `Item ${id}`, v: id, tr: { de: `Eintrag ${id}` }, items: level(below, id) };
  });
}

const items = level([100, 9, 10]);
const lines = Array.from({ length: 5000 }, (_, n) => `New ${n}\tN${n}\tNeu ${n}`).join("\n");

class Opener extends ViewController {
  override readonly model = { userCanEditLists: true };
}

const editor = () => new ListItemsController(new List({ valueField: true, items }), new Opener(undefined));

function bareTree() {
  const tree = new TreeCollection(ListItem);
  tree.loadData(items);
  const grid = new GridModel<ListItem>({
    source: tree,
    columns: [
      { dataIndex: "t", tree: true, flex: 1, editor: { xtype: "textfield" } },
      { dataIndex: "v" },
      { id: "menu" },
      { id: "de", value: (item) => item.tr.de },
    ],
  });
  return { tree, grid };
}

function show(...grids: GridModel<ListItem>[]): void {
  // The key comes from the first record, so a grid whose source is empty would throw here.
  const drawn = grids.map((grid) => (
    <Grid key={grid.rows.source.records[0].key} grid={grid} style={{ height: 600 }} />
  ));
  drawNow(() => draw(drawn));
}

test("a list of 10,000 items in three levels", async () => {
  await page.viewport(1280, 1300);
  await compare("Open", { "bare tree": () => show(bareTree().grid), editor: () => show(editor().grid) });

  const [bare, edited] = [bareTree(), editor()];
  show(bare.grid, edited.grid);
  // Goes up with every change, so no run writes a text that an earlier run wrote.
  let turn = 0;
  const change = ({ editing, rows, columns }: GridModel<ListItem>) =>
    drawNow(() => editing.change(rows.records[3], columns.shown[0], `Text ${turn++}`));
  const often = (grid: GridModel<ListItem>) => () => Array.from({ length: 50 }, () => change(grid));
  await compare("Change one text, 50 times", { "bare tree": often(bare.grid), editor: often(edited.grid) });
  await compare("Save after a burst of changes", {
    "a copy of the items": () => structuredClone(items),
    editor: () => {
      // Gives each run something new to save; the change itself is part of the measured time.
      change(edited.grid);
      edited.savePending();
    },
  });

  const readLines = () =>
    lines
      .split("\n")
      .map((line) => line.split("\t"))
      .map(([t, v, f]) => ({ t, v, f }));
  await compare(
    "Import 5,000 lines",
    {
      "bare tree": () => drawNow(() => bare.tree.placeRows(readLines())),
      editor: () => drawNow(() => edited.importText(lines)),
    },
    7,
  );
  edited.end();
});

test("a relationship's key picker for a template of 1,000 fields", async () => {
  // 7919 shares no factor with 1,000, so the names are a shuffle without repeats: n = 1 gives
  // Field 919 and n = 2 gives Field 838.
  const keyMap = Array.from({ length: 1000 }, (_, n) => ({
    key: `k${n}`,
    name: `Field ${(n * 7919) % 1000}`,
  }));
  const template = new Template({ keyMap: keyMap as never });
  await compare("List the keys", {
    "sorted by name": () => keyMap.toSorted((a, b) => a.name.localeCompare(b.name)),
    picker: () => new KeyPickers(template, template).source.records,
  });
});
