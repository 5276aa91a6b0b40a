import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { draw } from "../../ui/testing/draw";
import { AppRoot } from "../AppRoot";
import { UsersSelect } from "./UsersSelect";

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
  await expect.poll(() => onChange.mock.calls).toEqual([[["user 0", "user 2"]]]);
});
