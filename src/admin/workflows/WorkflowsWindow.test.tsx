/*
 * Drives the whole window in a browser against served lists, and checks both what the cells show
 * and which requests are written. Each test calls `open`, which fills Templates, serves the lists
 * and waits for the first rows. It returns the growing list of writes; a test may also keep the
 * `failing` array and change it later to make requests fail or succeed again.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { sendUnsent } from "../../base/records/UnsentRecords";
import { Templates } from "../../data/templates/Templates";
import { button } from "../../ui/testing/button";
import { drawScreen } from "../../ui/testing/draw";
import { cell, serveLists, typeInto } from "../testing";
import WorkflowsWindow from "./WorkflowsWindow";

const ofAudits = { targetType: "template", targetId: "t1" };
/**
 * Trigger values are the index plus one: Edit 1, Create Child 2, Tag 3, Untag 4. The rows below
 * refer to these numbers. `n2` has an origin id, which makes it foreign to the grid, and the
 * headers of `h1` arrive masked.
 */
const lists = {
  "workflows/trigger/": ["Edit", "Create Child", "Tag", "Untag"].map((name, index) => ({
    name,
    value: index + 1,
  })),
  "task/notification/?targetType=template": [
    { taskId: "n1", ...ofAudits, triggers: [1], message: "Hello" },
    { taskId: "n2", ...ofAudits, triggers: [2], syncInjectOriginId: "x" },
  ],
  "task/http/": [
    { taskId: "h1", ...ofAudits, triggers: [1], url: "https://erp", headers: ["a1*****", "b2*****"] },
  ],
};

beforeEach(() => page.viewport(3400, 800));

async function open(failing: string[] = []) {
  // One text field and one number, so that a list of keys shows whether the number was left out.
  const keyMap = [
    { key: "a", name: "Buyer", type: "string" },
    { key: "b", name: "Pieces", type: "number" },
  ];
  const pages = [
    { itemId: "p1", caption: "Cover" },
    { itemId: "p2", caption: "Photos" },
  ];
  Templates.loadData([{ id: "1", templateId: "t1", name: "Audit", keyMap, pages }]);
  onTestFinished(() => Templates.reset());
  // Comes before drawing, because the controller starts to load in its constructor.
  const writes = serveLists(lists, failing);
  drawScreen(WorkflowsWindow, undefined);
  // This text is the trigger of `n2`, so it appears only when both the trigger list and the
  // notifications are there.
  await expect.element(page.getByText("Create Child")).toBeVisible();
  return writes;
}

const options = () =>
  page
    .getByRole("option")
    .elements()
    .map((option) => option.textContent);
/**
 * A click outside the grid ends the editing of a cell.
 */
const leave = () => page.getByRole("heading", { name: "Manage Workflows" }).click();

test("a new workflow is sent once it has a trigger; tags have triggers of their own", async () => {
  const writes = await open();
  await button("Tags").first().click();
  await button("Add Workflow").click();
  await expect.element(page.getByRole("combobox")).toBeVisible();
  await userEvent.keyboard("{Escape}{Escape}");
  await cell(1, "triggers").click();
  await expect.poll(options).toEqual(["Tag", "Untag"]);
  await button("Global").click();
  await button("Add Workflow").click();
  await expect.poll(options).toEqual(["Edit", "Create Child"]);
  await page.getByRole("option", { name: "Edit" }).click();
  await leave();
  // The list has a single entry: the tag workflow, still without a trigger, was not sent. The
  // global one carries "ALL" as its target id, and Edit as 1.
  await expect
    .poll(() => writes)
    .toEqual([expect.stringMatching(/^POST task.notification.*"ALL".*"triggers":\[1\]/)]);
});

test("what is half typed, or found no server, stays in the grid while others are shown", async () => {
  // The method and the start of the path of the requests that are to fail.
  const failing = ["POST task/notification/"];
  const writes = await open(failing);
  await button("Add Workflow").click();
  await page.getByRole("option", { name: "Audit" }).click();
  await leave();
  await button("Global").click();
  await button("Add Workflow").click();
  await page.getByRole("option", { name: "Edit" }).click();
  await leave();
  // The failed POST of the global workflow counts as a write. The template workflow has no trigger
  // yet and adds none.
  await expect.poll(() => writes).toHaveLength(1);
  await button("Templates").click();
  await expect.element(page.getByText("Select trigger")).toBeVisible();
  await button("Emails").click();
  await button("Global").click();
  await button("Notifications").click();
  // Notifications showed Templates last, so coming back with Global loads that grid again. The
  // unsent row has to outlive this load.
  await expect.poll(() => cell(1, "triggers").element().textContent).toBe("Edit");

  await button("Close").click();
  await button("No").click();
  // The next POST can now succeed, and `sendUnsent` repeats the one that failed, which makes two
  // writes.
  failing.pop();
  sendUnsent();
  await expect.poll(() => writes).toHaveLength(2);
  await expect.poll(() => document.querySelector(".dirty")).toBeNull();
});

test("a type loads once for a target; after a failed load its grid is empty, and loads again", async () => {
  const failing: string[] = [];
  await open(failing);
  const fetched = vi.spyOn(globalThis, "fetch");
  await button("Emails").click();
  await button("Notifications").click();
  // The one request is for Emails. Notifications has loaded and was last shown with the same
  // target, so going back asks for nothing.
  expect(fetched).toHaveBeenCalledTimes(1);
  // Switching the target loads the other grid, here in vain. Returning to Templates loads once
  // more, since Global was the last one shown.
  failing.push("GET task/notification/");
  await button("Global").click();
  await expect.element(page.getByText("No available workflows.")).toBeVisible();
  failing.pop();
  await button("Templates").click();
  await expect.element(page.getByText("Hello")).toBeVisible();
});

test("keys are picked or typed; a saved target and a partner's workflow stay; a deletion names the target", async () => {
  const writes = await open();
  // `n1` runs on Edit, so child templates don't apply. `n2` runs on Create Child and names none,
  // which means all.
  expect([1, 2].map((row) => cell(row, "childTemplateIds").element().textContent)).toEqual(["N/A", "All"]);
  await cell(1, "targetId").click();
  await cell(2, "message").click();
  // Neither click may open an editor: the first row is saved, which fixes its target, and the
  // second is foreign.
  expect(document.querySelector(".grid-editor")).toBeNull();
  await expect.element(button("Delete Workflow")).toBeDisabled();

  await cell(1, "userKeys").click();
  await expect.poll(options).toEqual(["Buyer (a)"]);
  await page.getByRole("option").click();
  await userEvent.keyboard("x.y");
  await leave();
  await button("Delete Workflow").click();
  await button("Yes").click();
  // The picked key and the typed one go out together in one PUT. The DELETE names the target in
  // its query.
  await expect
    .poll(() => writes)
    .toEqual([
      expect.stringMatching(/^PUT task\/notification\/n1 {"userKeys":\["a","x.y"\]/),
      "DELETE task/notification/n1?targetType=template&targetId=t1",
    ]);
});

test("headers stay masked, a doubtful one is kept after a warning; pages are the template's", async () => {
  const writes = await open();
  await button("Webhook").click();
  await expect.element(page.getByText("●●●●● ●●●●●")).toBeVisible();
  await cell(1, "pdfPrintRangePageIds").click();
  await page.getByRole("option", { name: "Photos" }).click();
  await leave();
  await expect.element(cell(1, "pdfPrintRangePageIds")).toHaveTextContent("Photos");

  await typeInto(1, "headers", "no, colon");
  // Neither the typed text nor the stored mask may be readable in the cell, even before it is
  // left.
  expect(cell(1, "headers").element().textContent).not.toMatch(/colon|a1/);
  await leave();
  await expect.element(page.getByText("Invalid header.")).toBeVisible();
  // The text stays one entry despite its comma, and the stored masks go back unchanged beside it.
  expect(writes.at(-1)).toContain('PUT task/http/h1 {"headers":["a1*****","b2*****","no, colon"]');
});
