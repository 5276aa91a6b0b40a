/*
 * Tests the list fields in a real page, by typing and choosing as a user does, and compares what
 * reaches `onChange`.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { draw } from "../../ui/testing/draw";
import { AppRoot } from "../AppRoot";
import { SelectField } from "./SelectField";
import { UserSelect, UsersSelect } from "./UsersSelect";

/**
 * The ids follow the order: Minh is "user 0", Katrin "user 1" and Hồng "user 2".
 */
const users = ["Minh Tran", "Katrin Böhm", "Nguyễn Thị Hồng"].map((name, place) => ({
  tenantId: "own",
  userId: `user ${place}`,
  name,
}));

test("people are found without their accents, and one who is gone is not shown by an id", async () => {
  const onChange = vi.fn();
  draw(
    <AppRoot>
      <UsersSelect label="Members" users={users} value={["gone", "user 0"]} onChange={onChange} />
    </AppRoot>,
  );
  await expect.element(page.getByText("Minh Tran")).toBeVisible();
  await expect.element(page.getByText("gone")).not.toBeInTheDocument();
  await page.getByRole("combobox").fill("nguyen");
  await page.getByRole("option", { name: "Hồng" }).click();
  // The unknown "gone" is dropped from the value before the choice is added, so it is missing from
  // the change too.
  await expect.poll(() => onChange.mock.calls).toEqual([[["user 0", "user 2"]]]);
});

test("what the keyboard has reached in a list is chosen with Tab", async () => {
  const onChange = vi.fn();
  const levels = ["Low", "Medium", "High"].map((label, value) => ({ value, label }));
  draw(
    <AppRoot>
      <SelectField label="Priority" options={levels} value={1} onChange={onChange} />
      <UserSelect label="Assignee" users={users} value="" onChange={onChange} />
      <UsersSelect label="Members" users={users} value={[]} onChange={onChange} />
    </AppRoot>,
  );
  await userEvent.tab();
  // One Tab both chooses the option and moves on to the next field, so each text lands in the
  // field after the last.
  for (const typed of ["Hi", "Kat", "Min"]) {
    await userEvent.keyboard(typed);
    await userEvent.tab();
  }
  // The three fields share one spy. Their values differ in kind: a number, a single id and a list
  // of ids.
  await expect.poll(() => onChange.mock.calls).toEqual([[2], ["user 1"], [["user 0"]]]);
});
