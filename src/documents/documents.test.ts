/*
 * Checks group selection and change history of one form through real requests to the server from
 * connectToServer. The tests share that connection and the form found by its title, so the set-up
 * has to finish before either runs. The first test ends with the form in no group. The second
 * works on the stored copy and writes two changes, from which the history is then read.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { FormGroupService } from "../data/formGroups/FormGroupService";
import { FormGroups } from "../data/formGroups/FormGroups";
import { FormIO } from "../data/remoteForms/FormIO";
import { Template } from "../data/templates/Template";
import { connectToServer } from "../data/testing/connectToServer";
import { UI } from "../ui/UI";
import { FormGroupSelectController } from "./groups/FormGroupSelectController";
import { HistoryController } from "./history/HistoryController";

const ghost = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
let server: Awaited<ReturnType<typeof connectToServer>>;
let form: FormIO;
beforeAll(async () => {
  server = await connectToServer();
  const [{ formId }] = (await server.client.get("form/?search=Orders Summer")).json.forms;
  form = await FormIO.load(formId);
});
afterAll(() => server.end());

test("a tick counts once the server has it", async () => {
  const select = new FormGroupSelectController({ form });
  await vi.waitUntil(() => !select.isBusy);
  const [group] = select.groups.records;
  // The 503 answers the first toggle, so the form must not show the group yet. The toggle after it
  // succeeds, and form and server then have to agree.
  await server.client.order({ path: "form/*", status: 503 });
  await select.toggle(group);
  expect(form.formGroupIds).toEqual([]);
  await select.toggle(group);
  const stored = (await server.client.get(`form/${form.formId}`)).json.formGroupIds;
  expect([form.formGroupIds, stored]).toEqual([[group.formGroupId], [group.formGroupId]]);

  // The real function is kept before the spy replaces it, so the mock can remove the group on the
  // server and only then fail. The form must still end up without the group.
  const { remove } = FormGroupService;
  vi.spyOn(FormGroupService, "remove").mockImplementationOnce(async (...ids) => {
    await remove(...ids);
    throw new Error("The answer was lost.");
  });
  await select.toggle(group);
  expect(form.formGroupIds).toEqual([]);

  FormGroups.loadData([{ formGroupId: "g", templateIds: ["another"] }]);
  const without = new FormGroupSelectController({ form });
  // The only group loaded names another template, so the controller has nothing to offer and ends
  // itself.
  await vi.waitUntil(() => without.ended.aborted);
  expect(ghost).toHaveBeenCalledWith("No groups defined for this template.");
});

test("the history tells what each change did, the newest first", async () => {
  const path = `form/${form.formId}`;
  const supplier = { "orders.1.supplier": "M9", "orders.1.supplier-display": "New Mill" };
  for (const changes of [{ season: "<b>Fall", "orders.1.pieces": 5, ...supplier }, { season: "Winter" }]) {
    const stored = (await server.client.get(path)).json;
    // Object.values turns a stored { k, v } into the pair [k, v]; the changes are spread last and
    // so replace equal keys.
    const data = { ...Object.fromEntries(stored.data.map(Object.values)), ...changes };
    await server.client.put(path, { ...stored, data: Object.entries(data).map(([k, v]) => ({ k, v })) });
  }
  const template = new Template((await server.client.get(`template/${form.templateId}`)).json);
  const history = new HistoryController({ form, template });
  await vi.waitUntil(() => !history.isBusy);
  const { records } = history.versions;
  // The first change sets four keys but counts as three fields, because supplier and
  // supplier-display belong together.
  expect(records.map((version) => history.summaryOf(version))).toEqual(["1× Field", "3× Fields", "Created"]);
  // Row numbers are shown from one, so orders.1 becomes Orders.2, and the supplier appears by its
  // display text instead of "M9".
  expect(history.changesOf(records[1])).toEqual([
    { key: "Season", before: "Summer", after: "<b>Fall" },
    { key: "Orders.2.Pieces", before: "550", after: "5" },
    { key: "Orders.2.Supplier", before: "—", after: "New Mill" },
  ]);
});
