import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { AppRoot } from "../../embedded/AppRoot";
import { draw } from "../../ui/testing/draw";
import { DateField } from "./DateField";

test("a date that its owner keeps is shown again when the emptied field is left", async () => {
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
