/*
 * Checks how the attachments panel is opened from a button or for the whole document, and what
 * follows once it closes. Each test opens a form with a mocked panel, whose open method stands in
 * for the user by changing the document's attachments.
 */
import { expect, test, vi } from "vitest";
import { UI } from "../../../ui/UI";
import type { Table } from "../../controls/tables/Table";
import { openTestForm } from "../testing/openTestForm";
import { showAttachments } from "./showAttachments";

const button = { xtype: "attachmentbutton", itemId: "_files", key: "files", passToPartners: true };
const rows = { xtype: "dynamicpanel", key: "rows", items: [{ xtype: "container", items: [button] }] };

test("a button opens the files of its key; formulas and all buttons follow", async () => {
  const calculations = [{ formula: "{files}", display: "{count}" }];
  const { form, document, template, panel, find } = openTestForm(
    [button, { xtype: "numberfield", key: "count" }],
    { template: { calculations } },
  );
  // Plays a user who adds one file while the panel is open. The formula must have run by the time
  // onChanged returns, so the count is checked inside the mock.
  panel.open.mockImplementationOnce(async (_, { onChanged }) => {
    document.attachments.push({ attachmentId: "a", keys: ["files"] });
    document.save();
    onChanged(["files"]);
    expect(document.getValue("count")).toBe(1);
  });
  find("files").fire("click");
  // The click doesn't hand back a promise, and the button's own count is refreshed only after the
  // panel's promise resolves, hence the wait.
  await vi.waitFor(() => expect(find("files").get("inputCount")).toBe(1));
  expect(panel.open).toHaveBeenCalledWith(
    "vexo-attachments",
    expect.objectContaining({
      form: document,
      template,
      key: "files",
      readOnly: false,
      isFormEditingMode: true,
      isDesignMode: false,
      passToChildren: false,
      passToPartners: true,
    }),
  );
  // Without a button there is no key, which stands for the whole document.
  await showAttachments(form);
  expect(panel.open).toHaveBeenLastCalledWith(
    "vexo-attachments",
    expect.objectContaining({ key: undefined }),
  );
});

test("in a document that is only read, the files of a field can't be changed", async () => {
  const { panel, find } = openTestForm([button], { mode: "disabled" });
  find("files").fire("click");
  expect(panel.open.mock.lastCall?.[1]).toMatchObject({ readOnly: true, isFormEditingMode: false });
});

test("the designer shows the template's files: not for a row, not twice, not before it was sent", async () => {
  const ghost = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
  const { panel, find } = openTestForm([button, rows], { mode: "design" });
  // A promise that never settles keeps the panel open, so the form still counts as shown when the
  // third click comes.
  panel.open.mockReturnValue(new Promise(() => {}));
  // The first click is turned down for its row and the third as a repeat, which leaves one call.
  for (const key of ["rows.0.files", "files", "files"]) find(key).fire("click");
  expect(panel.open).toHaveBeenCalledOnce();
  expect(panel.open.mock.lastCall?.[1]).toMatchObject({ key: "files", isDesignMode: true, readOnly: false });

  const isNew = openTestForm([button], { mode: "design", template: { phantom: true } });
  isNew.find("files").fire("click");
  expect(ghost).toHaveBeenCalledWith("Upload new template first.");
});

test("what is changed in the files of the whole document shows in the cells of tables, too", async () => {
  const columns = [{ xtype: "vexo-attachmentcol", key: "proof" }];
  const { form, document, panel, find } = openTestForm([{ xtype: "table", key: "rows", columns }]);
  const table = find<Table>("rows");
  expect(table.getCellValue("rows.0.proof")).toBeNull();
  // This mock never calls onChanged, so the cell has to pick up its count without being told which
  // keys changed.
  panel.open.mockImplementationOnce(async () => {
    document.attachments.push({ attachmentId: "a", keys: ["rows.0.proof"] });
    document.save();
  });
  await showAttachments(form);
  expect(table.getCellValue("rows.0.proof")).toBe(1);
});
