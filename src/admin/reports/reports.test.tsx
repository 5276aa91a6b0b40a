/*
 * Runs the access window and the files window in a browser against lists that `serveLists` answers
 * with, and checks the page and the recorded writes. The tests act as a user would, through
 * buttons, fields, menus and drops. For the files, `openFiles` draws the window and spies on
 * uploads.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Account } from "../../core/session/Account";
import { CurrentUser } from "../../core/session/CurrentUser";
import { Insights } from "../../data/reports/Insights";
import { button } from "../../ui/testing/button";
import { drawScreen } from "../../ui/testing/draw";
import { cell, serveLists } from "../testing";
import AccessWindow from "./AccessWindow";
import FilesWindow from "./FilesWindow";

/**
 * The markup in the name shows whether names are drawn as text.
 */
const sales = { fileId: "f1", fileName: "<b>Sales.pbix" };
/**
 * The access row points to a report `gone` and a role `r0` that the other lists lack. The first
 * must show as missing, the second not at all.
 */
const lists = {
  "ebi/resource/": [{ resourceId: "f1", name: "<b>Sales" }],
  "ebi/access/": [
    { embeddedBiAccessId: "1", resourceId: "gone", userRoleIds: ["r0", "r1"], authorizeAll: true },
  ],
  "account/role/": [{ roleId: "r1", name: "Lab" }],
  "ebi/file/meta/": [sales],
};
const sees = (text: string) => expect.element(page.getByText(text)).toBeVisible();

beforeEach(async () => {
  await page.viewport(1280, 800);
  onTestFinished(() => void vi.restoreAllMocks());
});

test("a row is sent once it names a report, and a refused deletion puts a row back", async () => {
  const writes = serveLists(lists, ["DELETE ebi/access/1"]);
  drawScreen(AccessWindow, undefined);
  await sees("(resource missing)");
  await expect.element(cell(1, "userRoleIds")).toHaveTextContent(/^Lab$/);
  await expect.element(cell(1, "userIds")).toHaveTextContent("All");
  await button("Add Access").click();
  // The new row names no report yet, so its deletion asks nothing and leaves no trace in `writes`.
  await button("Delete Access").click();
  await cell(1, "row-number").click();
  await button("Delete Access").click();
  await button("Yes").click();
  await sees("(resource missing)");
  await button("Add Access").click();
  await page.getByRole("option", { name: "<b>Sales" }).click();
  // The refused deletion counts as a write too. The new row is posted only once it has a report.
  await expect
    .poll(() => writes)
    .toEqual(["DELETE ebi/access/1", expect.stringMatching(/^POST .*"f1".*"clientId"/)]);

  // Closing the window renews the user only after a change and while someone is logged in, so the
  // login is faked.
  vi.spyOn(Account, "isLoggedIn").mockReturnValue(true);
  const renew = vi.spyOn(Account, "renew").mockResolvedValue();
  await button("Close").click();
  await expect.poll(() => renew.mock.calls.length).toBe(1);
});

test("a failed load closes the window, but not for service users: they send a workspace once, when it is typed", async () => {
  // `serveLists` is given this very array, so the `pop` below lets the workspace request succeed
  // from then on.
  const failing = ["GET ebi/resource/", "PUT ebi/workspace/"];
  const writes = serveLists(lists, failing);
  // For an ordinary user the failed load ends the window without a click.
  await drawScreen(AccessWindow, undefined).closed;
  // Must come before the next window is drawn, as the controller reads the service level once,
  // when it is created.
  vi.spyOn(Account, "getUser").mockReturnValue(new CurrentUser({ serviceLevel: 1 }));
  const { controller } = drawScreen(AccessWindow, undefined);
  const field = page.getByLabelText("Workspace");
  await expect.element(field).toHaveValue("(none)");
  await expect.poll(() => controller.isBusy).toBe(false);
  // The window stays open, but its stores never loaded.
  await expect.element(button("Add Access")).toBeDisabled();

  await field.fill("wrong");
  await userEvent.keyboard("{Enter}");
  // The refused id gives way to the one before.
  await expect.element(field).toHaveValue("(none)");
  failing.pop();
  await field.fill("w-");
  // Tab leaves the field, and the blur sends the finished text `w-1`.
  await userEvent.keyboard("1{Tab}");
  await sees("Please reload the view.");
  await field.click();
  // Enter and the blur both try to save, but the text equals the current id, so neither sends
  // anything.
  await userEvent.keyboard("{Enter}{Tab}");
  expect(writes).toEqual(["wrong", "w-1"].map((id) => `PUT ebi/workspace/ {"workspaceId":"${id}"}`));
});

async function openFiles(listed = [sales]) {
  serveLists({ "ebi/file/meta/": listed });
  const onResourceChange = vi.fn();
  const { controller } = drawScreen(FilesWindow, { onResourceChange });
  await sees(sales.fileName);
  // `upload` ignores files while the controller is busy, so a drop before this point would be
  // lost.
  await expect.poll(() => controller.isBusy).toBe(false);
  return { onResourceChange, upload: vi.spyOn(Insights, "getUploadPbixFile") };
}

function drop(...files: File[]): void {
  // A plain event that is given its `dataTransfer` by hand. It has to bubble, since it is sent to
  // the header while the window around it takes the drop.
  const event = new Event("drop", { bubbles: true, cancelable: true });
  document
    .querySelector(".window-header")
    ?.dispatchEvent(Object.assign(event, { dataTransfer: { types: ["Files"], files } }));
}

/**
 * Overrides `size`, so that a file of 1 GB needs no such content.
 */
const file = (name: string, size = 1) => Object.defineProperty(new File([""], name), "size", { value: size });

test.each([
  [file("a.PBIX"), "Only .pbix files are supported."],
  [file("a.pbix", 2 ** 30 + 1), "Only 1 GB is currently supported."],
  [file(sales.fileName), 'File "<b>Sales.pbix" exists already.'],
])("one unfit file refuses all: %#", async (unfit, message) => {
  const { upload } = await openFiles();
  // The fit file comes along to show that it isn't sent without the other.
  drop(file("fine.pbix"), unfit);
  await sees(message);
  expect(upload).not.toHaveBeenCalled();
});

test("files that were stored are listed as new, also when others weren't or the answer was lost", async () => {
  const listed = [sales];
  const { upload, onResourceChange } = await openFiles(listed);
  upload.mockResolvedValueOnce([{ fileId: "f2", fileName: "a.pbix" }]);
  // The first file has exactly the largest size allowed. Two are sent and one comes back, which
  // brings the alert and still a new row.
  drop(file("a.pbix", 2 ** 30), file("b.pbix"));
  await sees("Upload Error");
  await button("OK").click();
  await sees("a.pbix (new)");
  // Added to the list that is being served, as if the file had been stored before the answer was
  // lost. The search after the failed upload then finds it.
  listed.push({ fileId: "f3", fileName: "b.pbix" });
  upload.mockRejectedValueOnce(undefined);
  drop(file("b.pbix"));
  await sees("b.pbix (new)");
  // Once for the partial upload and once for the file found after the failure.
  expect(onResourceChange).toHaveBeenCalledTimes(2);
});

test("a file of another name replaces one only after a question", async () => {
  await openFiles();
  const replace = vi.spyOn(Insights, "getReplacePbixFile").mockResolvedValue(sales);
  // "No" must send nothing, so both rounds together leave a single call.
  for (const answer of ["No", "Yes"]) {
    await button("File menu").click();
    await userEvent.upload(page.getByRole("menu").element().querySelector("input")!, file("other.pbix"));
    await button(answer).click();
  }
  await sees("<b>Sales.pbix (new)");
  // The call names the listed file, not the chosen `other.pbix`.
  expect(replace.mock.calls.map(([name]) => name)).toEqual([sales.fileName]);
});
