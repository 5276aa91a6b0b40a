/*
 * Tests the attachments window against a test server: each window is opened through its
 * controller, changed by way of its grid or model, and compared with the document's list and often
 * with the server's. The server, the template and the signed-in user are set up once and shared.
 * The messages of the user interface are mocked, and every question to the user is answered with
 * yes.
 */
import { reaction, when } from "mobx";
import { renderToStaticMarkup } from "react-dom/server";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { storedUser } from "../../core/session/storedUser";
import { AttachmentTypes } from "../../data/attachmentTypes/AttachmentTypes";
import { Form } from "../../data/documents/Form";
import { FormIO } from "../../data/remoteForms/FormIO";
import { Template } from "../../data/templates/Template";
import { connectToServer } from "../../data/testing/connectToServer";
import { UserProfile } from "../../data/users/UserProfile";
import { UserProfiles } from "../../data/users/UserProfiles";
import { UI } from "../../ui/UI";
import type { Attachment } from "./Attachment";
import { AttachmentsController } from "./AttachmentsController";
import type { AttachmentsInputs } from "./AttachmentsInputs";

let server: Awaited<ReturnType<typeof connectToServer>>;
let template: Template;
const ghostMsg = vi.spyOn(UI, "ghostMsg").mockReturnValue();
const alert = vi.spyOn(UI, "alert").mockResolvedValue();
const confirm = vi.spyOn(UI, "confirm").mockResolvedValue(true);

beforeAll(async () => {
  server = await connectToServer();
  // The server's own template is needed for creating documents there; its key map is made up here.
  const [{ templateId }] = (await server.client.get("template/status/")).json;
  // With this map the key "rows.2.photo" reads "Findings.3.Photo": keys count rows from 0, names
  // from 1.
  template = new Template({ templateId, keyMap: [{ key: "rows.photo", name: "Findings.Photo" }] as never });
  const { json: profile } = await server.client.get("users/profile/");
  const { tenantId } = (await server.client.get("form/")).json.forms[0];
  storedUser.replace({ userId: profile[0].userId, tenantId, roles: ["Admin"] });
});
afterAll(() => server.end());
afterEach(async () => {
  // Answers ordered by one test, such as the status 500 for changes, would otherwise meet the next
  // one.
  await server.client.delete("test/answers");
  // This forgets the calls but keeps the mocked answers, which are given just once above.
  vi.clearAllMocks();
});

/**
 * The default of 100 bytes is above the smallest size that the window takes; 66 is refused.
 */
const file = (name: string, size = 100) => new File(["x".repeat(size)], name);

async function open(inputs: AttachmentsInputs): Promise<AttachmentsController> {
  // The inputs come last, so that a test can bring its own template, or `undefined` for none.
  const window = new AttachmentsController({ template, ...inputs });
  await idle(window);
  return window;
}

/** Until nothing is masked any more, the window is at work. */
async function idle({ mask }: AttachmentsController): Promise<void> {
  await when(() => mask.text === undefined);
}

async function sentForm(): Promise<Form> {
  const { templateId } = template;
  const { json } = await server.client.post("form/", { templateId, title: "With attachments" });
  return new Form(json);
}

const onServer = async ({ formId }: Form) => (await server.client.get(`form/${formId}/attach/`)).json;
const names = ({ model }: AttachmentsController) => model.shown.map(({ name }) => name).sort();

/**
 * Edits a cell as the grid does. False means that the grid didn't take the value at once, or that
 * the window has no such column at present.
 */
function change(window: AttachmentsController, row: Attachment, field: string, value: unknown): boolean {
  const column = window.grid.columns.find(field);
  return column !== undefined && window.grid.editing.change(row, column, value);
}

// The second size is 100 * 1024 * 1024 + 1, one byte more than 100 MB.
test.each([
  [66, "File size too small. This indicates a corrupt file."],
  [104_857_601, "File size too large. Up to 100 MB is currently supported."],
])("one file of %i bytes stops the whole choice", async (size, message) => {
  const window = await open({ form: new Form({ phantom: true }) });
  // Name and size are enough for the check, which spares the test a file of 100 MB.
  const refused = { name: "refused", size } as File;
  await window.upload([file("good.txt", 67), refused]);
  expect(ghostMsg).toHaveBeenCalledExactlyOnceWith(message);
  // The first file would be accepted alone, but nothing of the choice is attached.
  expect(window.model.attachments.records).toEqual([]);
});

test("more files than one request takes are all attached", async () => {
  const form = await sentForm();
  const window = await open({ form });
  await window.upload(Array.from({ length: 101 }, (_, at) => file(`${at}.txt`, 67)));
  expect([names(window).length, (await onServer(form)).length]).toEqual([101, 101]);
});

test("a field shows its own attachments; which ones these are is part of the edit", async () => {
  const form = await sentForm();
  const onChanged = vi.fn();
  const whole = await open({ form, onChanged });
  await whole.upload([file("plan.pdf")]);
  const key = "rows.2.photo";
  const window = await open({ form, key, isFormEditingMode: true, onChanged });
  await window.upload([file("detail.pdf")]);
  // One call for each upload: the first was made for the whole document and names no field, the
  // second names the key.
  expect(onChanged.mock.calls).toEqual([[[]], [[key]]]);
  expect(names(window)).toEqual(["detail.pdf"]);
  expect(window.grid.columns.find("keys")?.textOf(window.model.shown[0])).toBe("Findings.3.Photo");

  // Now attachments of other fields, or of none, are listed too, so that they can be added to this
  // one.
  window.toggleKeySelection();
  expect(names(window)).toEqual(["detail.pdf", "plan.pdf"]);
  const plan = window.model.shown.find(({ name }) => name === "plan.pdf")!;
  change(window, plan, "selected", true);
  await idle(window);
  // The tie exists in the document here, while the server still has the plan without a key. It
  // belongs to the edit, which makes the document dirty, and isn't sent as a change of the
  // attachment.
  expect(form.attachments.map(({ keys }) => keys)).toEqual([[key], [key]]);
  expect(form.dirty).toBe(true);
  expect((await onServer(form)).map(({ keys }: Attachment) => keys)).toEqual([[], [key]]);
  expect(onChanged).toHaveBeenLastCalledWith([key]);
});

test("whoever has looked at a listed document's attachments can approve it with them", async () => {
  const form = await sentForm();
  // A second object for the same document, which knows nothing of the upload until its window
  // fetches the list.
  const listed = new FormIO({ formId: form.formId });
  await (await open({ form })).upload([file("plan.pdf")]);
  await open({ form: listed, fetchFromServer: true });
  expect(listed.attachments).toMatchObject([{ name: "plan.pdf" }]);
});

test("another type empties the custom values, here and on the server", async () => {
  const form = await sentForm();
  const window = await open({ form });
  await window.upload([file("report.pdf")]);
  const [row] = window.model.shown;
  const [report, certificate] = AttachmentTypes.records;
  change(window, row, "attachmentTypeId", report.id);
  await vi.waitFor(async () => expect((await onServer(form))[0].attachmentTypeId).toBe(report.id));
  // The columns of custom fields come from the shown type; without this filter `change` would find
  // no "cf-laboratory".
  window.model.attachmentTypeFilter = report.id;
  change(window, row, "cf-laboratory", "Nord");
  // Months count from 0 in a `Date`, so 4 is May and the stored value is "2027-05-01".
  change(window, row, "cf-validUntil", new Date(2027, 4, 1));
  const values = { laboratory: "Nord", validUntil: "2027-05-01" };
  await vi.waitFor(async () => expect((await onServer(form))[0].customValues).toEqual(values));

  // False, because the user is asked first; the new type follows after the answer.
  expect(change(window, row, "attachmentTypeId", certificate.id)).toBe(false);
  const changed = { attachmentTypeId: certificate.id, customValues: {} };
  await vi.waitFor(async () => expect((await onServer(form))[0]).toMatchObject(changed));
  await vi.waitFor(() => expect(form.attachments[0]).toMatchObject(changed));
  // Just once: the first choice of a type had no custom values to lose.
  expect(confirm).toHaveBeenCalledOnce();

  const types: unknown[] = [];
  // A reaction doesn't report the value it starts with, so the list holds later changes alone.
  reaction(
    () => row.attachmentTypeId,
    (type) => types.push(type),
  );
  await server.client.order({ method: "PUT", path: "attachments/*", status: 500 });
  change(window, row, "attachmentTypeId", report.id);
  // The new type shows at once and is taken back when the server refuses it.
  await vi.waitFor(() => expect(types).toEqual([report.id, certificate.id]));
});

test("a deleted attachment stays listed, unless its document never reached the server", async () => {
  const sent = await sentForm();
  const phantom = new Form({ phantom: true, templateId: template.templateId });
  for (const form of [sent, phantom]) {
    const window = await open({ form });
    await window.upload([file("old.pdf"), file("new.pdf")]);
    const old = window.model.shown.find(({ name }) => name === "old.pdf")!;
    for (const passToPartners of [true, false]) {
      change(window, old, "passToPartners", passToPartners);
      await idle(window);
      // The server doesn't know the phantom, so there the local list stands in for its answer.
      for (const entries of [form.attachments, form === sent ? await onServer(form) : form.attachments])
        expect(entries).toContainEqual(expect.objectContaining({ name: "old.pdf", passToPartners }));
    }
    await window.remove(old);
    expect(names(window)).toEqual(["new.pdf"]);
    // For the sent document the entry stays, marked as deleted, which makes 2; the phantom drops
    // it and keeps 1.
    expect([window.model.offersDeleted, form.attachments.length]).toEqual(
      form === sent ? [true, 2] : [false, 1],
    );
  }
  const window = await open({ form: sent, readOnly: true });
  await window.toggleDeleted();
  expect(names(window)).toEqual(["new.pdf", "old.pdf"]);
});

test("who may do what with a row", async () => {
  // One row from another document, one from the template and one of the document's own.
  const parent = { attachmentId: "p", name: "parent.pdf", formId: "other", readOnly: true };
  const guide = { attachmentId: "t", name: "guide.pdf", keys: ["a"] };
  const own = { attachmentId: "o", name: "own.pdf", formId: "form", keys: ["a"] };
  const form = new Form({ formId: "form", attachments: [parent, own] });
  const withGuide = new Template({ templateId: "t", attachments: [guide] });
  // For each row by name: may its type be changed, may it be shared with children, and can it be
  // deleted now.
  const rights = async (inputs: AttachmentsInputs) => {
    const { model, editing } = await open({ template: withGuide, ...inputs });
    return Object.fromEntries(
      model.shown.map((row) => [
        row.name,
        [
          editing.canEdit(row, "attachmentTypeId"),
          editing.canEdit(row, "passToChildren"),
          model.isDeletable(row) && !model.refusalToDelete(row),
        ],
      ]),
    );
  };
  const elsewhere = { "parent.pdf": [true, false, false], "guide.pdf": [false, false, false] };
  // Its own attachment can be deleted only while the document is being edited, as the next case
  // shows.
  expect(await rights({ form })).toEqual({ ...elsewhere, "own.pdf": [true, true, false] });
  expect(await rights({ form, isFormEditingMode: true })).toEqual({
    ...elsewhere,
    "own.pdf": [true, true, true],
  });
  // Designing the template leaves just the template's attachment, which can now be changed and
  // deleted.
  expect(await rights({ form, isDesignMode: true })).toEqual({ "guide.pdf": [true, false, true] });
});

test("whoever has attached a file is named as text, with the address", async () => {
  UserProfiles.add(
    new UserProfile({ userId: "M", name: '<img src="//evil">', email: "mallory@vexo.example" }),
  );
  const form = new Form({ formId: "form", attachments: [{ name: "a.pdf", owner: "M" }] });
  const { grid, model } = await open({ form });
  const [row] = model.shown;
  // The cell is drawn straight from its column, without a grid on a page.
  const cell = grid.columns.find("name")?.draw(row.name, { record: row } as never);
  const markup = renderToStaticMarkup(cell).replaceAll("&amp;", "&"); // the tip is an attribute
  expect(markup).toContain("by &lt;img src=&quot;//evil&quot;&gt; &lt;mallory@vexo.example&gt;");
});

test("a window without anything to show or to do closes again", async () => {
  const form = new Form({ formId: "form" });
  // The first has nothing to show and may add nothing, the second lacks a template, and the third
  // is just as empty but stays open for uploads.
  const windows = [
    await open({ form, readOnly: true }),
    await open({ form, template: undefined }),
    await open({ form }),
  ];
  expect(windows.map(({ ended }) => ended.aborted)).toEqual([true, true, false]);
  expect(alert.mock.calls[0][0]).toBe("No Attachments Found");
  expect(ghostMsg).toHaveBeenCalledExactlyOnceWith("Template not found. Please refresh the application.");
});

test("the only type is nothing to choose, and a partner's types don't stay", async () => {
  const type = { id: "T", name: "Report", isDefault: true, customFields: [] };
  // The server is made to know a single type, whatever it has otherwise.
  await server.client.order({ path: "attachmenttypes", status: 200, body: [type] });
  // This makes the template a partner's, so the types are asked for with the partner's id as
  // tenant.
  const syncFrom = { clientId: "P1", codeName: "", shortName: "" };
  const shared = new Template({ templateId: "t", syncFrom });
  const form = new Form({ formId: "form", attachments: [{ name: "a.pdf", attachmentTypeId: "T" }] });
  const window = await open({ form, template: shared });
  const { model, editing } = window;
  expect([model.attachmentTypeFilter, model.offersTypeFilter, names(window)]).toEqual([
    "T",
    false,
    ["a.pdf"],
  ]);
  expect(editing.canEdit(model.shown[0], "attachmentTypeId")).toBe(false);
  expect(AttachmentTypes.lastParams).toEqual({ tenantId: "P1" });
  window.end();
  // The next window may belong to another tenant, so the types are given up with this one.
  expect(AttachmentTypes.isLoaded).toBe(false);
});
