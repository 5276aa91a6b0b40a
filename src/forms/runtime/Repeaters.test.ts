import { afterEach, expect, test } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import type { BaseField } from "../../ui/fields/BaseField";
import type { PhotoField } from "../controls/media/PhotoField";
import type { DynamicPanel } from "../controls/rows/DynamicPanel";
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

test("photos that are shown again move with their rows, which can be photos themselves", () => {
  const photo = { xtype: "photofield", key: "photo" };
  const { find } = openTestForm(
    [
      { xtype: "dynamicpanel", key: "from", items: [{ xtype: "container", items: [photo] }] },
      { xtype: "dynamicpanel", key: "to", items: [photo] },
    ],
    {
      template: {
        repeaters: [
          { from: "from", to: ["to"] },
          { from: "from.photo", to: ["to.photo"] },
        ],
      },
      document: { files: ["one", "two"].map((url, row) => ({ key: `from.${row}.photo`, url })) },
    },
  );
  const shown = () =>
    find<DynamicPanel>("to").children.map((_, row) => find<PhotoField>(`to.${row}.photo`).src);
  find<DynamicPanel>("from").addChild(0);
  expect(shown()).toEqual([undefined, "one", "two"]);
  find<DynamicPanel>("from").removeChild(1);
  expect(shown()).toEqual([undefined, "two"]);
});
