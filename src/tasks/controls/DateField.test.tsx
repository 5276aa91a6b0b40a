/*
 * Types into the date field in a browser and compares the text shown with the days reported.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { AppRoot } from "../../embedded/AppRoot";
import { draw } from "../../ui/testing/draw";
import { DateField, INVALID_DATE } from "./DateField";

test("a date that its owner keeps is shown again when the emptied field is left", async () => {
  // Without `onChange` the value stays as it is, so leaving the field writes it back.
  draw(
    <AppRoot>
      <DateField label="Day" value="2026-12-30" />
    </AppRoot>,
  );
  const field = page.getByLabelText("Day");
  await field.fill("");
  await expect.element(field).toHaveValue("");
  await userEvent.tab();
  await expect.element(field).toHaveValue("30/12/2026");
});

test.each(["12/01/2027", "12 Jan 2027", "12.1.2027", "12-01-2027", "2027-01-12"])(
  "%s is the 12th of January, and nothing before its last key",
  async (text) => {
    const report = vi.fn();
    draw(
      <AppRoot>
        <DateField label="Day" value="" onChange={report} />
      </AppRoot>,
    );
    await page.getByLabelText("Day").click();
    await userEvent.keyboard(text);
    // The set drops repeats and keeps the order: "1" gives `INVALID_DATE`, and only the full text
    // gives the day. A shorter text read as a date would add a third entry.
    const days = new Set(report.mock.calls.flat());
    expect([...days]).toEqual([INVALID_DATE, "2027-01-12T00:00:00Z"]);
    await expect.element(page.getByText("12 Jan", { exact: true })).toBeVisible();
  },
);
