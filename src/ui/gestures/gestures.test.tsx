/*
 * Checks the gestures on real elements in a browser. An absolutely placed box is made anew for
 * each test, and the body is emptied after it. Where exact positions, fingers or moments count,
 * pointer events are made by hand and a manual clock stands in for waiting; where the browser's
 * own clicks, focus or undoing matter, `userEvent` does the work. The tests mostly collect what
 * the handlers report and compare the whole list, so a report too many fails as well as a missing
 * one.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { ManualClock, setClock } from "../../base/dates/clock";
import { painted } from "../painted";
import type { Box } from "../panels/align";
import { adjustable } from "./adjustable";
import { carry, dropPlace } from "./carry";
import { opening } from "./opening";
import { takeFiles } from "./takeFiles";
import { undoInPlace } from "./undoInPlace";
import { watchPress } from "./watchPress";

let element: HTMLElement;

// The box reaches from 40 to 140 across and from 40 to 100 down; the coordinates in the tests
// below count on that.
beforeEach(() => {
  element = document.body.appendChild(document.createElement("div"));
  Object.assign(element.style, {
    position: "absolute",
    left: "40px",
    top: "40px",
    width: "100px",
    height: "60px",
  });
});

afterEach(() => {
  setClock();
  document.body.replaceChildren();
});

/**
 * The events bubble, so listeners on the window hear them too. The browser makes no click of such
 * events: a test that needs one sends it itself.
 */
function point(type: string, pointerId: number, clientX: number, clientY = 50): void {
  element.dispatchEvent(
    new PointerEvent(type, { pointerId, clientX, clientY, pointerType: "touch", bubbles: true }),
  );
}

test("a press becomes a click, a long press or a pinch, and only one of them", async () => {
  const clock = new ManualClock();
  setClock(clock);
  const told: string[] = [];
  watchPress(element, {
    click: () => told.push("click"),
    longPress: () => told.push("long"),
    pinch: ({ scale, x }) => told.push(`${scale} at ${x}`),
    end: () => told.push("end"),
    cancel: () => told.push("cancel"),
  });
  // Two pixels of movement still make a click.
  point("pointerdown", 1, 50);
  point("pointerup", 1, 52);
  point("pointerdown", 1, 50);
  // The long press is told while the finger is down; its release then adds neither a click nor an
  // end.
  await clock.advance(500);
  point("pointerup", 1, 50);
  // Two fingers 20 pixels apart move to 40 apart, which is the scale 2; 70 lies halfway between 50
  // and 90. Both are released, but the end is told once.
  point("pointerdown", 1, 50);
  point("pointerdown", 2, 70);
  point("pointermove", 2, 90);
  point("pointerup", 2, 90);
  point("pointerup", 1, 50);
  point("pointerdown", 1, 50);
  point("pointercancel", 1, 50);
  expect(told).toEqual(["click", "long", "2 at 70", "end", "cancel"]);
});

test("a click that comes some time after a long press is none; that of the next press is", async () => {
  const clock = new ManualClock();
  setClock(clock);
  const clicks: number[] = [];
  element.addEventListener("click", ({ detail }) => clicks.push(detail));
  // The detail only tells the two clicks apart in the list: 1 follows the long press, 2 the short
  // one.
  const click = (detail: number) => element.dispatchEvent(new MouseEvent("click", { detail, bubbles: true }));
  watchPress(element, { longPress: () => true });
  point("pointerdown", 1, 50);
  await clock.advance(500);
  point("pointerup", 1, 50);
  await clock.advance(50);
  click(1);
  point("pointerdown", 1, 50);
  point("pointerup", 1, 50);
  click(2);
  expect(clicks).toEqual([2]);
});

test("an element is moved and resized in steps", async () => {
  const boxes: [Box, Box][] = [];
  adjustable(element, {
    step: 10,
    movable: true,
    edges: ["right"],
    // The next press measures the element, so the box must really be drawn here, or resizing would
    // start from the old place.
    adjust: ({ left, width }) => Object.assign(element.style, { left: `${left}px`, width: `${width}px` }),
    end: (box, before) => boxes.push([box, before]),
  });
  const drag = (x: number, to: number) =>
    userEvent.dragAndDrop(element, document.body, {
      sourcePosition: { x, y: 20 },
      targetPosition: { x: to, y: 60 },
    });
  // The box is placed absolutely and gives the body no height, but the drags end at a point within
  // the body.
  document.body.style.height = "300px";
  await drag(20, 94);
  // 97 of 100 pixels is within the grip of the right edge, while 20 above is far from it and moves
  // the element.
  await drag(97, 231);
  const [moved, resized] = boxes.map(([{ left, width }, before]) => [left, width, before.left, before.width]);
  // Only multiples of the step and the direction are checked, not exact pixels. Resizing must
  // leave the left side where the move has put it.
  expect([moved[0] % 10, moved[1], moved[0] > 40]).toEqual([0, 100, true]);
  expect([resized[0], resized[1] % 10, resized[1] > 100]).toEqual([moved[0], 0, true]);
});

test("dropped files go to the innermost element that takes them", () => {
  const inner = element.appendChild(document.createElement("div"));
  const taken: string[] = [];
  let isOpen = true;
  takeFiles(element, { drop: ([file]) => taken.push(`outer ${file.name}`) });
  // `accepts` is asked at each drop: once `isOpen` is false, the same event on the same inner
  // element goes to the outer one.
  takeFiles(inner, { drop: ([file]) => taken.push(`inner ${file.name}`), accepts: () => isOpen });
  const drop = () => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(["x"], "a.png"));
    inner.dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true }));
  };
  drop();
  isOpen = false;
  drop();
  expect(taken).toEqual(["inner a.png", "outer a.png"]);
});

/** A list of 60 pixels that scrolls, and takes what is carried within it. */
function carriedInList() {
  element.style.overflow = "auto";
  element.append(Object.assign(document.createElement("div"), { style: "height: 600px" }));
  const dropped: unknown[] = [];
  // Places are kept in a map outside the test, so each test that uses this list calls `end` to
  // take its element out.
  const end = dropPlace(element, { over: () => true, drop: ({ load }) => dropped.push(load) });
  element.addEventListener("pointerdown", (event) => carry(event, () => ({ load: "row", text: "Row" })));
  // A mouse that moves with no button down counts as released elsewhere, hence `buttons: 1`;
  // `more` comes last to override it.
  const mouse = (type: string, clientX: number, clientY: number, more: PointerEventInit = {}) =>
    element.dispatchEvent(
      new PointerEvent(type, {
        ...{ clientX, clientY, pointerId: 1, pointerType: "mouse", buttons: 1, bubbles: true },
        ...more,
      }),
    );
  return { dropped, mouse, end };
}

test.each([
  ["is carried along an edge", 88],
  ["comes in over an edge", 130],
])("what %s stays in its row; nearer to the edge, or back at it, the list scrolls", async (_, from) => {
  // The list ends at 100. From 88, 12 pixels before it, the edge pulls only within min(40, 12 / 2,
  // 12 - 8) = 4 pixels. A pointer from 130 starts outside, and its first place within the list, 88
  // again, counts as its start.
  const { dropped, mouse, end } = carriedInList();
  mouse("pointerdown", 50, from);
  // The nearest of these within the list, 91, is still 9 pixels from the edge, so nothing scrolls.
  // Across, 90 is 50 pixels from both sides, out of their reach.
  for (const y of [from + 1, 88, 91, 86]) {
    mouse("pointermove", 90, y);
    await painted();
  }
  for (let frame = 0; frame < 3; frame++) await painted();
  expect(element.scrollTop).toBe(0);
  // One pixel from the edge is within the 4.
  mouse("pointermove", 90, 99);
  await expect.poll(() => element.scrollTop).toBeGreaterThan(0);
  // 45 is more than 40 pixels from the start at 88, which is then forgotten. Back at 88 the full
  // reach of 40 holds, and the list scrolls. No frame comes between the two moves, so 45 itself
  // scrolls nothing up.
  for (const y of [45, 88]) mouse("pointermove", 90, y);
  const { scrollTop } = element;
  await expect.poll(() => element.scrollTop).toBeGreaterThan(scrollTop);
  mouse("pointerup", 90, 88);
  expect(dropped).toEqual(["row"]);
  end();
});

test.each(["Escape", "a release over another window"])("%s gives up what is carried", (reason) => {
  const { dropped, mouse, end } = carriedInList();
  mouse("pointerdown", 50, 60);
  mouse("pointermove", 90, 60);
  // The release of another pointer doesn't end the carrying.
  mouse("pointerup", 90, 60, { pointerId: 2 });
  expect(document.querySelector(".carried")).not.toBeNull();
  if (reason === "Escape")
    element.dispatchEvent(new KeyboardEvent("keydown", { key: reason, bubbles: true }));
  else mouse("pointermove", 92, 60, { buttons: 0 });
  expect(document.querySelector(".carried")).toBeNull();
  // The release that follows must not drop anything any more.
  mouse("pointerup", 92, 60);
  expect(dropped).toEqual([]);
  end();
});

test.each([true, false])("a finger that moves at once carries by a handle only (%s)", (byHandle) => {
  element.addEventListener("pointerdown", (event) =>
    carry(event, () => ({ load: "row", text: "Row" }), { byHandle }),
  );
  point("pointerdown", 1, 50);
  // Ten pixels exceed the tolerance of 5. Without a handle the finger hasn't stayed long enough
  // yet, so the press is left to scrolling.
  point("pointermove", 1, 60);
  expect(Boolean(document.querySelector(".carried"))).toBe(byHandle);
  point("pointerup", 1, 60);
});

test("undoing and redoing stay in the field that has the focus", async () => {
  undoInPlace();
  element.innerHTML = "<input><input>";
  const texts = () => [...element.querySelectorAll("input")].map(({ value }) => value);
  const [undo, redo] = ["{Control>}z{/Control}", "{Control>}{Shift>}z{/Shift}{/Control}"];
  element.querySelector("input")!.focus();
  // The first undo meets an empty second input and must not reach back to the first. Of the two
  // after Hem, one takes it away and the other finds nothing left.
  await userEvent.keyboard(`Seam{Tab}${undo}Hem${undo}${undo}`);
  expect(texts()).toEqual(["Seam", ""]);
  // Hem comes back, and the focus returns to the first input. The latest change belongs to the
  // other one, so this undo leaves both texts alone.
  await userEvent.keyboard(`${redo}{Shift>}{Tab}{/Shift}${undo}`);
  expect(texts()).toEqual(["Seam", "Hem"]);
});

test("a button that is pressed by a held Enter acts once", async () => {
  const acted = vi.fn();
  const button = document.body.appendChild(document.createElement("button"));
  button.addEventListener("click", acted);
  button.focus();
  // Enter goes down four times before it is released, as when a key repeats.
  await userEvent.keyboard("{Enter>4/}");
  expect(acted).toHaveBeenCalledOnce();
  await userEvent.keyboard("{Enter}");
  expect(acted).toHaveBeenCalledTimes(2);
});

test("a double click acts once where the next button takes the place of the one that it has removed", async () => {
  element.innerHTML = "<button>1</button><button>2</button><button>3</button>".replaceAll(
    "<button>",
    '<button style="display: block; width: 40px; height: 20px">',
  );
  // Once the first button is gone, the second moves up under the pointer, where the other half of
  // the double click lands.
  element.addEventListener("click", ({ target }) => (target as Element).remove());
  const position = { x: 20, y: 10 };
  await userEvent.dblClick(element, { position });
  expect(element.textContent).toBe("23");
  await userEvent.click(element, { position });
  expect(element.textContent).toBe("3");
});

test("a double click that opens a cell presses none of its buttons", async () => {
  const removed = vi.fn();
  element.addEventListener("click", () => {
    // The button is put in once and fills the cell, so the second click hits it. Adding the same
    // listener again on later clicks has no effect.
    element.innerHTML ||= '<button style="width: 100%; height: 100%">×</button>';
    element.firstElementChild?.addEventListener("click", removed);
  });
  await userEvent.dblClick(element);
  expect(removed).not.toHaveBeenCalled();
  await userEvent.click(element.querySelector("button") as Element);
  expect(removed).toHaveBeenCalled();
});

test.each([
  ["opens something", "ticks nothing there", () => opening.done(), false],
  ["chooses from a list", "ticks what it hits", () => undefined, true],
])("the second click of one that %s %s", async (_, _effect, act, isTicked) => {
  const box = document.createElement("input");
  Object.assign(box, { type: "checkbox", style: "position: absolute; inset: 0; width: 100px; height: 60px" });
  element.addEventListener("click", () => {
    // Clicks on the box bubble up to here, and must neither add it nor call `act` again.
    if (box.isConnected) return;
    element.append(box);
    act();
  });
  await userEvent.dblClick(element);
  expect(box.checked).toBe(isTicked);
});

test("the click that closes a menu isn't the first one on the button behind it", async () => {
  const acted = vi.fn();
  element.role = "button";
  element.addEventListener("click", acted);
  const layer = document.body.appendChild(document.createElement("div"));
  layer.className = "menu-layer";
  layer.style.cssText = "position: fixed; inset: 0";
  layer.addEventListener("click", () => layer.remove());
  // The point is the middle of the element behind the layer. The first click removes the layer,
  // and the second counts, unlike one on a button that has moved up.
  await userEvent.dblClick(layer, { position: { x: 90, y: 70 } });
  expect(acted).toHaveBeenCalledOnce();
});

test("a double click on a menu's entry to check doesn't take back what it has set", async () => {
  const acted = vi.fn();
  element.role = "menuitemcheckbox";
  element.addEventListener("click", acted);
  // Both clicks hit the same entry, and the second would switch it back; a later click of its own
  // counts again.
  await userEvent.dblClick(element);
  expect(acted).toHaveBeenCalledOnce();
  await userEvent.click(element);
  expect(acted).toHaveBeenCalledTimes(2);
});
