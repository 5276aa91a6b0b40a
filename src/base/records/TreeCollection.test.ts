/*
 * Runs a TreeCollection without a storage through loading, moving, removing and rejecting. Each
 * test starts from the same five nodes, and most compare the whole tree as one string, in which
 * brackets hold a node's children. Rejecting has to bring back both the parents and the order of
 * that start.
 */
import { autorun } from "mobx";
import { beforeEach, expect, test } from "vitest";
import { text } from "./fields";
import { record } from "./record";
import { TreeCollection } from "./TreeCollection";

class Item extends record({ id: text(), t: text("") }, { children: "items" }) {}

let tree: TreeCollection<Item>;
const node = (id: string) => tree.find(id) as Item;
const shape = (nodes = tree.records): string =>
  nodes
    .map((each) => each.id + (tree.childrenOf(each).length ? `(${shape(tree.childrenOf(each))})` : ""))
    .join(" ");

beforeEach(() => {
  tree = new TreeCollection(Item);
  tree.loadData([
    { id: "a", expanded: true, items: [{ id: "a1", items: [{ id: "a11" }] }, { id: "a2" }] },
    { id: "b", items: [] },
  ]);
});

test("nodes at any depth are found, with their place, their ancestors and what lies below them", () => {
  expect(shape()).toBe("a(a1(a11) a2) b");
  expect(tree.nodes.length).toBe(5);
  expect(tree.ancestorsOf(node("a11")).map((each) => each.id)).toEqual(["a1", "a"]);
  expect([tree.indexOf(node("a2")), tree.isLeaf(node("a2")), tree.isLeaf(node("a1"))]).toEqual([
    1,
    true,
    false,
  ]);
  // Open branches are kept by the inner key, so an id has to be turned into its node first.
  const isOpen = (id: string) => tree.expanded.has(node(id).key);
  expect([isOpen("a"), isOpen("a1")]).toEqual([true, false]);
  tree.reveal(node("a11"));
  expect(isOpen("a1")).toBe(true);
});

test("nodes are moved with all below them, never into themselves, and whoever draws the tree hears of it", () => {
  const shapes: string[] = [];
  autorun(() => shapes.push(shape()));
  tree.place([node("a1")], { before: node("b") });
  tree.place([node("b"), node("a2")], { under: node("a1"), before: node("a11") });
  // Here a1 is an ancestor of a11, so `place` returns before it touches anything. The autorun
  // therefore adds no entry for this call.
  tree.place([node("a1")], { under: node("a11") });
  tree.place([new Item({ id: "c" })], { under: node("a") });
  expect(shapes).toEqual(["a(a1(a11) a2) b", "a(a2) a1(a11) b", "a a1(b a2 a11)", "a(c) a1(b a2 a11)"]);
  tree.reject();
  expect(shape()).toBe("a(a1(a11) a2) b");
});

test("a removal takes along what lies below, and is one deletion", () => {
  tree.remove(node("a"));
  // All four nodes of the branch go, but a1, a2 and a11 each have a removed parent, which leaves
  // "a" alone.
  expect([shape(), tree.nodes.length, tree.removed.map((each) => each.id)]).toEqual(["b", 1, ["a"]]);
  tree.reject();
  expect(shape()).toBe("a(a1(a11) a2) b");
});

test("nested rows become new nodes; a record that lies in two branches is a node in each", () => {
  const [pasted] = tree.placeRows([{ id: "p", items: [{ id: "p1" }, { id: "p2" }] }], { before: node("b") });
  expect([shape(), pasted.isNew]).toEqual(["a(a1(a11) a2) p(p1 p2) b", true]);
  tree.loadData([
    { id: "x", items: [{ id: "z" }] },
    { id: "y", items: [{ id: "z" }] },
  ]);
  // The second z gets a record of its own; sharing one would move it to y and leave x empty.
  expect(shape()).toBe("x(z) y(z)");
});
