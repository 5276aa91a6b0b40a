/*
 * Checks how merge settings and targets are stored, and what their records derive by themselves.
 * One server is started for all tests and ended after them, and those that write use the same
 * template, so what one of them stores is still there for the next. The tests of descriptions and
 * empty rows need only the records.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { loaded } from "../../base/records/records";
import { Templates } from "../templates/Templates";
import { connectToServer } from "../testing/connectToServer";
import { KeyMapping } from "./AbstractMerge";
import { MergeSettings } from "./MergeSettings";
import { MergeTemplate } from "./MergeTemplate";

let server: Awaited<ReturnType<typeof connectToServer>>;
let templateId: string;
beforeAll(async () => {
  server = await connectToServer();
  [{ templateId }] = (await server.client.get("template/status/")).json;
});
afterAll(() => server.end());

test("the settings of a template travel whole, with their rows and without an id", async () => {
  const storage = MergeSettings.storage(templateId);
  const { data } = await storage.read();
  const settings = loaded(MergeSettings, data[0]);
  settings.set({ target: 3, map: [new KeyMapping({ sourceKey: "a", targetKey: "b" })] });
  await storage.update(settings);
  const stored = (await server.client.get(`template/${templateId}/merge/settings`)).json;
  expect(stored).toMatchObject({
    target: 3,
    action: settings.action,
    map: [{ sourceKey: "a", targetKey: "b", update: false }],
  });
  // `toMatchObject` lets additional members pass, so the keys are compared too: neither `id` nor
  // the derived `isEmpty` may be sent. After the update the record counts as unchanged again.
  expect([settings.isChanged, Object.keys(stored.map[0])]).toEqual([
    false,
    ["sourceKey", "targetKey", "update"],
  ]);
});

test("a new target is sent under the id that the device gave it", async () => {
  const target = new MergeTemplate({ templateId, action: 4 });
  await MergeTemplate.storage(templateId).create(target);
  // `targetId` is made when the record is created, so the path is known before the server answers.
  // Only the last request is looked at, which is why each call is checked at once.
  expect(server.requests.at(-1)).toBe(`PUT template/${templateId}/merge/templates/${target.targetId}`);
  await MergeTemplate.storage(templateId).erase(target);
  expect(server.requests.at(-1)).toBe(`DELETE template/${templateId}/merge/templates/${target.targetId}`);
});

test.each([
  [{ templateId: "t" }, "Rust & Co"],
  [{ templateId: "t", name: "Again" }, "Rust & Co (Again)"],
  [{ templateId: "x", name: "Again" }, "(unknown) (Again)"],
])("the target %j reads %s", (data, description) => {
  // `describe` looks the name up among these templates; "x" isn't one of them and reads
  // "(unknown)".
  Templates.loadData([{ id: "1", templateId: "t", name: "Rust & Co" }]);
  expect(new MergeTemplate(data).description).toBe(description);
});

test("a row is checked as soon as something stands in it", () => {
  expect(new KeyMapping().isEmpty).toBe(true);
  // One filled key is enough to make the row count, and then the other one is missed.
  const half = new KeyMapping({ sourceKey: "a" });
  expect([half.isEmpty, half.errors]).toEqual([false, { targetKey: "Field value is missing." }]);
});

test("a device keeps its time when it lacks what others have changed, but not after a lost answer or for its own design", async () => {
  const path = `template/${templateId}/merge/settings`;
  const { lastChange } = (await server.client.get(path)).json;
  // Each call claims the same start, no action and the time read above, like a device that has
  // seen none of the changes since.
  const change = async (action: number) =>
    (await server.client.put(path, { action, changedFrom: { action: null }, lastChange })).json.lastChange;
  // The order matters. The second call repeats the 2 that is already stored, as after a lost
  // answer, and gets a newer time. The third sends 1 against that 2, and its time is not newer
  // than the device's.
  const times = [await change(2), await change(2), await change(1)];
  const present = (await server.client.get(path)).json.lastChange;
  // While the template is locked with its present time, a change from the same old start gets a
  // newer time again.
  await server.client.post(`template/lock/${templateId}?lastChange=${present}`);
  times.push(await change(2));
  await server.client.delete(`template/lock/${templateId}`);
  expect(times.map((time) => time > lastChange)).toEqual([true, true, false, true]);
});
