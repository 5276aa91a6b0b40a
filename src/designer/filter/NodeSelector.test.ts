/*
 * Checks which properties the selectors leave for components, both as the grid shows them and as a
 * page stores them. Each case of the table filters one node in both modes, against a shared
 * template; a separate test covers several nodes at once.
 */
import { expect, test } from "vitest";
import { Template } from "../../data/templates/Template";
import { type Configs, componentCatalog } from "../catalog/componentCatalog";
import type { FilteredNode } from "./Filter";
import { NodeSelector } from "./NodeSelector";

/**
 * The ids of the nodes below pick these entries: "copy" is found as a repeated data key, "view"
 * and "own" as list references.
 */
const template = new Template({
  repeaters: [{ from: "origin", to: ["copy"] }],
  lists: [
    { key: "view", listId: "1", type: "dataview" },
    { key: "own", listId: "2", type: "user" },
  ],
});

/**
 * Starts from the defaults of the type, as the filter expects unset properties to be present. The
 * id also serves as data key, and a layout adds a container around the node.
 */
function node(xtype: string, configs: Configs = {}, id = "a", layout?: string): FilteredNode {
  const parent = layout ? node("container", { layout_type: layout }) : undefined;
  return {
    xtype,
    itemId: id,
    dataKey: id,
    parent,
    configs: { ...componentCatalog.get(xtype)?.configs, ...configs },
  };
}

/**
 * Stands for a property that the result must not have.
 */
const gone = undefined;
/**
 * Both are needed for a search: without a list no reference is looked up, and without `dataListT`
 * the search is removed.
 */
const bound = { list: "L", dataListT: "name" };

// A case holds its title, the node, then what is shown and what is stored. In "a place", x is 0
// and counts as unset: the grid shows null, the page stores nothing, while y stays 5 in both.
test.each<[string, FilteredNode, Configs, Configs]>([
  ["what the type doesn't offer", node("label", { regex: "x" }), { regex: gone }, { regex: "x" }],
  [
    "a place",
    node("label", { x: 0, y: 5 }, "a", "absolute"),
    { x: null, y: 5, flex: gone },
    { x: gone, y: 5 },
  ],
  [
    "a place in a column",
    node("label", { y: 5 }, "a", "vbox"),
    { y: gone, flex: null, margin: null },
    { y: gone },
  ],
  [
    "a grid",
    node("panel", { layout_type: "grid", layout_align: "end" }),
    { layout_gap: null },
    { layout_align: gone },
  ],
  ["a source", node("textfield", {}, "copy"), { source: "origin" }, { source: gone }],
  [
    "a managed list",
    node("combo", bound, "own"),
    { dataListT: gone },
    { dataListT: gone, showAdvancedSearch: gone },
  ],
  [
    "a search button",
    node("combo", { ...bound, showAdvancedSearch: true }, "view"),
    { showAdvancedSearch: "optional" },
    { showAdvancedSearch: "optional", dataListT: "name", isLookup: gone },
  ],
  [
    "a column that is only looked up",
    node("listcol", { list: "L", editor_dataListT: "name", editor_showAdvancedSearch: "only" }, "view"),
    { editor_isLookup: gone, editor_editable: gone },
    { editor_isLookup: true, editor_forceSelection: gone },
  ],
  [
    "a link to a data view",
    node("vexo-formlink", { linkType: "dataview", dataViewName: "V", foreignKeyTpl: "{a}" }),
    { dataViewName: "V", foreignKeyTpl: gone },
    { dataViewName: "V", foreignKeyTpl: gone },
  ],
  [
    "a link of no type",
    node("vexo-formlink", { linkType: null }),
    { foreignKeyTpl: null, dataViewName: gone },
    { linkType: gone },
  ],
])("%s", (_, one, shown, stored) => {
  // Picks only the expected names, so a case says nothing about other properties. A missing one
  // reads as undefined and matches `gone`.
  const some = (expected: Configs, serialize: boolean) => {
    const configs = NodeSelector.filterConfigs([one], template, { serialize });
    return Object.fromEntries(Object.keys(expected).map((name) => [name, configs[name]]));
  };
  expect([some(shown, false), some(stored, true)]).toEqual([shown, stored]);
});

// 200 and "200" count as equal, and the first node's value is kept. The source is null because
// only the first field is repeated from "origin".
test("several components show what they have in common", () => {
  const fields = [
    node("textfield", { width: 200 }, "copy"),
    node("textfield", { fieldLabel: "B", width: "200" }),
  ];
  expect(NodeSelector.filterConfigs(fields, template)).toMatchObject({
    fieldLabel: null,
    width: 200,
    source: null,
  });
  // A label shares just these three with a text field; their order is that of the first node.
  const mixed = NodeSelector.filterConfigs([fields[0], node("label")], template);
  expect(Object.keys(mixed)).toEqual(["width", "height", "maxWidth"]);
  expect(() => NodeSelector.filterConfigs(fields, template, { serialize: true })).toThrow("Too many Nodes");
});
