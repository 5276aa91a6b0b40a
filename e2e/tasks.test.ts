/*
 * Takes a single task from its type and statuses through creation, editing, planning on the
 * timeline and the form that it asks for, until the session runs out. It is one long test because
 * the stages share one page and build on each other: the description kept after the
 * unsaved-changes questions, for example, is checked again after a reload. The local helpers find
 * controls by their exact names and turn a drag into the dates that its tooltip shows, from which
 * the expected due date is calculated.
 */
import type { Locator } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { expectAccessible } from "./accessibility.ts";
import { openVexo, signIn, type Vexo } from "./openVexo.ts";

let vexo: Vexo;

beforeAll(async () => {
  vexo = await openVexo();
});
afterAll(() => vexo.end());

test("a document becomes a task that is planned on the timeline and gets the document that it asks for", async () => {
  const viewport = { width: 1280, height: 800 };
  // The time zone is fixed so that the dates below span a change of the clocks, wherever the test
  // runs.
  const device = await vexo.browser.newContext({
    viewport,
    baseURL: vexo.address,
    timezoneId: "America/Los_Angeles",
  });
  const page = await signIn(device);
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const tab = (name: string) => page.getByRole("tab", { name, exact: true });
  // `last()` matters when a label occurs repeatedly: the second "Add Task Status" adds another
  // "Status" box, and the new one is meant.
  const choose = async (label: string, option: string) => {
    await page.getByRole("combobox", { name: label, exact: true }).last().click();
    await page.getByRole("option", { name: option }).click();
  };
  // Drags from the middle of the handle to the point that `to` derives from it. The tooltip is
  // read before the button is released, while it still shows the dates. The wait for the PUT
  // begins before the release, so the answer can't be missed and the change has been answered on
  // return.
  const drag = async (handle: Locator, to: (x: number, y: number) => [number, number]) => {
    const { x = 0, y = 0, width = 0, height = 0 } = (await handle.boundingBox()) ?? {};
    await handle.hover();
    await page.mouse.down();
    await page.mouse.move(...to(x + width / 2, y + height / 2), { steps: 4 });
    const tip = await page.getByRole("tooltip").filter({ hasText: "Due Date" }).innerText();
    await Promise.all([
      page.waitForResponse((answer) => answer.request().method() === "PUT"),
      page.mouse.up(),
    ]);
    return tip;
  };
  // The markup must appear literally. If it were rendered as HTML, the tags would be missing from
  // the names by which the task is looked up.
  const title = "Follow up <b>Nordvik</b>";

  // Two statuses, and a type that takes audits and asks for an inspection.
  await button("Administration").click();
  await page.getByRole("menuitem", { name: "Manage Task Statuses" }).click();
  for (const name of ["Planned", "Closed"]) {
    await button("New").click();
    await page.getByLabel("Status*").fill(name);
    await choose("Color", "Indigo");
    await button("Create").click();
  }
  await page.getByRole("grid").getByText("Closed").first().waitFor();
  await button("Task Types").click();
  await button("New").click();
  await page.getByLabel("Task Type name*").fill("Follow-Up");
  await choose("Input Templates", "Supplier Audit");
  await page.keyboard.press("Escape");
  await choose("Output Templates", "Final Inspection");
  await tab("Task Status").click();
  for (const name of ["Planned", "Closed"]) {
    await button("Add Task Status").click();
    await choose("Status", name);
  }
  await expectAccessible(page);
  await button("Create").click();
  await page.getByText("Task Type created successfully").waitFor();

  // A task of a document.
  await tab("Portal").click();
  await page.getByLabel("Search documents").fill("Nordvik Ull traceable");
  await page.keyboard.press("Enter");
  // The row is searched for anew at each use, so the same constant still works after changes of
  // tab.
  const audit = page
    .getByRole("treegrid", { name: "Documents" })
    .getByRole("row")
    .filter({ hasText: "Supplier Audit" });
  await audit.locator("[data-part=check]").click();
  await button("New From Selected").click();
  await page.getByRole("menuitem", { name: "Create new task" }).click();
  await button("Follow-Up").click();
  await button("Create Task").click();
  await page.getByLabel("Title*").fill(title);
  await choose("Status", "Planned");
  await page.getByLabel("Start Date").fill("07/03/2026");
  // Dates are typed day first, and February has no 31st day, so this one must be rejected before
  // the real due date is entered.
  await page.getByLabel("Due Date").fill("31/02/2026");
  await page.getByText("Invalid date").waitFor();
  await page.getByLabel("Due Date").fill("08/03/2026"); // the clocks change there on that day
  await expectAccessible(page);
  await button("Create Task").click();
  await page.getByText("Task created successfully").waitFor();

  // The document's icon leads to the task.
  await audit.locator("[data-part=tasks]").click();
  await page.getByRole("button", { name: title }).click();
  await page.getByRole("row", { name: title }).getByText("08 Mar 2026").waitFor();
  await expect.poll(() => page.getByLabel("Start Date", { exact: true }).inputValue()).toBe("07/03/2026");
  await expectAccessible(page);

  // Nothing typed is left behind without a question.
  await page.getByLabel("Task Description").fill("Ask about the farms.");
  await tab("Portal").click();
  await button("Keep editing").click();
  await page.getByRole("button", { name: "User menu" }).click();
  await page.getByRole("menuitem", { name: "Switch Account" }).click();
  await button("Keep editing").click();

  // A name that nobody has is no assignee.
  const assignee = page.getByRole("combobox", { name: "Assignee" });
  await assignee.fill("Clara Nybrg");
  await button("Update").click();
  await page.getByText("Not in the list").waitFor();
  // Emptying the field leaves the task without an assignee, which is why it is found under
  // "Unassigned" in the scheduler.
  await assignee.fill("");
  await button("Update").click();
  await page.getByText(`Task '${title}' updated successfully`).waitFor();

  // Onto a colleague, and a day longer.
  await button("Scheduler").click();
  await button("Unassigned").click();
  const row = page.locator(".timeline-line").filter({ has: page.getByRole("img", { name: "Clara Nyberg" }) });
  const rowTop = (await row.boundingBox())?.y ?? 0;
  const handle = page.getByRole("row", { name: title }).locator(".drag-handle");
  // Hovering scrolls the handle into view. `drag` measures the position before its own hover, so a
  // handle still to be scrolled would give an outdated starting point.
  await handle.hover();
  // Only the height is chosen to hit the colleague's line, 20 pixels below its top. Whatever day
  // lies at 300 is read from the tooltip afterwards.
  const dropped = await drag(handle, () => [300, rowTop + 20]);
  const bar = row.getByRole("button", { name: title, disabled: false });
  await bar.waitFor();
  // Moving the end 56 pixels to the right is expected to add one day.
  const stretched = await drag(bar.locator("[data-grip=end]"), (x, y) => [x + 56, y]);
  // Turns the dates in a tooltip into whole day numbers: "07 Mar 2026" gives 20519 and "08 Mar
  // 2026" gives 20520. Reading them as UTC keeps the difference at exactly 1, even where a local
  // day has 23 hours.
  const daysIn = (tip: string) =>
    (tip.match(/\d\d \w+ \d{4}/g) ?? []).map((day) => Date.parse(`${day} UTC`) / 86_400_000);
  const [start] = daysIn(dropped);
  expect([daysIn(dropped), daysIn(stretched)]).toEqual([
    [start, start + 1],
    [start, start + 2],
  ]);
  await bar.waitFor();
  await expectAccessible(page);

  // All tasks of a document stand in the table, whatever was used last.
  await tab("Portal").click();
  await audit.locator("[data-part=tasks]").click();
  await button("View In Task Manager").click();
  await page.getByRole("row", { name: title }).getByText("Follow-Up").waitFor();

  await page.reload();
  await tab("Tasks").click();
  await button("Scheduler").click();
  await bar.click();
  // Converts the day number back into the form that the field shows, such as 09/03/2026. Without
  // UTC, a machine west of Greenwich would print the day before.
  const due = new Date((start + 2) * 86_400_000).toLocaleDateString("en-GB", { timeZone: "UTC" });
  await expect.poll(() => page.getByLabel("Due Date*").inputValue()).toBe(due);
  await expect.poll(() => page.getByLabel("Task Description").inputValue()).toBe("Ask about the farms.");

  // The document that it asks for.
  await tab("Forms").click();
  await page.getByRole("region", { name: "Input Forms" }).getByText("Nordvik").waitFor();
  await button("Create Form").click();
  await page.getByPlaceholder("Select Type").click();
  await page.getByRole("option", { name: "Standard" }).click();
  await button("Inspect an Order of This Supplier").click();
  await page.getByRole("textbox", { name: "Order No." }).fill("FO-20001");
  // The first press only brings up the request to click again; the second must wait for it in
  // order to count as the confirmation.
  await button("Exit").click();
  await page.getByText("Click again to exit").waitFor();
  await button("Exit").click();
  await page.getByRole("region", { name: "Output Forms" }).getByText("In progress").waitFor();

  // A page whose session has run out asks for a sign-in when it is used.
  await page.clock.setSystemTime("2999-01-01");
  await button("Grid").click();
  await page.getByLabel("Password").waitFor();
}, 180_000);
