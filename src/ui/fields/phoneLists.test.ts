import { afterEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { create } from "../Component";
import "./ComboBox";

vi.mock("./device", () => ({ isMobile: true, isIOS: false }));
afterEach(() => setClock());

test.each([
  ["its arrow", "onTriggerClick"],
  ["its text", "press"],
] as const)("a tap on %s brings the field to the top once, and then opens its list", async (_, tap) => {
  const clock = new ManualClock();
  setClock(clock);
  const field = create("combo", { items: [{ t: "Apple" }, { t: "Beta" }], forceSelection: true });
  const steps: string[] = [];
  field.on("expand", () => steps.push("opened"));
  field.element = { scrollIntoView: () => steps.push("moved") } as unknown as HTMLElement;
  field.focus = () => field.enter();
  if (tap === "press") field.enter();
  field[tap]();
  expect(steps).toEqual(["moved", "opened"]);
  field.enterText("be");
  await clock.advance(1000);
  expect(steps).toEqual(["moved", "opened"]);
  expect(field.list?.rows.map(({ item }) => field.itemText(item))).toEqual(["Beta"]);
  field.keyDown({ key: "Enter" } as KeyboardEvent);
  expect(field.value).toBe("Beta");
  field.press();
  expect(field.isExpanded).toBe(true);
});

test("the keyboard's way to the next field opens its list, too", async () => {
  const clock = new ManualClock();
  setClock(clock);
  const field = create("combo", { items: [{ t: "Apple" }] });
  field.enter();
  expect(field.isExpanded).toBe(false); // a tap that ended on the list would be lost
  await clock.advance(1);
  expect(field.isExpanded).toBe(true);
});
