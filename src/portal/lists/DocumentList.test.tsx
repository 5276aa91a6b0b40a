/*
 * Draws real document lists in a browser and checks how they take presses and how they return to a
 * scroll position. `listOf` sets up a list with its own host and cleans up after the test;
 * `sourceOf` makes the records. Lists share one state id, so a second list finds what the first
 * one saved when its host ended.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { Collection } from "../../base/records/Collection";
import { FormIO } from "../../data/remoteForms/FormIO";
import { RecordMark } from "../../ui/grid/RecordMark";
import { Grid } from "../../ui/grid/view/Grid";
import { ViewController } from "../../ui/screens";
import { draw } from "../../ui/testing/draw";
import { UI } from "../../ui/UI";
import { DocumentList } from "./DocumentList";

class Host extends ViewController {}

function listOf(source: Collection<FormIO>) {
  const host = new Host(undefined);
  const open = vi.fn();
  const settings = {
    source,
    open,
    stateId: "test-list",
    bookmark: new RecordMark(),
    menu: () => [],
    picture: () => null,
  };
  const list = new DocumentList(host, settings);
  list.restoreState((formId) => source.find(formId));
  // The order matters: ending the host saves the list's state, so the storage is cleared after it,
  // or the next test would start with that state.
  onTestFinished(() => {
    host.end();
    localStorage.clear();
  });
  // The random key makes React mount each list anew instead of updating the grid of the one
  // before.
  const drawn = (
    <div key={Math.random()} style={{ width: 400, height: 400 }}>
      <Grid grid={list.grid} className="document-list" />
    </div>
  );
  return { host, list, open, drawn };
}

function sourceOf(rows: object[]): Collection<FormIO> {
  const source = new Collection(FormIO);
  source.loadData(rows.map((row, index) => ({ formId: `f${index}`, ...row })));
  return source;
}

test("only a quick press on the row itself opens it; box and pills do their own", async () => {
  const notices = vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
  const partner = { name: "<i>Lotus</i>", locked: true };
  const { list, open, drawn } = listOf(sourceOf([{ title: "Audit", sortDate: "2026-03-01", sync: partner }]));
  draw(drawn);
  await expect.element(page.getByText("01 Mar 2026", { exact: true })).toBeVisible();
  const press = (target: Element, milliseconds = 0) => {
    // The release and the click carry the same time, so their distance from 0 is the length of the
    // press.
    const times = { pointerdown: 0, pointerup: milliseconds, click: milliseconds };
    for (const [name, timeStamp] of Object.entries(times)) {
      const event = new PointerEvent(name, { bubbles: true, pointerType: "pen" });
      // An event's `timeStamp` can't be passed to its constructor, so an own property covers it.
      target.dispatchEvent(Object.defineProperty(event, "timeStamp", { value: timeStamp }));
    }
  };

  press(page.getByRole("checkbox").element());
  press(page.getByText(partner.name).element());
  press(page.getByLabelText("Locked").element());
  press(page.getByText("Audit").element(), 500);
  // The one selected record comes from the press on the checkbox. The press of 500 ms neither
  // opens the document nor leaves it highlighted.
  expect([open.mock.calls.length, list.selected.length, list.highlight]).toEqual([0, 1, undefined]);
  expect(notices.mock.calls.flat()).toEqual([
    "Shared to:<br>&lt;i&gt;Lotus&lt;/i&gt;",
    "Controlled by<br>&lt;i&gt;Lotus&lt;/i&gt;",
  ]);
  // One millisecond less than the press above, and the document opens.
  press(page.getByText("Audit").element(), 499);
  expect(open).toHaveBeenCalledOnce();
});

test("a new list lands on the same row, however high the rows above it are", async () => {
  // Titles repeat "long " 0, 25, 50 or 75 times, so row heights differ and can't be worked out
  // from a single estimate.
  const source = sourceOf(
    Array.from({ length: 300 }, (_, index) => ({
      title: `No. ${index} ${"long ".repeat((index % 4) * 25)}`,
    })),
  );
  const first = listOf(source);
  draw(first.drawn);
  const top = () => document.querySelector('[data-index="200"]')?.getBoundingClientRect().top;
  await expect.poll(() => first.list.grid.view).toBeDefined();
  first.list.grid.reveal(source.records[200], "center");
  await expect.poll(top).toBeLessThan(400);
  // Rows may still shift while they are measured, so the position is read only after 20 frames.
  for (let frame = 0; frame < 20; frame++) await new Promise(requestAnimationFrame);
  const before = top();
  // Ending the host saves the place that the second list starts from.
  first.host.end();

  const second = listOf(source);
  draw(second.drawn);
  await expect.poll(() => second.list.grid.view).toBeDefined();
  await expect.poll(top).toBe(before);
});
