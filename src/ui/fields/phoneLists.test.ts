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
