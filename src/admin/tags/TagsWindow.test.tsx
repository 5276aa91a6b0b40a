/*
 * Drives the tags window in a real browser against served lists, and checks what reaches the
 * server, the listed documents and the embedded layer. Most of the tests start with open, which
 * returns the list of writes. That list goes on filling while a test works, so it is polled until
 * it holds what is expected. Closing the window matters in several tests, because the tags are
 * handed over then.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { ZaduVoz } from "../../core/embedding/ZaduVoz";
import { FormsRemote } from "../../data/remoteForms/FormsRemote";
import { Tags } from "../../data/tags/Tags";
import { button } from "../../ui/testing/button";
import { drawScreen } from "../../ui/testing/draw";
import { tagNames } from "../names";
import { cell, serveLists, typeInto } from "../testing";
import TagsWindow from "./TagsWindow";

/**
 * The ids "gone" and "r0" have no record on purpose, to show how unresolved ids fare. "<b>" must
 * appear as text, not as markup. Tag 2 is for everybody, and tag 3 comes from a partner, as its
 * origin id tells.
 */
const lists = {
  "tag/": [
    { tagId: "1", name: "Café <b>", templateIds: ["gone"], userRoleIds: ["r1", "r0"], syncInject: true },
    { tagId: "2", name: "Urgent", authorizeAll: true },
    { tagId: "3", name: "Theirs", syncInjectOriginId: "9", authorizations: ["u1"] },
  ],
  "account/role/": [
    { roleId: "r1", name: "Prüfer" },
    { roleId: "r2", name: "Lab" },
  ],
  "users/profile/": [{ userId: "u1", name: "Zoë", email: "z@vexo.example" }],
};
const setTags = vi.fn();

beforeEach(async () => {
  await page.viewport(1600, 800);
  // The controller asks for this service when the window has ended, and hands it the saved tags.
  vi.spyOn(ZaduVoz, "getAppService").mockResolvedValue({ getTagService: () => ({ setTags }) } as never);
});

/**
 * The lists must be served before the window is drawn, as its controller starts loading at once.
 * Waiting for the first tag ensures that a test doesn't act on an empty grid.
 */
async function open(failing?: string[]) {
  const writes = serveLists(lists, failing);
  drawScreen(TagsWindow, undefined);
  await expect.element(page.getByText("Café <b>")).toBeVisible();
  return writes;
}

const names = () => [...document.querySelectorAll("[data-column=name]")].map((name) => name.textContent);

async function search(term: string) {
  await page.getByLabelText("Search").fill(term);
  await userEvent.keyboard("{Enter}");
}

test("a search finds names, roles and users, typed with accents or without", async () => {
  await open();
  // Each term takes another way: a name without its accent, a name in capitals, the role r1 of tag
  // 1, and the user u1 of tag 3.
  const cases = { cafe: "Café <b>", URGENT: "Urgent", Prüfer: "Café <b>", zoe: "Theirs" };
  for (const [term, found] of Object.entries(cases)) {
    await search(term);
    await expect.poll(names).toEqual([found]);
  }
});

// The new row doesn't match "urgent", yet it must stay visible so that its name can be typed.
test("a new tag shows during a search, and is sent, offered and handed over once it has a name", async () => {
  const writes = await open();
  await search("urgent");
  const typesName = () => document.activeElement?.matches("[data-column=name] input");
  await button("Add Tag").click();
  await expect.poll(typesName).toBe(true);
  await userEvent.keyboard("Late{Enter}");
  // The double click leaves a single unnamed row: 3 served tags, "Late" and this one make 5
  // records, of which 4 are offered by name. After closing, the unnamed one is gone and was never
  // sent.
  await button("Add Tag").dblClick();
  await expect.poll(() => tagNames.records.length).toBe(4);
  expect(Tags.records.length).toBe(5);
  await button("Close").click();
  await expect.poll(() => setTags.mock.lastCall?.[0].length).toBe(4);
  expect(Tags.records.length).toBe(4);
  expect(writes).toEqual([expect.stringMatching(/^POST tag\/ .*"Late"/)]);
});

// "r0" belongs to no known role. Choosing "Lab" must append "r2" and keep "r0" instead of dropping
// what can't be shown.
test("an id without a name survives an edit of its cell", async () => {
  const writes = await open();
  await cell(1, "userRoleIds").click();
  await page.getByRole("option", { name: "Lab" }).click();
  // Leaving the cell ends the edit, which sends it.
  await page.getByLabelText("Search").click();
  await expect
    .poll(() => writes)
    .toEqual([expect.stringMatching(/^PUT tag\/1 {"userRoleIds":\["r1","r0","r2"\]/)]);
});

// The clicks on tags 3 and 2 must leave no trace among the writes.
test("a partner's tag, and the roles of a tag for everybody, can't be changed; withdrawing asks", async () => {
  const writes = await open();
  await cell(3, "lockForm").getByRole("checkbox").click();
  await cell(2, "userRoleIds").click();
  await expect.element(page.getByText("All users authorized.")).toBeVisible();
  for (const answer of ["No", "Yes"]) {
    await cell(1, "syncInject").getByRole("checkbox").click();
    await button(answer).click();
  }
  // One write for two answers: "No" sent nothing, and "Yes" withdrew the tag.
  await expect.poll(() => writes).toEqual(['PUT tag/1 {"syncInject":false}']);
});

// "urgent" differs from the name in its first letter, so confirming it sends nothing. The second
// attempt is sent and refused, and the tag returns to its old place between 1 and 3.
test("deleting takes the exact name, and a refused deletion puts the tag back", async () => {
  const writes = await open(["DELETE tag/2"]);
  await cell(2, "row-number").click();
  for (const typed of ["urgent", "Urgent"]) {
    await button("Delete Tag").click();
    await page.getByRole("textbox", { name: 'Delete Tag "Urgent"?' }).fill(typed);
    await button("Yes").click();
  }
  await expect.poll(() => writes).toEqual(["DELETE tag/2"]);
  await expect.poll(() => Tags.records.map(({ tagId }) => tagId)).toEqual(["1", "2", "3"]);
});

test.each([
  { failing: [], shown: ["Teashop"] },
  { failing: ["DELETE tag/2"], shown: ["Teashop", "Urgent"] },
])("listed documents show what became of their tags, %o", async ({ failing, shown }) => {
  // taggedHereBy belongs to the document, not to the tag, and must survive the renaming.
  const tagInfo = { 1: { name: "Café <b>", taggedHereBy: "Minh" }, 2: { name: "Urgent" } };
  FormsRemote.loadData([{ formId: "f", tagInfo }]);
  // serveLists resets the tags, roles and profiles, but not the documents, which would otherwise
  // leak into the next test.
  onTestFinished(() => FormsRemote.reset());
  await open(failing);
  await typeInto(1, "name", "Teashop");
  await cell(2, "row-number").click();
  await button("Delete Tag").click();
  await page.getByRole("textbox", { name: 'Delete Tag "Urgent"?' }).fill("Urgent");
  await button("Yes").click();
  await button("Close").click();
  const names = () => Object.values(FormsRemote.records[0].tagInfo).map(({ name }) => name);
  await expect.poll(names).toEqual(shown);
  expect(FormsRemote.records[0].tagInfo[1].taggedHereBy).toBe("Minh");
});

test("listed documents show what a colleague has renamed, also while the embedded layer is on its way", async () => {
  // This promise never settles, so the test passes only if the documents are updated without
  // waiting for the layer.
  vi.spyOn(ZaduVoz, "getAppService").mockReturnValue(new Promise(() => {}));
  FormsRemote.loadData([{ formId: "f", tagInfo: { 2: { name: "Soon" } } }]);
  onTestFinished(() => FormsRemote.reset());
  // Tags loaded before the window opens count as what the documents know. The server then answers
  // "Urgent" for tag 2, and closing passes on the difference.
  Tags.loadData([{ tagId: "2", name: "Soon" }]);
  await open();
  await button("Close").click();
  await expect.poll(() => FormsRemote.records[0].tagInfo[2].name).toBe("Urgent");
});

// open isn't used here, as it would wait for a tag to appear. The test ends when the window
// reports that it has closed.
test("the window closes when something can't be loaded", async () => {
  serveLists(lists, ["GET account/role/"]);
  await drawScreen(TagsWindow, undefined).closed;
});
