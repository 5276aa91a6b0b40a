/*
 * Pins down how stored reminder minutes are split into a number and a unit, and how choices made
 * on the model reach the record.
 */
import { expect, test } from "vitest";
import { loaded } from "../../base/records/records";
import { ManageUser } from "../../data/users/ManageUser";
import { UserModel } from "./UserModel";

const modelOf = (data: Record<string, unknown>) => new UserModel(loaded(ManageUser, data));

test.each([
  [1440, 1, 1440, 1440],
  [2160, 36, 60, 2160],
  [90, 2, 60, 120],
  [29, null, 60, 0],
  [null, null, 60, null],
])("a delay of %s minutes shows as %s times %s, and is saved as %s", (stored, delay, unit, saved) => {
  const model = modelOf({ notificationReminderDelay: stored });
  expect([model.delay, model.delayUnit, model.user.notificationReminderDelay]).toEqual([delay, unit, saved]);
  // Rounding on opening writes to the record: 90 becomes 120, so isChanged is true while isEdited
  // stays false. A null delay counts as 0, which needs no write, so it stays null.
  expect([model.user.isChanged, model.isEdited]).toEqual([stored !== saved, false]);
});

test("what is chosen goes into the record", () => {
  const model = modelOf({ decimalSeparator: ",", thousandSeparator: "." });
  expect(model.numberFormat).toBe(2);
  Object.assign(model, { numberFormat: 1, delay: 2, delayUnit: 1440 });
  expect(model.user).toMatchObject({
    decimalSeparator: ".",
    thousandSeparator: ",",
    notificationReminderDelay: 2880,
  });
  expect(model.isEdited).toBe(true);
  model.delay = null;
  expect(model.user.notificationReminderDelay).toBe(0);
});
