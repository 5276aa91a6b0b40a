/*
 * Drives the controller without its window, with fetch replaced and the printers kept in the test
 * environment's localStorage. Printers is one list shared by the whole module, so it is reset
 * after every test and loaded anew by the next dialog. What the user would see is read from the
 * calls of ghostMsg.
 */
import { runInAction } from "mobx";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Form } from "../../data/documents/Form";
import { FormService } from "../../data/documents/FormService";
import { Template } from "../../data/templates/Template";
import { UI } from "../../ui/UI";
import { Printers } from "./Printers";
import { PrintLabelController } from "./PrintLabelController";

/**
 * Stands in for fetch, so its last call holds the address and body of the job.
 */
const send = vi.fn();
let ghost: ReturnType<typeof vi.spyOn>;
let dialog: PrintLabelController;

/** The printer's answer: whether it printed, and its state. */
const answer = (success: boolean, status = "230000000000") =>
  new Response(
    `<StarWebPrint><Response>&lt;success&gt;${success}&lt;/success&gt;&lt;status&gt;${status}&lt;/status&gt;</Response>`,
  );

/**
 * The constructor starts loading the printers without waiting for them, so a test may go on only
 * once the list is loaded.
 */
async function open(): Promise<void> {
  const form = new Form({ formId: "0123456789abcdef01234567" });
  dialog = new PrintLabelController({ form, template: new Template({}), labelContent: "A", pagesTotal: 1 });
  await vi.waitFor(() => expect(Printers.isLoaded).toBe(true));
}

/**
 * Changes a cell through the grid's editing rather than on the record, so that the "edit" event
 * can make the controller offer a new row.
 */
function type(row: number, dataIndex: string, value: string): boolean {
  const { grid } = dialog;
  return grid.editing.change(Printers.records[row], grid.columns.find(dataIndex)!, value, "editor");
}

beforeEach(async () => {
  // Must come before open(), whose controller reads the stored printers at once.
  localStorage.clear();
  ghost = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
  // Answers the question before a deletion with yes.
  vi.spyOn(UI, "confirmWarning").mockResolvedValue(true);
  vi.stubGlobal("fetch", send);
  await open();
});
afterEach(() => {
  dialog.end();
  Printers.reset();
  send.mockReset();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test("printers are typed into a list that always has an empty row, and stay on the device", async () => {
  await dialog.toggleEdit();
  type(0, "name", "Hall");
  // A name alone does not complete the last row, so no second row is offered until the address is
  // there too.
  expect(Printers.records).toHaveLength(1);
  await dialog.toggleEdit();
  expect([dialog.editMode, ghost.mock.lastCall]).toEqual([true, ["Printer name and address required."]]);

  type(0, "url", "10.0.0.7");
  expect(Printers.records).toHaveLength(2);
  await dialog.toggleEdit();
  expect([dialog.editMode, dialog.selection.record?.name, dialog.canPrint]).toEqual([false, "Hall", true]);

  // Imitates a later visit: the list in memory is dropped, and what the new dialog shows can come
  // only from localStorage. The single row also proves that the empty one was not saved.
  dialog.end();
  Printers.reset();
  await open();
  expect(Printers.records.map(({ name, url }) => [name, url])).toEqual([["Hall", "10.0.0.7"]]);
  await dialog.remove(Printers.records[0]);
  expect([localStorage.length, dialog.canPrint]).toEqual([0, false]);
});

/**
 * Leaves edit mode at the end, which saves the printer and selects it; without that canPrint would
 * be false and print() would do nothing.
 */
async function addPrinter(url: string): Promise<void> {
  await dialog.toggleEdit();
  type(0, "name", "Hall");
  type(0, "url", url);
  await dialog.toggleEdit();
}

test("a job goes to the printer, and the window closes when it is printed", async () => {
  await addPrinter("10.0.0.7");
  send.mockResolvedValue(answer(true));
  await dialog.print();
  const [address, { body }] = send.mock.lastCall!;
  expect(address).toBe("https://10.0.0.7/StarWebPRNT/SendMessage");
  const link = FormService.getFormLinkUrl(dialog.inputs.form.formId!);
  expect(body).toContain(`&gt;${link}&lt;/qrcode&gt;`);
  expect([ghost.mock.lastCall, dialog.ended.aborted]).toEqual([["Printed."], true]);
});

test("more labels than a page can make at once are refused", async () => {
  await addPrinter("10.0.0.7");
  // 5001 pages in 2 copies make 10002 labels. The document's total of 1 page does not limit pages
  // that are named.
  runInAction(() => Object.assign(dialog, { pages: "1-5001", copies: 2 }));
  await dialog.print();
  expect([send.mock.calls, ghost.mock.lastCall]).toEqual([
    [],
    [expect.stringContaining("At most 10000 labels")],
  ]);
});

test.each([
  [
    "what is wrong with the printer",
    answer(false, "23002c00000c"),
    "Cover open<br>Printer offline<br>CompulsionSwitchClose<br>Paper end<br>",
  ],
  ["that nothing was printed", answer(false), "The label was not printed."],
  ["the printer's own words as text", new Response("<img src=x>", { status: 500 }), "&lt;img src=x&gt;"],
  ["that there is no printer", new TypeError("Failed to fetch"), "Cannot connect to printer."],
])("a failure tells %s, and leaves the window open", async (_, result, message) => {
  await addPrinter("http://10.0.0.7");
  if (result instanceof Response) send.mockResolvedValue(result);
  else send.mockRejectedValue(result);
  await dialog.print();
  expect(send.mock.lastCall?.[0]).toBe("http://10.0.0.7/StarWebPRNT/SendMessage");
  // canPrint is true again after a failure, so the user can try once more in the same window.
  expect([ghost.mock.lastCall, dialog.canPrint, dialog.ended.aborted]).toEqual([[message], true, false]);
});
