import { observable } from "mobx";
import { expect, test } from "vitest";
import { create, type Settings } from "../Component";
import "./ComboBox";
import type { ListItem } from "./lists/items";

const items = [
  { t: "Banana", v: "b", f: "A" },
  { t: "Anchor", v: "a", f: "B" },
  { t: "Cherry", v: "c", f: "B" },
];

function combo(settings: Settings = {}) {
  const field = create("combo", { items, valueField: "v", ...settings });
  field.enter();
  return field;
}

function press(field: ReturnType<typeof combo>, ...keys: string[]) {
  for (const key of keys) field.keyDown({ key } as KeyboardEvent);
}

function shown(field: ReturnType<typeof combo>) {
  return field.list?.rows.map(({ item }) => field.itemText(item));
}

test("typing offers what contains the text, and Enter takes the best", () => {
  const field = combo();
  field.enterText("AN");
  expect(shown(field)).toEqual(["Banana", "Anchor"]);
  press(field, "ArrowDown", "Enter");
  expect([field.value, field.text, field.isExpanded]).toEqual(["a", "Anchor", false]);
  field.enterText("xyz");
  expect(field.isExpanded).toBe(false);
});

test.each([
  [{ forceSelection: true }, "xyz", "b", "Banana"],
  [{ forceSelection: true }, "Cherry", "c", "Cherry"],
  [{ forceSelection: true }, "", null, ""],
  [{ forceSelection: false }, "xyz", "xyz", "xyz"],
  [{ forceSelection: false }, "Cherry", "c", "Cherry"],
])("with %j, leaving %j gives %j", (settings, text, value, display) => {
  const field = combo({ value: "b", ...settings });
  field.enterText(text);
  field.leave();
  expect([field.value, field.text]).toEqual([value, display]);
});

test("a filter value narrows the list, and a required field takes the only item left", () => {
  const field = combo({ filterValue: "B", allowBlank: false });
  expect([field.offeredItems.length, field.value]).toEqual([2, null]);
  field.set({ filterValue: "A" });
  expect(field.value).toBe("b");
  expect(combo({ filterValue: "A" }).value).toBe(null);
});

test("a list that comes late gives the value its text and the required field its item", () => {
  const store = observable({ records: [] as ListItem[], isLoading: true }, {}, { deep: false });
  const field = combo({ store, value: "c" });
  const required = combo({ store, filterValue: "A", allowBlank: false });
  expect(field.text).toBe("c");
  Object.assign(store, { records: items, isLoading: false });
  expect([field.text, required.value]).toEqual(["Cherry", "b"]);
});

test("a value that no list holds keeps the text that it came with", () => {
  const field = combo({ value: { v: "z", t: "Zebra" }, forceSelection: true });
  expect([field.value, field.text]).toEqual(["z", "Zebra"]);
});

test("a choice can be refused before it counts, or cleared after it", () => {
  const field = combo();
  const added: unknown[] = [];
  field.on("beforeselect", (_, item) => item !== items[0]);
  field.on("select", () => {
    added.push(field.value);
    field.setValue(null);
  });
  for (const item of items) field.pick(item);
  expect([added, field.value]).toEqual([["a", "c"], null]);
});

test("only the answer to what was typed last is shown", async () => {
  const answers = new Map<string, (found: ListItem[]) => void>();
  const query = (text: string) => new Promise<ListItem[]>((resolve) => answers.set(text, resolve));
  const field = combo({ items: [], query, queryDelay: 0, minChars: 1 });
  field.enterText("a");
  field.enterText("an");
  answers.get("an")?.([items[1]]);
  await Promise.resolve();
  answers.get("a")?.([items[0]]);
  await Promise.resolve();
  expect(shown(field)).toEqual(["Anchor"]);
});

test("Escape closes the list only, Tab takes the highlighted item along", () => {
  const field = combo({ value: "b" });
  press(field, "ArrowDown", "ArrowDown", "Escape");
  expect([field.isExpanded, field.value]).toEqual([false, "b"]);
  press(field, "ArrowDown", "ArrowDown", "Tab");
  expect(field.value).toBe("a");
});
