/*
 * Runs the relationships editor without its view against a test server, and checks both what the
 * editor holds and what the server has stored. Each test starts with open(), which makes two
 * templates and a new, unsaved target, and then changes the draft, saves, discards or removes. A
 * colleague's work is played by direct requests through server.client, followed by
 * TemplateService.sync() where the device is to learn of it. The server and its templates are
 * shared by the tests, so a test looks at its own origin and doesn't count the listed ones.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { KeyMapping, MergeRule } from "../../data/merging/AbstractMerge";
import type { MergeTemplate } from "../../data/merging/MergeTemplate";
import type { Template } from "../../data/templates/Template";
import { TemplateService } from "../../data/templates/TemplateService";
import { Templates } from "../../data/templates/Templates";
import { connectToServer } from "../../data/testing/connectToServer";
import { UI } from "../../ui/UI";
import type { Draft } from "./Draft";
import { RelationshipsController } from "./RelationshipsController";

// Nothing is drawn here, so goTo() gets a promise that is already fulfilled instead of waiting for
// a frame.
vi.mock("../../ui/painted", () => ({ painted: async () => {} }));
vi.mock("../../data/files/FileIO", () => ({ FileIO: { download: async () => {} } }));

let server: Awaited<ReturnType<typeof connectToServer>>;
let editor: RelationshipsController;
beforeAll(async () => {
  server = await connectToServer();
});
afterEach(() => editor.end());
afterAll(() => server.end());

/**
 * The warnings are recorded here as well: confirmWarning() passes through UI.confirm, which is why
 * a single mocked answer covers the removal, the discarding and "Add All".
 */
const confirm = vi.spyOn(UI, "confirm");
const notice = vi.spyOn(UI, "ghostMsg");
const draft = () => editor.draft as Draft;

/**
 * Names are the keys in capitals. The key "c" becomes a photofield and the others text fields,
 * which gives the tests a field that can be mapped but isn't offered as an input.
 */
async function createTemplate(name: string, ...keys: string[]): Promise<string> {
  const keyMap = keys.map((key) => ({ key, name: key.toUpperCase(), type: "string" }));
  const pages = [{ items: keys.map((key) => ({ key, xtype: key === "c" ? "photofield" : "textfield" })) }];
  return (await server.client.post("template/", { name, keyMap, pages })).json.templateId;
}

/** Opens the window on a new origin with one new target. */
async function open() {
  // The two templates share a, b and c. Only the origin has x and rows.n, so "Add All" has
  // something to leave out and the key pickers have a list to show.
  const ids = [
    await createTemplate("Order", "b", "a", "c", "x", "rows.n"),
    await createTemplate("Report", "a", "b", "c"),
  ];
  confirm.mockReset().mockResolvedValue(true);
  editor = new RelationshipsController(undefined);
  // The constructor starts loading on its own. Its first origin has to be there before another is
  // added, or the start would later show its own choice over the new origin.
  await vi.waitUntil(() => editor.relationships?.defaults, 10_000);
  const [origin, target] = ids.map((id) => Templates.findBy("templateId", id) as Template);
  // Replaces the template picker: the first call returns the origin, and each later one the
  // target. Tests that call addTarget() again therefore get the same template.
  vi.spyOn(editor, "open").mockResolvedValueOnce(origin).mockResolvedValue(target);
  await editor.addOrigin();
  // addOrigin() returns before the settings are loaded. A target added earlier would lose the form
  // when the load ends, since that selects the first target.
  await vi.waitUntil(() => editor.relationships?.defaults, 10_000);
  await editor.addTarget();
  draft().values.set({ action: 4 });
  return origin;
}

test("a target is saved whole, reaches the device's template and outlasts a synchronization", async () => {
  const origin = await open();
  expect(draft().keys.paths.records).toEqual([{ value: "rows", name: "ROWS (rows)" }]);
  // Neither c, a photofield, nor x, which the target doesn't have, is offered for batch creation.
  expect(draft().keys.inputs.records.map(({ value }) => value)).toEqual(["a", "b"]);
  draft().setRows("map", [new KeyMapping({ sourceKey: "a", targetKey: "b" }), new KeyMapping()]);
  editor.showRows("map");
  // With a already mapped, the origin's b and c are added, as the target has them too. The empty
  // row between them is gone after the saving.
  await editor.addAllFieldMappings();
  await editor.saveSettings();
  const map = [{ sourceKey: "a", targetKey: "b" }, { sourceKey: "b" }, { sourceKey: "c" }];
  expect([editor.isFormUpdated, origin.mergeTemplates]).toMatchObject([false, [{ action: 4, map }]]);

  await TemplateService.sync();
  // The status is the last request, so the synchronization fetched nothing after it: the answer to
  // the saving had already brought the device's template up to date.
  expect(server.requests.at(-1)).toBe("GET template/status/");
  await editor.removeTarget(editor.targets[0]);
  const stored = (await server.client.get(`template/${origin.templateId}`)).json;
  expect([stored.mergeTemplates, origin.mergeTemplates, origin.lastChange]).toEqual([
    [],
    [],
    stored.lastChange,
  ]);
  // Works because removing the last target has made the origin removable again.
  await editor.removeOrigin(origin);
  expect(editor.origins).not.toContain(origin);
});

test("only real differences count as changes, and a half-filled row stops the saving", async () => {
  await open();
  draft().setRows("map", [new KeyMapping({ sourceKey: "a", targetKey: "a" })]);
  await editor.saveSettings();
  // An empty name and a rule without any entry equal what is saved, so neither enables "Save".
  draft().target?.set({ name: "" });
  draft().setRows("rules", [new MergeRule()]);
  expect(editor.isFormUpdated).toBe(false);
  draft().setRows("map", []);
  expect(editor.isFormUpdated).toBe(true);

  // A set flag without keys makes the row count as begun, unlike the blank row above, which is
  // ignored.
  const half = new KeyMapping({ update: true });
  draft().setRows("map", [half]);
  // The number of requests is kept to prove that the refused saving sends nothing.
  const { length } = server.requests;
  await editor.saveSettings();
  expect([server.requests.length, editor.rowGrid?.selection.records]).toEqual([length, [half]]);
  expect(notice).toHaveBeenLastCalledWith("Field value is missing.");
  await editor.checkDiscardSettingsForm();
  expect(draft().values.map.map(({ sourceKey }) => sourceKey)).toEqual(["a"]);
});

test("every way out asks, and does nothing on No; Yes drops a new target", async () => {
  const origin = await open();
  await editor.saveSettings();
  const [saved] = editor.targets;
  await editor.addTarget();
  const edited = draft();
  const other = editor.origins.filter((each) => each !== origin)[0];
  const ways = [
    () => editor.selectOrigin(other),
    () => editor.selectTarget(saved),
    () => editor.switchTo("global"),
    () => editor.addOrigin(),
    () => editor.addTarget(),
    () => editor.removeOrigin(other),
    () => editor.removeTarget(saved),
    () => editor.close(),
  ];
  confirm.mockClear().mockResolvedValue(false);
  // Exactly one question per way is expected. The ways run one after the other on the same draft,
  // which must be the same object at the end.
  for (const leave of ways) await leave();
  expect(confirm.mock.calls.map(([title]) => title)).toEqual(ways.map(() => "Confirm Discard Changes"));
  expect([editor.draft === edited, editor.hidden]).toEqual([true, false]);

  confirm.mockResolvedValue(true);
  // The new target is given up first, which selects the saved one before it. Then the defaults are
  // shown, and a draft of those has no target.
  await editor.switchTo("global");
  expect([editor.targets.length, editor.target === saved, draft().target]).toEqual([1, true, undefined]);
});

test("two windows change the same template: both changes are there, and what the other has added is shown", async () => {
  const origin = await open();
  draft().setRows("map", [new KeyMapping({ sourceKey: "a", targetKey: "b" })]);
  await editor.saveSettings();
  const path = `template/${origin.templateId}/merge`;
  const [{ targetId, ...stored }] = (await server.client.get(`${path}/templates`)).json;
  const map = [...stored.map, { sourceKey: "x", targetKey: "c" }];
  const theirs = { ...stored, name: "Theirs", map, rules: [{ operation: 1 }] };
  // Holds the values that the colleague's change started from, so that the server can tell what
  // was changed from what was merely sent along.
  const changedFrom = { name: null, map: stored.map, rules: [] };
  await server.client.put(`${path}/templates/${targetId}`, { ...theirs, changedFrom });
  await server.client.put(`${path}/templates/other`, { ...theirs, name: "Other" });
  await TemplateService.sync(); // this device has the newer template now, and the window the older relationships

  draft().values.set({ action: 2 });
  // Both sides started from the row a. The colleague has added x and this window adds b, so the
  // server must end up with a, b and x.
  draft().setRows("map", [...draft().values.map, new KeyMapping({ sourceKey: "b", targetKey: "a" })]);
  await editor.saveSettings();
  expect(editor.isFormUpdated).toBe(false);
  const [saved, other] = (await server.client.get(`${path}/templates`)).json;
  expect(saved).toMatchObject({ name: "Theirs", action: 2 });
  expect(saved.map.map(({ sourceKey }: KeyMapping) => sourceKey).sort()).toEqual(["a", "b", "x"]);
  expect([editor.targets.length, draft().target?.name]).toEqual([2, "Theirs"]);
  expect(origin.mergeTemplates.map(({ name }) => name).sort()).toEqual(["Other", "Theirs"]);
  await TemplateService.sync();
  expect(origin.lastChange).toBe(other.lastChange);

  // Rows that came from the colleague can be deleted here once they have been shown. They must not
  // be merged in again.
  draft().setRows(
    "map",
    draft().values.map.filter(({ sourceKey }) => sourceKey !== "x"),
  );
  draft().setRows("rules", []);
  await editor.saveSettings();
  const { values } = draft();
  expect([values.map.map(({ sourceKey }) => sourceKey), values.rules]).toEqual([["a", "b"], []]);

  await server.client.delete(`${path}/templates/${targetId}`);
  draft().values.set({ action: 4 });
  // The first attempt fails because the target is gone on the server: the entry 4 stays in the
  // draft, while the target keeps the saved 2. Saving once more creates the target again under its
  // old id, now behind "Other".
  await editor.saveSettings();
  expect(notice).toHaveBeenLastCalledWith("Could not save.");
  expect([editor.isFormUpdated, draft().values.action, editor.target?.action]).toEqual([true, 4, 2]);
  await editor.saveSettings();
  const madeAgain = (await server.client.get(`${path}/templates`)).json;
  expect(madeAgain).toMatchObject([{ name: "Other" }, { name: "Theirs", action: 4 }]);
  await server.client.delete(`${path}/templates/${targetId}`);
  draft().values.set({ action: 2 });
  await editor.saveSettings();
  // Discarding after such a failure doesn't bring the target back: it leaves the list.
  await editor.checkDiscardSettingsForm();
  expect(editor.targets.map(({ name }) => name)).toEqual(["Other"]);
});

test("what is taken back after a lost answer is taken back on the server, too", async () => {
  const origin = await open();
  await editor.saveSettings();
  // The server carries the change out, but its answer is lost. It now has action 2, while the
  // window still knows 4 as saved.
  await server.client.order({ path: "template/*", method: "PUT", drop: "answer" });
  draft().values.set({ action: 2 });
  await editor.saveSettings();
  expect(notice).toHaveBeenLastCalledWith("Could not save.");
  draft().values.set({ action: 4 });
  // Going back to 4 equals the last known state, yet must count as a change, or the server would
  // keep 2.
  expect(editor.isFormUpdated).toBe(true);
  await editor.saveSettings();
  const stored = (await server.client.get(`template/${origin.templateId}/merge/templates`)).json;
  expect([stored[0].action, editor.isFormUpdated]).toEqual([4, false]);
});

test("a new target whose answer was lost leaves the server, too, when it is given up or removed", async () => {
  const origin = await open();
  const leave = [
    () => editor.checkDiscardSettingsForm(),
    () => editor.removeTarget(editor.target as MergeTemplate),
  ];
  const stored = async () =>
    (await server.client.get(`template/${origin.templateId}/merge/templates`)).json.length;
  for (const giveUp of leave) {
    // The first round uses the target from open(). That one is erased by the end of the round, so
    // the second needs another.
    if (!editor.target) await editor.addTarget();
    await server.client.order({ path: "template/*", method: "PUT", drop: "answer" });
    await editor.saveSettings();
    // The target is stored although the window still takes it for new, so giving it up needs a
    // request and not just its removal from the list.
    expect(await stored()).toBe(1);
    await giveUp();
    expect([await stored(), editor.targets.length]).toEqual([0, 0]);
  }
});

test("a locked template keeps its targets", async () => {
  const origin = await open();
  await editor.saveSettings();
  origin.set({ lockedBy: "somebody" });
  await editor.removeTarget(editor.targets[0]);
  expect(notice).toHaveBeenLastCalledWith('"Order" is locked and cannot be updated. Unlock first.');
  expect(editor.targets).toHaveLength(1);
});

test("what is entered for an origin stays when a colleague removes its last target", async () => {
  const origin = await open();
  await editor.saveSettings();
  const [{ targetId }] = editor.targets;
  // A fresh window hasn't noted this origin as new. Only its being selected can keep it listed
  // once its last target is gone.
  editor.end();
  editor = new RelationshipsController(undefined);
  await vi.waitUntil(() => editor.relationships?.defaults, 10_000);
  await editor.selectOrigin(origin);
  await vi.waitUntil(() => editor.target, 10_000);
  draft().values.set({ name: "Entered" });
  await server.client.delete(`template/${origin.templateId}/merge/templates/${targetId}`);
  await TemplateService.sync();
  expect([origin.mergeTemplates, editor.origins.includes(origin)]).toEqual([[], true]);
  expect(editor.draft?.values).toMatchObject({ name: "Entered" });
});
