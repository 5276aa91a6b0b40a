/*
 * Checks what turning a tag over does to documents and what the user is told. A Form that has been
 * added to Forms changes on the device alone, while other documents go through FormService.tag,
 * which a spy answers here. Tests get a loaded menu from menuFor, turn a tag over with press and
 * read the outcome from the documents, the menu's counts or the spied messages.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Answer, RequestError } from "../../base/transfer/http";
import { Account } from "../../core/session/Account";
import { CurrentUser } from "../../core/session/CurrentUser";
import { Form } from "../../data/documents/Form";
import { FormService } from "../../data/documents/FormService";
import { Forms } from "../../data/documents/Forms";
import { FormIO } from "../../data/remoteForms/FormIO";
import { FormsRemote } from "../../data/remoteForms/FormsRemote";
import { Tag } from "../../data/tags/Tag";
import { TagService } from "../../data/tags/TagService";
import { Progress } from "../../ui/boxes/Progress";
import { UI } from "../../ui/UI";
import { MenuController } from "./MenuController";
import { tellTagger } from "./tellTagger";

/**
 * The order differs from the menu's, which sorts by group and then name: "Urgent" has no group and
 * comes first, then "Approved" and "Rejected", so u, a, r.
 */
const tags = [
  { tagId: "r", name: "Rejected", group: "Decision" },
  { tagId: "u", name: "Urgent" },
  { tagId: "a", name: "Approved", group: "Decision" },
];
const old = { old: { name: "Not offered any more" } };
/**
 * One spy serves all tests and is reset after each, so a test that reaches the server's path sets
 * its own answer.
 */
const tag = vi.spyOn(FormService, "tag");

beforeEach(() => {
  // The menu sorts the array it receives in place. A new one for each call keeps the order of the
  // shared list, from which a later test takes an item by index.
  vi.spyOn(TagService, "getAuthorizedTags").mockImplementation(async () => tags.map((each) => new Tag(each)));
});
afterEach(() => {
  Forms.withoutWriting(() => Forms.reset());
  FormsRemote.reset();
  tag.mockReset();
});

async function menuFor(...forms: (Form | FormIO)[]) {
  const menu = new MenuController(() => forms);
  await menu.load();
  // The id has to be among the tags that the menu has loaded; for another one, find gives
  // undefined and turnOver fails.
  const press = (tagId: string) => menu.turnOver(menu.tags.find((each) => each.tagId === tagId)!);
  const states = () => Object.fromEntries(menu.tags.map((each) => [each.tagId, menu.stateOf(each)]));
  return { menu, press, states };
}

test("a tag that some documents have goes to the others, and the server says what they have then", async () => {
  const first = new FormIO({ formId: "1", tags: ["u"], tagInfo: { u: { name: "Urgent" } } });
  const second = new FormIO({ formId: "2", tags: ["old"], tagInfo: old, editable: true });
  // Has the same formId as the second document, so the server's answer must reach this listed copy
  // as well.
  const listed = new FormIO({ formId: "2" });
  FormsRemote.add(listed);
  const { menu, press, states } = await menuFor(first, second);
  expect([menu.tags.map(({ tagId }) => tagId), states()]).toEqual([
    ["u", "a", "r"],
    { u: "mixed", a: false, r: false },
  ]);

  // The names come from three places: "u" from the menu's tags, "old" from what the document knew
  // already, and "new" from the answer, as neither of the others has it.
  tag.mockImplementation(async ({ formId }) => ({
    tagIds: formId === "1" ? ["u"] : ["old", "u", "new"],
    tagInfo: { new: { name: "A colleague's" } },
    editable: false,
  }));
  await press("u");
  // Also the first, from which a colleague may have taken it since.
  expect(tag.mock.calls.map(([form, ...change]) => [form, change.slice(0, 2)])).toEqual([
    [first, ["u", true]],
    [second, ["u", true]],
  ]);
  // Both documents have it now, 2 of 2, so "mixed" has become true.
  expect(states().u).toBe(true);
  for (const form of [second, listed])
    expect([form.tags, form.tagInfo, form.editable]).toMatchObject([
      ["old", "u", "new"],
      { ...old, u: { name: "Urgent" }, new: { name: "A colleague's" } },
      false,
    ]);
});

test("who decides on a document that has changed since sees what it is by now", async () => {
  // Status 409 is the one refusal after which the menu fetches the document's present state.
  tag.mockRejectedValue(new RequestError({ status: 409 } as Answer, { url: "" }));
  const getView = vi.spyOn(FormService, "getView").mockResolvedValue(new Form());
  const { press } = await menuFor(new FormIO({ formId: "1" }));
  await press("a");
  expect(getView).toHaveBeenCalledWith("1");
});

test("on this device a document keeps one tag of a group, and counts as changed", async () => {
  const decided = { a: { name: "Approved", group: "Decision" }, ...old };
  const form = new Form({ tags: ["a", "old"], tagInfo: decided });
  // Being a Form isn't enough for a change on the device: the document must also be among the
  // records of Forms, or the server would be asked.
  Forms.withoutWriting(() => Forms.add(form));
  const { press } = await menuFor(form);
  // "Approved" makes way because it shares the group "Decision" and the menu offers it, so the
  // user may remove it. "old" is in no group and stays.
  await press("r");
  expect([form.tags, Object.keys(form.tagInfo), form.dirty]).toEqual([["old", "r"], ["old", "r"], true]);
  // The only document has the tag by now, so the same press takes it off.
  await press("r");
  expect([form.tags, form.tagInfo]).toEqual([["old"], old]);
  expect(tag).not.toHaveBeenCalled();
});

test("on this device, too, a tag that its user may not take off keeps others of its company's group away, unless it goes with the edit", async () => {
  const told = vi.spyOn(UI, "alert").mockResolvedValue(undefined as never);
  const closed = { name: "Closed", group: "Decision", tenantId: "own" };
  // The first has a rival of the same tenant that blocks the new tag, the second a tag of another
  // tenant that is no rival, the third a rival that gives way because of clearOnEdit.
  const forms = [{}, { tenantId: "partner" }, { clearOnEdit: true }].map(
    (members) => new Form({ tags: ["c"], tagInfo: { c: { ...closed, ...members } } }),
  );
  Forms.withoutWriting(() => Forms.add(...forms));
  // Only "Approved" is offered. As "c" is missing from the menu's tags, it counts as one that the
  // user may not remove.
  vi.mocked(TagService.getAuthorizedTags).mockResolvedValue([new Tag({ ...tags[2], tenantId: "own" })]);
  // Each document gets a menu of its own, since the "Conflict" message appears only where the menu
  // has a single document.
  for (const form of forms) await (await menuFor(form)).press("a");
  expect(forms.map((form) => form.tags)).toEqual([["c"], ["c", "a"], ["a"]]);
  expect(told.mock.calls).toEqual([
    ["Conflict", expect.stringContaining("the document has &quot;Closed&quot;")],
  ]);
});

test("who set a tag on this device is told without the server, which doesn't know yet", async () => {
  vi.spyOn(Account, "getUser").mockReturnValue(new CurrentUser({ name: "Ann <A>" }));
  const told = vi.spyOn(UI, "ghostMsg").mockReturnValue();
  const form = new Form({ formId: "1" });
  Forms.withoutWriting(() => Forms.add(form));
  // Has to come before tellTagger: setting the tag stores the user's name in the document's
  // tagInfo, from which it can be told without the server.
  await (await menuFor(form)).press("u");
  await tellTagger(form, "u");
  expect(told).toHaveBeenCalledWith("Tagged by<br>Ann &lt;A&gt;");
});

test("a document that the server doesn't tag stays as it is; the others change, and the user hears why", async () => {
  const told = vi.spyOn(UI, "alert").mockResolvedValue(undefined as never);
  const forms = ["1", "2"].map((formId) => new FormIO({ formId, title: `Lot ${formId}` }));
  const { menu, press, states } = await menuFor(...forms);
  // The documents are sent in their order, so the first answer in the queue, this refusal, goes to
  // "Lot 1" and the next one to "Lot 2".
  tag.mockRejectedValueOnce(
    new RequestError({ status: 423, responseText: "Minh has it" } as never, { url: "" }),
  );
  tag.mockResolvedValueOnce({ tagIds: ["u"] });
  await press("u");
  // The refusal is caught for its own document and doesn't stop the other: 1 of 2 has the tag,
  // hence "mixed".
  expect([states().u, menu.isBusy, forms.map(({ tags }) => tags)]).toEqual(["mixed", false, [[], ["u"]]]);
  const lines = "&quot;Urgent&quot; was put on 1 of 2 documents.<br>• Lot 1: Minh has it";
  expect(told.mock.lastCall).toEqual([expect.any(String), lines]);
});

test("of many documents, a window tells how far they are, and those that wait can be cancelled", async () => {
  const open = vi.spyOn(Progress, "open");
  const formsFor = (count: number) =>
    Array.from({ length: count }, (_, index) => new FormIO({ formId: String(index) }));
  tag.mockImplementation(async (_form, _tagId, _on, how) => {
    // Lets all 21 calls start before the first goes on. That one isn't held back yet, cancels the
    // window and succeeds; the other 20 then find themselves cancelled.
    await Promise.resolve();
    // A rejection without an error means cancelled to the menu, which doesn't count it as a
    // refusal.
    if (how?.isHeldBack?.()) return Promise.reject();
    open.mock.results[0]?.value.cancel();
    return { tagIds: ["u"] };
  });
  // 20 is the most that goes without a window; 21 is the first number that opens one.
  await (await menuFor(...formsFor(20))).press("u");
  expect(open).not.toHaveBeenCalled();
  const { press, menu } = await menuFor(...formsFor(21));
  await press("u");
  expect([menu.counts.get("u"), menu.isBusy]).toEqual([1, false]);
  expect(open.mock.results[0].value.ended.aborted).toBe(true);
});
