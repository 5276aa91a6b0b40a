import { afterEach, expect, test } from "vitest";
import { ManualClock, setClock } from "../../base/clock";
import type { BaseField } from "../../ui/fields/BaseField";
import { openTestForm } from "./testing/openTestForm";

afterEach(() => setClock());

test("a value outside of all rows is shown in each row, also in those that come later", async () => {
  const clock = new ManualClock();
  setClock(clock);
  const item = { xtype: "container", items: [{ xtype: "textfield", key: "lot" }] };
  const { find, document } = openTestForm(
    [
      { xtype: "textfield", key: "lot" },
      { xtype: "dynamicpanel", key: "rows", rows: 2, items: [item] },
    ],
    { data: { lot: "A" }, template: { repeaters: [{ from: "lot", to: ["rows.lot"] }] } },
  );
  const shown = () => [0, 1, 2].map((row) => find<BaseField>(`rows.${row}.lot`)?.getValue());
  expect(shown()).toEqual(["A", "A", undefined]);
  find<BaseField>("lot").setValue("B");
  await clock.advance(10);
  find("rows").set({ rows: 3 });
  expect(shown()).toEqual(["B", "B", "B"]);
  expect(document.data).toEqual([{ k: "lot", v: "B" }]);
});
