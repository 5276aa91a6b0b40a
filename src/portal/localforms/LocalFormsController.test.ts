/*
 * Checks what deleting, submitting and copying to default data leave behind and tell the user, and
 * which photo becomes the thumbnail. The server can be ordered to fail, and the spies on the
 * messages and the confirmation keep what the user would have seen. Server, documents and
 * templates are shared between the tests, so their order matters: the template "t" keeps the
 * partner that one test gives it.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { antiForgeryToken } from "../../core/session/AntiForgeryToken";
import { Form } from "../../data/documents/Form";
import { FormService } from "../../data/documents/FormService";
import { Forms } from "../../data/documents/Forms";
import { FormIO } from "../../data/remoteForms/FormIO";
import { Templates } from "../../data/templates/Templates";
import { connectToServer } from "../../data/testing/connectToServer";
import { ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { LocalFormsController } from "./LocalFormsController";
import { thumbnailOf } from "./LocalThumbnail";

/**
 * A parent whose model has `refreshRemoteForms`, the name that submitting passes to `setInherited`
 * when a document is outdated.
 */
class Portal extends ViewController {
  override readonly model = { refreshRemoteForms: false };
}

const ghost = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
/**
 * The answer is yes throughout, as without it a deletion ends before its first request.
 */
const confirm = vi.spyOn(UI, "confirmWarning").mockResolvedValue(true);
let server: Awaited<ReturnType<typeof connectToServer>>;
beforeAll(async () => {
  server = await connectToServer();
  // The braces in "{sum}" have to be cut off to get the key of the result. The thumbnail's key has
  // no row number, so the lookup must add one.
  Templates.loadData([
    {
      id: "t",
      templateId: "t",
      thumbnailKey: "tbl.col",
      calculations: [{ display: "{sum}" }],
      keyMap: [
        { key: "sum" },
        { key: "sum-display" },
        { key: "t.who", properties: { autofill: "name" } },
        { key: "sketch", type: "file" },
        { key: "sketch-notes" },
      ],
    },
  ]);
});
afterAll(() => server.end());

test("a copy leaves the device when it is unlocked, or gone from the server, and not otherwise", async () => {
  const [free, stuck] = (await server.client.get("form/?search=Orders")).json.forms;
  const kept = new Form({ formId: stuck.formId });
  // Four cases in this order: the unlock is refused, it succeeds, the server doesn't know the id,
  // and the document is new, with no lock to take off.
  Forms.add(
    kept,
    new Form({ formId: free.formId }),
    new Form({ formId: "0".repeat(24) }),
    new Form({ phantom: true }),
  );
  await server.client.order({ path: `form/${stuck.formId}/lock`, status: 503 });
  await server.client.order({ path: `form/${"0".repeat(24)}/lock`, status: 404 });
  const tab = new LocalFormsController(undefined);
  tab.list.checkAll();
  await tab.deleteSelected();
  expect(confirm).toHaveBeenLastCalledWith("Confirm Delete", "Delete 4 selected documents?");
  // Only the refusal with 503 keeps its copy, while 404 counts as unlocked. Four documents make
  // three requests, since the phantom one needs none.
  expect([Forms.records, server.requests.length]).toEqual([[kept], 3]);
  expect(ghost).toHaveBeenCalledWith("Could not unlock uploaded document.");
});

test("who submits is told where a document waits without a line, and when it has arrived", async () => {
  // The copy that the test before kept would otherwise be among those submitted.
  Forms.reset();
  const [{ templateId }] = (await server.client.get("template/status/")).json;
  Forms.add(new Form({ templateId, phantom: true }), new Form({ templateId, phantom: true, valid: false }));
  const tab = new LocalFormsController(undefined, new Portal(undefined));
  vi.stubGlobal("navigator", { onLine: false });
  // The line breaks once at the documents' own path and once at that of the token, and the user
  // must read the same message.
  for (const path of ["form", "account/xsrf"]) {
    ghost.mockClear();
    antiForgeryToken.drop(); // as after a start without a line
    await server.client.order({ path, drop: "request", times: 9 });
    // The failure still reaches the caller. The message about the connection comes after the
    // notice about the invalid document, so it is the last one.
    await expect(tab.submit(Forms.records)).rejects.toMatchObject({ status: 0 });
    expect(ghost).toHaveBeenLastCalledWith(
      'No internet connection.<br>What is still to be sent waits under "In Progress".',
    );
  }
  vi.stubGlobal("navigator", { onLine: true });
  // Takes back the drops still on order, or this upload would fail too.
  await server.client.delete("test/answers");
  await tab.submit(Forms.records);
  expect(ghost).toHaveBeenLastCalledWith("1 document submitted.<br>Cannot upload invalid documents.");
});

test("whoever submits partners' documents is told how these get them", async () => {
  Templates.findBy("templateId", "t")?.set({ syncFrom: { codeName: "", shortName: "Nordvik" } });
  const sync = { clientId: "p", name: "Mill & Co", locked: false, canSendToPartner: true };
  const common = { templateId: "t", permissible: true };
  const sent = ["f1", "f2"].map((formId) => new FormIO({ formId, ...common, sync }));
  // This one has no `sync`, so it counts as begun here from the partner's template and is still to
  // be shared, while the two before it can go back.
  sent.push(new FormIO({ formId: "f3", ...common }));
  // The outcome is built from what the upload returns: one form goes in, three come back, and
  // three are counted.
  vi.spyOn(FormService, "upload").mockResolvedValueOnce(sent);
  await new LocalFormsController(undefined, new Portal(undefined)).submit([new Form({ valid: true })]);
  // Two documents of one partner share a line in the plural, and the single one gets its own.
  // Quotes and the ampersand are escaped, as the message is markup.
  expect(ghost).toHaveBeenLastCalledWith(
    "3 documents submitted.<br>To return them, choose &quot;Send to Mill &amp; Co&quot; in their menus.<br>" +
      "Nordvik gets it once you choose &quot;Share To Partner&quot; in its menu.",
  );
});

test("default data are a copy of what was entered, without what is calculated, filled in by itself or hidden", () => {
  // Only "a" may remain. The others drop out as a result, the display of a result, an autofilled
  // field, a restricted key, notes on a drawing and the mark of a row.
  const form = new Form({
    templateId: "t",
    accessRestriction: { isBlacklist: true, keyRestrictions: [{ key: "t.price", type: 2 }] },
    data: [
      { k: "a", v: 1 },
      { k: "sum", v: 2 },
      { k: "sum-display", v: "Two" },
      { k: "t.0.who", v: "Minh Tran" },
      { k: "t.0.price", v: 4711 },
      { k: "sketch-notes", v: "1 Open seam" },
      { k: "t.0.$row", v: "t.0." },
    ],
  });
  new LocalFormsController(undefined).copyToDefaultData(form);
  // Changed after the copy, so a set that shared its entries with the document would show 5
  // instead of 1.
  form.setValue("a", 5);
  const [{ defaultData, dirty }] = Templates.records;
  expect([defaultData, dirty]).toEqual([
    [{ name: expect.stringMatching(/^Created From Report \(/), data: [{ k: "a", v: 1 }] }],
    true,
  ]);
});

test("the thumbnail of a repeated photo is that of the first row", () => {
  // "tbl.col" is looked up as "tbl.0.col" too. The first file is in another row and the second has
  // another property than "src", which leaves the third.
  const files = [
    { key: "tbl.1.col" },
    { key: "tbl.0.col", property: "canvasSrc" as const },
    { key: "tbl.0.col", property: "src" as const },
  ];
  expect(thumbnailOf(new Form({ templateId: "t", files }))).toEqual(files[2]);
});
