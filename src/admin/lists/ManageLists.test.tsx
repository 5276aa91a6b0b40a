/*
 * Draws the real list manager in a browser against canned server answers, then checks three
 * things: what the grid shows, what the `Lists` records hold and which requests went out. Tests
 * start with `open`, which fills `Lists`, draws the screen and selects one list, and go on through
 * clicks, keys or the controller. A later `answerRequests` replaces the answers for the next step,
 * so it has to come before the action that sends the request. `Lists` and `separators` are shared
 * by the tests and put back after each one.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { separators } from "../../base/numbers/numberFormat";
import { Account } from "../../core/session/Account";
import { answerRequests } from "../../core/testing/answerRequests";
import { ListService } from "../../data/lists/ListService";
import { Lists } from "../../data/lists/Lists";
import { ViewController } from "../../ui/screens";
import { button } from "../../ui/testing/button";
import { drawScreen } from "../../ui/testing/draw";
import { cell, typeInto } from "../testing";
import ManageLists from "./ManageLists";
import type { ManageListsController } from "./ManageListsController";

/**
 * The spaces around Red show whether a text was merely displayed or went through the editor, which
 * trims it. Wine has no weight of its own and thus shows the 1.125 of Red, while `since` applies
 * to level 2 only. `note` belongs to no column and must survive edits.
 */
const colors = {
  listId: "1",
  name: "Colors",
  visibleToAll: true,
  maxLevels: 2,
  customFields: [
    { name: "weight", displayName: "Weight", type: "number", passToChildren: true },
    { name: "since", displayName: "Since", type: "date", limitToLevels: [2] },
  ],
  items: [
    {
      t: " Red ",
      tr: { de: "Rot" },
      cf: { weight: 1.125 },
      note: "kept",
      items: [{ t: '"Wine"', cf: { since: "2025-03-01" } }],
    },
  ],
};
/**
 * Not visible to all, and every item needs a zip, so an item typed with just a text makes the list
 * invalid.
 */
const towns = {
  listId: "2",
  name: "Cités",
  lastChange: "2025-01-01",
  customFields: [{ name: "zip", type: "string", required: true }],
  items: [{ id: "t", t: "Voss", cf: { zip: "5700" } }],
};
/**
 * With an `itemListId`, texts come from a built-in table.
 */
const lands = { listId: "3", name: "Lands", itemListId: "countries", items: [] };

beforeEach(async () => {
  await page.viewport(1700, 800);
  vi.spyOn(Account, "ensureLogin").mockResolvedValue(undefined as never);
});
// `separators` is a shared object that one test changes, so its members are restored in place.
afterEach(() => {
  vi.unstubAllGlobals();
  Lists.reset();
  Object.assign(separators, { decimal: ".", thousands: "," });
});

/**
 * Answers are set up before drawing because the controller of an editor starts a full sync in its
 * constructor.
 */
async function open(name: string, userCanEditLists = true) {
  const sent = answerRequests({
    "list/sync/": { body: [colors, towns, lands] },
    "list/1": { body: { listId: "1" } },
  });
  // A reader's controller doesn't sync, so the records are loaded directly, with the `listId` as
  // their `id`.
  if (!userCanEditLists) Lists.loadData([colors, towns].map((list) => ({ ...list, id: list.listId })));
  const parent = new (class extends ViewController {
    /**
     * The controller reads this permission from its parent while its fields are initialized, so
     * the parent must exist first.
     */
    override readonly model = { userCanEditLists };
  })(undefined);
  const lists = drawScreen(ManageLists, undefined, { parent }).controller as ManageListsController;
  await select(name);
  // Looked up after the click, which needs the list's row on screen and so comes after the records
  // have arrived.
  return { lists, sent, list: Lists.records.filter((list) => list.name === name)[0] };
}

const select = (name: string) => page.getByRole("gridcell", { name }).click();
/**
 * Empty cells count with their placeholder, "Input new item".
 */
const texts = () => [...document.querySelectorAll("[data-column=t]")].map(({ textContent }) => textContent);
/**
 * Rows are counted from 1 as displayed, so expanding row 1 makes its first child row 2.
 */
const expand = (row: number) =>
  userEvent.click(cell(row, "t").element().querySelector(".grid-opener") as Element);

async function choose(row: number, entry: string) {
  await cell(row, "menu").getByRole("button").click();
  await page.getByRole("menuitem", { name: entry }).click();
}

test("looking at a list changes nothing; the last edit reaches its own list, and the upload", async () => {
  const { lists, list } = await open("Colors");
  await expand(1);
  await expect.element(cell(2, "cf-weight")).toHaveTextContent("1.125");
  await choose(1, "Insert Above");
  await select("Cités");
  expect(list.dirty).toBe(false);

  // Selecting the list again builds a new editor with Red collapsed, so row 2 is now the empty row
  // at the end. Blue is typed without Enter: switching to another list has to save it, and to
  // Colors rather than to the newly selected list.
  await select("Colors");
  await cell(2, "t").click();
  await userEvent.keyboard("Blue");
  await select("Cités");
  expect(list.items).toMatchObject([{ t: "Red", tr: { de: "Rot" }, note: "kept" }, { t: "Blue" }]);
  expect(Lists.records.filter(({ dirty }) => dirty)).toEqual([list]);

  await select("Colors");
  const editor = lists.items;
  editor?.importText("Green");
  editor?.savePending();
  // The answer echoes the items, so it is made after `savePending` has put Green among them. The
  // clone keeps the answer from sharing objects with the list.
  const sent = answerRequests({ "list/1": { body: { listId: "1", items: structuredClone(list.items) } } });
  await lists.upload(list);
  expect(sent.at(-1)?.body).toMatchObject({ items: [{ t: "Red" }, { t: "Blue" }, { t: "Green" }] });
  expect(list.dirty).toBe(false);
  // The upload's answer must not replace the editor of a list that stays selected.
  expect(lists.items).toBe(editor);
});

test("every level ends with an empty row, a parent stays one, and levels limit nesting and fields", async () => {
  const { lists, list } = await open("Colors");
  await expand(1);
  // Row 1 is on level 1 and `since` is limited to level 2, so the click opens no editor. Row 2 is
  // on level 2, the deepest that `maxLevels` allows, and thus offers no nesting.
  await cell(1, "cf-since").click();
  expect(lists.items?.grid.editing.edit).toBeUndefined();
  await cell(2, "menu").getByRole("button").click();
  await expect.element(page.getByRole("menuitem", { name: "Insert Nested" })).not.toBeInTheDocument();
  await page.getByRole("menuitem", { name: "Remove" }).click();
  await typeInto(1, "t", "{Backspace}");
  await typeInto(3, "t", "Blue");
  await choose(3, "Insert Nested");
  await userEvent.keyboard("Navy{Enter}{Escape}");
  const empty = "Input new item";
  // From the top: Red with its text erased, the empty row below it, Blue, Navy, the empty row
  // after Navy and the one ending the top level. Of the empty ones, only the former Red is saved,
  // as it is a real item.
  expect(texts()).toEqual([empty, empty, "Blue", "Navy", empty, empty]);
  await expect
    .poll(() => list.items)
    .toMatchObject([
      { t: "", items: [] },
      { t: "Blue", items: [{ t: "Navy" }] },
    ]);
});

test.each([false, true])(
  "items are typed line by line, also while they can be removed: %s",
  async (isEdit) => {
    const { lists, list } = await open("Colors");
    if (isEdit) await button("Edit").click();
    await cell(2, "t").click();
    // The last Enter leaves an empty row, which must not become an item.
    await userEvent.keyboard("Blue{Enter}Green{Enter}{Enter}");
    lists.items?.savePending();
    expect(list.items.map(({ t }) => t)).toEqual(["Red", "Blue", "Green"]);
  },
);

test("a language that is deselected leaves the list, and comes back with its texts", async () => {
  const { list } = await open("Colors");
  await button("Select Translations").click();
  // The first click deselects German and empties `tr`; the second selects it again and must bring
  // back "Rot".
  for (const tr of [{}, { de: "Rot" }]) {
    await page.getByRole("menuitemcheckbox", { name: "German" }).click();
    await expect.poll(() => list.items[0].tr).toEqual(tr);
  }
});

test("what is copied comes back with its types, also with a decimal comma; a refused copy says so", async () => {
  // With these separators, "1.125" read as a number would be 1125, so the weight shows whether
  // copying and importing agree on the format.
  Object.assign(separators, { decimal: ",", thousands: "." });
  // The refusal triggers the message, and the mock still records the text, which is then pasted by
  // hand.
  const writeText = vi.spyOn(navigator.clipboard, "writeText").mockRejectedValue(new Error("Denied"));
  const { list } = await open("Colors");
  await button("Copy to Clipboard").click();
  await expect.element(page.getByText("Could not copy.")).toBeVisible();
  await button("Import from Clipboard").click();
  await page.getByRole("textbox", { name: "Import Data to List" }).fill(writeText.mock.calls[0][0]);
  await button("OK").click();
  const red = {
    t: "Red",
    tr: { de: "Rot" },
    cf: { weight: 1.125 },
    items: [{ t: '"Wine"', cf: { since: "2025-03-01" } }],
  };
  // The import is appended to the existing Red. Its heading line arrives as an item of its own,
  // whose "Weight" and "Since" stay text because they fit neither type.
  await expect
    .poll(() => list.items)
    .toMatchObject([red, { t: "Items", cf: { weight: "Weight", since: "Since" } }, red]);
});

test("a list without a required value is not uploaded, and keeps its changes when discarding fails", async () => {
  const { sent } = await open("Cités");
  await typeInto(2, "t", "Arna");
  await expect.element(page.getByText("zip is required.")).toBeVisible();
  await button("Upload").last().click();
  await expect.element(page.getByText("Invalid list.")).toBeVisible();
  // The one request is the sync from opening; the refused upload sent nothing.
  expect(sent).toHaveLength(1);

  // Offline, both items stay; once the server answers, only its single item is left.
  for (const [answer, count] of [
    ["offline", 2],
    [{ body: [towns] }, 1],
  ] as const) {
    const asked = answerRequests({ "list/sync/": answer });
    // Discarding clears the selection, so the second round has to select the list again.
    await select("Cités");
    await button("Discard Changes").click();
    await button("Yes").click();
    // Waiting for the request matters: the count is 2 before anything has happened, too.
    await expect.poll(() => asked.length && Lists.findBy("listId", "2")?.items.length).toBe(count);
  }
});

test.each([
  ["drops the list", []],
  ["brings a newer version", [{ ...towns, lastChange: "2025-02-02", items: [{ t: "Bergen" }] }]],
])("what is being typed outlasts a synchronization that %s", async (_, body) => {
  // Arna is still in the open cell editor when the sync runs. In both cases the list must end up
  // dirty with the typed item, and keep its old `lastChange` instead of taking over the server's
  // version.
  await open("Cités");
  await cell(2, "t").click();
  await userEvent.keyboard("Arna");
  answerRequests({ "list/sync/": { body } });
  await ListService.sync();
  await expect
    .poll(() => Lists.findBy("listId", "2")?.getData())
    .toMatchObject({ dirty: true, lastChange: towns.lastChange, items: [{ t: "Voss" }, { t: "Arna" }] });
});

test.each([
  ["Yours", "Arna", false],
  ["Theirs", "Bergen", false],
  ["Cancel", "Arna", true],
])("what two people have changed is asked about, and the answer is %s", async (answer, text, isDirty) => {
  const { lists, list } = await open("Cités");
  await typeInto(1, "t", "Arna");
  // Keeping the id makes both sides change the same item, which is what raises the question.
  const theirs = { ...towns, lastChange: "2025-02-02", items: [{ ...towns.items[0], t: "Bergen" }] };
  answerRequests({ "list/2": { status: 409 }, "list/sync/": { body: [theirs] } });
  // Not awaited here, since the upload can't finish before the question is answered.
  const uploading = lists.upload(list);
  await expect.element(page.getByText("Yours: Arna. Theirs: Bergen.")).toBeVisible();
  // Replaces the 409 before the click, because "Yours" and "Theirs" both upload again with the
  // chosen text. "Cancel" sends nothing and leaves the list dirty.
  const sent = answerRequests({ "list/2": { body: { listId: "2", lastChange: "2025-03-03" } } });
  await button(answer).click();
  await uploading;
  expect([list.items[0].t, list.dirty]).toEqual([text, isDirty]);
  expect(sent.map(({ body }) => body)).toMatchObject(isDirty ? [] : [{ items: [{ t: text }] }]);
});

test("a name is found with its accents, and its changes stay when the sign-in is cancelled", async () => {
  const { lists, list } = await open("Cités");
  lists.grid.search("cités");
  expect(lists.grid.rows.records).toEqual([list]);
  await typeInto(2, "t", "Arna");
  // Clearing forgets earlier calls, so the one settled result awaited below belongs to this
  // discard.
  const signIn = vi.mocked(Account.ensureLogin).mockClear().mockRejectedValue(new Error("Cancelled"));
  await button("Discard Changes").click();
  await button("Yes").click();
  await expect.poll(() => signIn.mock.settledResults.length).toBe(1);
  expect([Lists.findBy("listId", "2"), list.items.length]).toEqual([list, 2]);
});

test("items that share an id are all kept", async () => {
  const { lists, list } = await open("Cités");
  // The import then makes the editor write all items back, where rows told apart by id alone would
  // lose one.
  list.set({ items: ["Voss", "Arna"].map((t) => ({ id: "same", t })) });
  lists.items?.importText("Os");
  await expect.poll(() => list.items.map(({ t }) => t)).toEqual(["Voss", "Arna", "Os"]);
});

test("the short value follows a text from a reference table", async () => {
  const { list } = await open("Lands");
  await typeInto(1, "t", "NORWAY");
  await expect.poll(() => list.items).toMatchObject([{ t: "NORWAY", v: "NO" }]);
});

test("a reader sees the lists that are visible to all, and changes nothing", async () => {
  const { lists, sent } = await open("Colors", false);
  await cell(1, "t").click();
  // A reader gets the text untrimmed, no empty row for input and no cell editor, and causes no
  // request.
  expect([texts(), lists.items?.grid.editing.edit, sent]).toEqual([[" Red "], undefined, []]);
  lists.grid.search("Cités");
  expect(lists.grid.rows.records).toEqual([]);
});
