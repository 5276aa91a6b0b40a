/*
 * Checks which tabs the list holds, how it is grouped, and what choosing an entry does.
 */
import { expect, test } from "vitest";
import { tabListEntries } from "./tabListEntries";

const tabs = (count: number) =>
  Array.from({ length: count }, (_, i) => ({ id: String(i), text: `Tab ${i}` }));

test("lists the other tabs, many of them in groups", () => {
  const shown: string[] = [];
  const few = tabListEntries(tabs(3), "1", (id) => shown.push(id));
  expect(few.map((entry) => entry.text)).toEqual(["Tab 0", "Tab 2"]);
  // The second entry is Tab 2, as the active Tab 1 is left out.
  few[1].run?.();
  expect(shown).toEqual(["2"]);

  // 25 tabs without the active one are 24 entries, too many for one flat list.
  const many = tabListEntries(tabs(25), "0", () => {});
  expect(many.map((entry) => entry.text)).toEqual([" 1 - 10", " 11 - 20", " 21 - 24"]);
});

test("cuts long texts", () => {
  const [entry] = tabListEntries([{ id: "a", text: "Temperature of the cold store" }], undefined, () => {});
  expect(entry.text).toBe("Temperature of…");
});
