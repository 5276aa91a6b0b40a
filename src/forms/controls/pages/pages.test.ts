/*
 * Checks which components a page hands over for validation and when it counts as loaded. The forms
 * are opened but not drawn, so the second test marks the components as drawn by itself and fires
 * the events that pictures would send.
 */
import { expect, test } from "vitest";
import { handleErrorsWith } from "../../../base/events/raise";
import { openTestForm } from "../../runtime/testing/openTestForm";
import type { PhotoField } from "../media/PhotoField";
import type { Page } from "./Page";

test("a page checks what can be seen", () => {
  const field = (key: string, settings = {}) => ({ xtype: "textfield", key, ...settings });
  // Left out are `b`, hidden itself, `c`, whose outer container is hidden two levels up, and the
  // label, which has no key. The panel `rows` has a key but can't be validated, so just its field
  // counts.
  const { pages } = openTestForm([
    field("a"),
    field("b", { hidden: true }),
    { xtype: "container", hidden: true, items: [{ xtype: "container", items: [field("c")] }] },
    { xtype: "checkboxgroup", itemId: "_group", items: [] },
    { xtype: "dynamicpanel", key: "rows", items: [{ xtype: "container", items: [field("d")] }] },
    { xtype: "label", text: "No data" },
  ]);
  const page = pages.children[0] as Page;
  const names = () => page.getRelevantComponentsByState().map(({ dataKey, itemId }) => dataKey ?? itemId);
  expect(names()).toEqual(["a", "_group", "rows.0.d"]);
  page.set({ skip: true });
  expect(names()).toEqual([]);
});

test("a page is loaded when its pictures have come or failed; others don't hold it up", async () => {
  const reported: (string | undefined)[] = [];
  handleErrorsWith(({ msg }) => void reported.push(msg));
  const { pages, find } = openTestForm([
    { xtype: "photofield", key: "good", src: "a.png" },
    { xtype: "photofield", key: "bad", src: "b.png" },
    { xtype: "photofield", key: "empty" },
    { xtype: "hologram", key: "unknown", src: "c" },
  ]);
  const page = pages.children[0] as Page;
  // `watchMedia` passes over components without an element, so this must come before
  // `monitorLoading`, which picks them and adds its listeners at once.
  for (const component of page.children) component.element = {} as HTMLElement;
  const loaded = page.monitorLoading();
  find<PhotoField>("good").fire("load");
  // "good" is settled by now, but the page still waits for "bad".
  await Promise.resolve();
  expect(page.loaded).toBe(false);
  find<PhotoField>("bad").fire("error");
  await loaded;
  expect(page.loaded).toBe(true);
  expect(reported).toEqual(["Unknown control: hologram", "Failed to load resources for keys: bad"]);
});
