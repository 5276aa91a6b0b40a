/*
 * Runs the tree of related documents through a whole portal, with the server's answers given by
 * hand. The tests start from a loaded list, set `expandedFormId`, answer the tree request that
 * follows, and then compare the tree, the list and the selection. The order of the answers
 * matters, since a request must have been made before it can be answered.
 */
import { expect, test, vi } from "vitest";
import { FormsRemote } from "../../../data/remoteForms/FormsRemote";
import { FormsRemoteChildren } from "../../../data/remoteForms/FormsRemoteChildren";
import { found, id, setUpPortal } from "../../testing/setUpPortal";

/**
 * The title is the number as text, so expectations can name documents by it.
 */
const node = (number: number, ...children: object[]) => ({
  formId: id(number),
  title: `${number}`,
  children,
});
const treeOf = (number: number) => `GET form/${id(number)}/tree`;

/**
 * Loads a list of documents 1 and 2. The loading isn't awaited, because it needs the answer that
 * is given after it. `expand` only changes the model; the tree controller reacts to that.
 */
async function withList() {
  const around = setUpPortal();
  const portal = around.open();
  void portal.browser.loader.loadForms();
  await (await around.last()).answer(
    found(...[1, 2].map((number) => ({ formId: id(number), hasTree: true }))),
  );
  const expand = (number: number) => portal.browser.model.set({ expandedFormId: id(number) });
  return { ...around, portal, browser: portal.browser, expand };
}

test("the tree shows parents above its document, shares edits with the list, and outlasts the portal", async () => {
  const { portal, browser, expand, last, open, asked, settle } = await withList();
  expand(1);
  await (await last(treeOf(1))).answer({ children: [node(8, node(9, node(1)))] });
  // Document 1 now has two records, one in the list and one in the tree. Lying below 8 and 9, the
  // one in the tree is highlighted.
  const [row, inTree] = [FormsRemote.find(id(1)), FormsRemoteChildren.find(id(1))];
  expect([browser.total, browser.map.mapStore.length, browser.map.highlightMap]).toEqual([3, 3, inTree]);

  const jobs = vi.spyOn(browser.actions.exports, "openDownloads").mockReturnValue();
  // Nothing is ticked, so the export takes the whole tree, parents first: 8, 9, 1.
  browser.actions.exports.getExcel({ flat: false });
  expect(jobs.mock.calls[0][0]?.[0].body).toEqual({ formIds: [8, 9, 1].map(id) });

  inTree?.set({ title: "Renamed" }, "edit");
  row?.load({ watching: true, leaf: false });
  // The title travels from tree to list and `watching` from list to tree, but `leaf` stays with
  // each record: the node has no children, whatever the list says.
  expect([row?.title, inTree?.watching, inTree?.leaf]).toEqual(["Renamed", true, true]);

  browser.current.selection.select(inTree ?? []);
  portal.end();
  const again = open().browser;
  await settle();
  // Still two requests, for the list and the tree: the reopened portal used what was loaded, and
  // found the tick again.
  expect([again.selected, asked.length]).toEqual([[inTree], 2]);
  const { grid } = again.tree.list;
  const top = grid.rows.rowOf(grid.rows.records[0]);
  // The top node is 8, not the expanded document, yet its expander closes the tree and gives the
  // list its total of 2 back.
  if (top) grid.toggle(top);
  await settle();
  expect([again.model.expandedFormId, again.total, again.selected]).toEqual([false, 2, []]);
});

test("only the answer for the open document counts, and an empty one closes the tree", async () => {
  const { browser, expand, last, notices } = await withList();
  expand(1);
  const older = await last(treeOf(1));
  expand(2);
  await (await last(treeOf(2))).answer({ children: [node(2, node(5))] });
  // This answer for document 1 comes after that for 2, and must neither replace the tree nor raise
  // a notice.
  await older.answer({ children: [node(1)] });
  expect([browser.tree.documents.map(({ title }) => title), notices.mock.calls]).toEqual([["2", "5"], []]);

  expand(7); // neither listed nor in the tree
  await (await last(`GET form/${id(7)}`)).answer({ formId: id(7) });
  // A root without children counts as no tree.
  await (await last(treeOf(7))).answer({ children: [node(7)] });
  expect([browser.tree.isShown, notices.mock.calls]).toEqual([false, [["No accessible data found."]]]);
});

test("deleting the last related document closes the tree, and refreshes the list that still shows it", async () => {
  const { browser, expand, last, asked, clock } = await withList();
  expand(1);
  await (await last(treeOf(1))).answer({ children: [node(1, node(2))] });
  // The root comes first in `documents`, so the slice leaves document 2 alone.
  const removed = browser.actions.removeForms(browser.tree.documents.slice(1));
  await clock.advance(100);
  await (await last(`DELETE form/${id(2)}`)).answer({});
  await removed;
  expect([await last(), browser.tree.isShown, FormsRemote.find(id(1))?.leaf]).toEqual([
    asked.at(-1),
    false,
    true,
  ]);
});

test("a document with two parents has one tick, and none once no open branch shows it", async () => {
  const { browser, expand, last } = await withList();
  expand(1);
  await (await last(treeOf(1))).answer({ children: [node(1, node(2, node(5)), node(3, node(5)))] });
  const { grid, selection } = browser.tree.list;
  const ticked = () => browser.selected.map(({ title }) => title).join();
  // The nodes without title 5 are 1, 2 and 3; the root is skipped, which leaves the two parents.
  const [, left, right] = FormsRemoteChildren.nodes.filter(({ title }) => title !== "5");
  for (const branch of [left, right]) grid.rows.open(branch);
  const [first, second] = FormsRemoteChildren.nodes.filter(({ title }) => title === "5");

  browser.current.checkAll();
  // Unticking one node of document 5 unticks the other as well.
  selection.toggle(second);
  expect([ticked(), selection.has(first)]).toEqual(["1,2,3", false]);
  browser.current.checkAll();
  grid.rows.close(left);
  // Closing one parent keeps the tick of 5, as the other parent still shows it.
  expect(ticked()).toBe("1,2,5,3");
  grid.rows.close(right);
  expect(ticked()).toBe("1,2,3");
  // All that is visible is ticked by now, so this clears the ticks.
  browser.current.checkAll();
  expect(ticked()).toBe("");
});

test("a document with two parents counts once, and leaves both when it is deleted", async () => {
  const { browser, expand, last, clock } = await withList();
  expand(1);
  await (await last(treeOf(1))).answer({ children: [node(1, node(5), node(2, node(5)))] });
  browser.current.checkAll();
  // Four nodes, but three documents.
  expect([browser.total, browser.selected.length]).toEqual([3, 3]);
  const removed = browser.actions.removeForms([FormsRemoteChildren.find(id(5))!]);
  await clock.advance(100);
  await (await last(`DELETE form/${id(5)}`)).answer({});
  await removed;
  expect(FormsRemoteChildren.nodes.map(({ title }) => title)).toEqual(["1", "2"]);
});
