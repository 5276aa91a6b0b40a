/*
 * Runs combo and date fields as on a phone, against a clock that is moved by hand, and checks when
 * their lists open. Each test sets the manual clock before it creates its field, so that waits
 * pass only with `advance`. What is expected before an `advance` is the state right after the tap;
 * what is expected after it is where the waits have led.
 */
import { afterEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { create } from "../Component";
import "./ComboBox";
import "./DateField";

// Vitest lifts this above the imports, so that the fields already load with the mocked device.
vi.mock("./device", () => ({ isMobile: true, isIOS: false, KEYBOARD_TIME: 300 }));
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
  field.element = {
    closest: () => null,
    scrollIntoView: () => steps.push("moved"),
  } as unknown as HTMLElement;
  // Nothing is drawn here, so focusing has no input to go to: entering the field stands in for it.
  field.focus = () => field.enter();
  if (tap === "press") field.enter();
  field[tap]();
  // `scrollToField` moves the page after 300 and opens the list 100 later, so 1000 covers both.
  // What is typed meanwhile narrows the list, but must not open it a second time.
  expect(steps).toEqual([]); // the tap is to end where it began
  field.enterText("be");
  await clock.advance(1000);
  expect(steps).toEqual(["moved", "opened"]);
  expect(field.list?.rows.map(({ item }) => field.itemText(item))).toEqual(["Beta"]);
  field.keyDown({ key: "Enter" } as KeyboardEvent);
  expect(field.value).toBe("Beta");
  // The clock isn't advanced after this press: the list has to open at once.
  field.press();
  expect(field.isExpanded).toBe(true);
});

test("after a typing error, one tap opens the whole list", async () => {
  const clock = new ManualClock();
  setClock(clock);
  const items = [{ t: "Apple" }, { t: "Beta" }];
  const field = create("combo", { items, forceSelection: true, refusesUnlisted: true });
  field.focus = () => field.enter();
  field.enter();
  field.enterText("Betta");
  field.leave();
  expect(field.text).toBe("Betta");
  field.onTriggerClick();
  await clock.advance(1000);
  // Both items are there although "Betta" matches neither: the refused text stays in the field,
  // but doesn't filter the list.
  expect(field.list?.rows).toHaveLength(2);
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

test("a calendar opens once the keyboard is there", async () => {
  const clock = new ManualClock();
  setClock(clock);
  const field = create("datefield", {});
  field.focus = () => field.enter();
  field.onTriggerClick();
  expect(field.isExpanded).toBe(false);
  await clock.advance(300);
  expect(field.isExpanded).toBe(true);
  field.onTriggerClick();
  expect(field.isExpanded).toBe(false);
});
