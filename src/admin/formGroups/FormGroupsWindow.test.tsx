/*
 * Tests the window for groups of documents in a real browser page, as a user with the role of a
 * workflow administrator. Each test opens the window over prepared lists, types and clicks, and
 * compares what is visible with the requests collected in `writes`. Covered are the blank row,
 * groups that are managed, the question about templates, and a name that is refused.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Account } from "../../core/session/Account";
import { CurrentUser } from "../../core/session/CurrentUser";
import { button } from "../../ui/testing/button";
import { drawScreen } from "../../ui/testing/draw";
import { cell, serveLists, typeInto } from "../testing";
import FormGroupsWindow from "./FormGroupsWindow";

const OWN = "formGroups/currentUser/manage/";
/**
 * The first address gives the user's own view, the second the admin view, so that "Summer" appears
 * only after switching. The angle brackets in `<gone>` show that the question prints it as text
 * and not as a tag.
 */
const lists = {
  [OWN]: [
    { formGroupId: "1", name: "Winter", templateIds: ["<gone>"] },
    { formGroupId: "2", name: "Theirs", isManagedByAdmin: true },
  ],
  "formGroups/": [{ formGroupId: "3", name: "Summer", isPublic: true }],
};

/**
 * `failing` names the requests that shall fail. The returned array goes on filling while the test
 * runs, which is why the tests poll it.
 */
async function open(failing?: string[]) {
  await page.viewport(1400, 800);
  vi.spyOn(Account, "getUser").mockReturnValue(new CurrentUser({ roles: ["WorkflowAdmin"] }));
  const writes = serveLists(lists, failing);
  drawScreen(FormGroupsWindow, undefined);
  await expect.element(page.getByText("Winter")).toBeVisible();
  return writes;
}

/**
 * Counts rows by the placeholder of an empty name, so a row that has just a description still
 * counts.
 */
const blankRows = () => page.getByText("Input name").elements().length;

test("one blank row stays, unsent until it has a name, through a failed save and the admin view", async () => {
  const writes = await open([`POST ${OWN}`]);
  // Row 3 is the blank one, after the two groups that are served.
  await typeInto(3, "description", "First this");
  expect([blankRows(), writes]).toEqual([1, []]);
  await typeInto(3, "name", "Spring");
  await expect.poll(() => writes).toEqual([expect.stringMatching(/^POST .*Spring.*First this/)]);
  expect(blankRows()).toBe(1);
  await button("Admin View").click();
  await button("Yes").click(); // gives the unsent group up, which the server may have all the same
  await expect.element(page.getByText("Summer")).toBeVisible();
  await cell(1, "userIds").click();
  expect([blankRows(), page.getByRole("combobox").elements()]).toEqual([1, []]);
  // Apart from the attempts to create "Spring", neither giving up nor switching may write
  // anything.
  expect(writes.filter((write) => !/^POST .*Spring/.test(write))).toEqual([]);
});

test("a managed group refuses changes, and removing the last template says what follows", async () => {
  const writes = await open();
  await cell(2, "isPublic").getByRole("checkbox").click();
  // Of the three rows only "Winter" can be deleted: the second is managed, and the blank one isn't
  // valid.
  expect(button("Delete group").elements()).toHaveLength(1);
  // "No" has to leave the template in place, or the second round couldn't ask the same question.
  // The single PUT at the end comes from "Yes".
  for (const answer of ["No", "Yes"]) {
    await cell(1, "templateIds").click();
    await userEvent.keyboard("{Backspace}{Backspace}");
    await page.getByRole("heading").click();
    await expect
      .element(page.getByText(/template "<gone>"\?.*will then apply to all templates/))
      .toBeVisible();
    await button(answer).click();
  }
  await expect
    .poll(() => writes)
    .toEqual([`PUT ${OWN}1 {"templateIds":[],"changedFrom":{"templateIds":["<gone>"]}}`]);
});

test("a name that is refused is given up only after a question", async () => {
  const writes = await open();
  await typeInto(1, "name", " ");
  for (const answer of ["No", "Yes"]) {
    // In the second round this proves that "No" has kept both the window and the blank that was
    // typed.
    await expect.element(page.getByRole("textbox")).toHaveValue(" ");
    await button("Close").click();
    await button(answer).click();
  }
  await expect.element(page.getByText("Winter")).not.toBeInTheDocument();
  expect(writes).toEqual([]);
});
