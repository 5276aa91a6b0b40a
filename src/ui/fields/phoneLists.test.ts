import { afterEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { create } from "../Component";
import "./ComboBox";

vi.mock("./device", () => ({ isMobile: true, isIOS: false }));
afterEach(() => setClock());

test("what is typed before the page has moved goes on narrowing the list", async () => {
  const clock = new ManualClock();
  setClock(clock);
  const field = create("combo", {
    items: [{ t: "Apple" }, { t: "Beta" }],
    value: "Apple",
    forceSelection: true,
  });
  field.enter();
  field.enterText("be");
  await clock.advance(300);
  field.collapse(); // as an open list does when the page moves
  await clock.advance(100);
  expect(field.list?.rows.map(({ item }) => field.itemText(item))).toEqual(["Beta"]);
  field.keyDown({ key: "Enter" } as KeyboardEvent);
  expect(field.value).toBe("Beta");
});

test("a press opens the list again where the field still has the focus", async () => {
  const clock = new ManualClock();
  setClock(clock);
  const field = create("combo", { items: [{ t: "Apple" }, { t: "Beta" }] });
  field.enter();
  field.press(); // what gives the focus is a press, too: the list opens once the field is in sight
  expect(field.isExpanded).toBe(false);
  await clock.advance(400);
  field.keyDown({ key: "Escape" } as KeyboardEvent);
  field.press();
  expect(field.isExpanded).toBe(true);
});
