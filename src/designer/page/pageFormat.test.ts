/*
 * Runs stored pages through `PageTree` and back, and checks which values survive, which are
 * dropped and which are converted on the way. Most cases load a template's first page into a tree,
 * change a node or the key map, then serialize again and compare. The last one leaves the tree out
 * and checks the template's own key map.
 */
import { expect, test } from "vitest";
import type { PageComponent } from "../../base/templates/PageComponent";
import { pageOf, templateOf } from "../testing/openDesigner";
import { newNodeData } from "./FormEditorNode";
import { PageTree } from "./PageTree";

function load(items: PageComponent[], parts?: object) {
  const template = templateOf([pageOf(items)], parts);
  const tree = new PageTree(template);
  tree.deserializeTree(template.pages[0]);
  // `stored` is a function so that it serializes anew and sees what a test has configured since
  // loading.
  return { template, tree, node: tree.root.children[0], stored: () => tree.serializeTree().items![0] };
}

test("a page comes back as it was stored, with all that this version doesn't know", () => {
  const { template, tree } = load([
    { xtype: "textarea", key: "a", keyName: "A", export: true, width: "50%", leftOver: 1, margin: "0 4" },
    { xtype: "label", style: { "font-size": "12px", "line-height": "1.5em", borderWidth: 0 } },
    { xtype: "hologram", key: "h", beam: { x: 0 }, items: [{ xtype: "textfield", key: "inner", value: "" }] },
    {
      xtype: "table",
      key: "t",
      columns: [{ xtype: "gridcolumn", columns: [{ xtype: "gridcol", key: "c" }] }],
    },
    { xtype: "radiogroup", key: "g", shallow: true, columns: 2, items: [{ xtype: "radio", key: "r" }] },
    { xtype: "panel", dockedItems: [{ xtype: "label", itemId: "_bar", dock: "top" }] },
  ]);
  expect(tree.serializeTree()).toEqual(template.pages[0]);
  // A shallow group adds nothing to the keys below it, so "r" stays "r", while the table makes "c"
  // into "t.c". What is inside an unknown component gets no node: it is kept whole in its parent.
  expect(["_r", "_c", "_inner"].map((itemId) => tree.nodeOf(itemId)?.dataKey)).toEqual([
    "r",
    "t.c",
    undefined,
  ]);
});

test("a loaded component has no defaults but `multiline`; a new one has all", () => {
  const { tree, node } = load([
    { xtype: "textarea", key: "a" },
    { xtype: "photofield", key: "b" },
  ]);
  // Loading sets each property that can be stored to null unless the page has it. `multiline` is
  // never stored, so it keeps the default of its type.
  expect(node.configs).toMatchObject({ fieldLabel: null, multiline: true });
  tree.insertNode(newNodeData("photofield"), { under: tree.root });
  const [, loaded, added] = tree.serializeTree().items!;
  expect(loaded).toEqual({ xtype: "photofield", itemId: "_b", key: "b" });
  expect(added).toMatchObject({ key: "c", width: 380, height: 285, style: { borderWidth: "1px" } });
});

// " 120px" is trimmed and parsed to 120; "abc" gives NaN, which is left out like an empty text. An
// underscore in a name leads one object deeper.
test.each([
  [{ width: " 120px" }, { width: 120 }],
  [{ width: "abc", text: "" }, {}],
  [{ "style_font-size": 12 }, { style: { "font-size": "12px" } }],
  [{ source: "a", multiline: true, x: 10 }, {}],
])("%j is stored as %j", (configs, expected) => {
  const { node, stored } = load([{ xtype: "label" }]);
  node.configure(configs);
  expect(stored()).toEqual({ xtype: "label", itemId: "_label", ...expected });
});

test("the schema's flags win, unless it has the key twice, and a missing key is drawn", () => {
  const { template, tree } = load([{ xtype: "vexo-tagfield", key: "a" }, { xtype: "textfield" }]);
  template.set({ keyMap: template.keyMap.map((row) => ({ ...row, indexed: true })) });
  tree.deserializeTree(template.pages[0]);
  const page = tree.serializeTree();
  expect(page.items).toMatchObject([{ indexed: true }, { key: "b" }]);
  // With two rows for one key, neither counts, so the flag is read from the stored component and
  // stays true.
  const pasted = template.keyMap.map((row) => ({ ...row, indexed: false }));
  template.set({ keyMap: [...template.keyMap, ...pasted] });
  tree.deserializeTree(page);
  expect(tree.serializeTree()).toEqual(page);
});

test("the schema keeps the custom fields of a list that isn't on the device", () => {
  const { template } = load([{ xtype: "combo", key: "a", saveCustomFields: true }], {
    lists: [{ key: "_a", listId: "away", type: "user" }],
  });
  const [value, display, filter] = template.keyMap;
  // The custom row goes between value and display: the comparison is by position and length, so a
  // lost or moved row fails.
  const keyMap = [value, { ...display, key: "a-size", type: "number" }, display, filter];
  template.set({ keyMap });
  template.updateProperties();
  expect(template.keyMap).toMatchObject(keyMap.map(({ key, type }) => ({ key, type })));
});
