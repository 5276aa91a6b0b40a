/*
 * Checks the buttons' behaviour through their state and events, without drawing them. Buttons that
 * work on rows are opened in a test form and found by path, while the others are made alone with
 * createStored. Since no view is there to report a drawing, a test fires afterrender itself before
 * it presses a button of the form.
 */
import { expect, test, vi } from "vitest";
import type { PageComponent } from "../../../base/templates/PageComponent";
import { Info } from "../../../core/settings/Info";
import { createStored } from "../../../ui/Component";
import { openTestForm } from "../../runtime/testing/openTestForm";
import type { DynamicPanel } from "../rows/DynamicPanel";
import type { ActionButton } from "./ActionButton";
import type { AttachmentButton } from "./AttachmentButton";

/**
 * The itemId is what find looks for: "addbutton" is found as "_addbutton", inside a row as
 * "rows.1._addbutton".
 */
const button = (xtype: string, destination: string): PageComponent => ({
  xtype,
  itemId: `_${xtype}`,
  destination,
});
const drawn = (component: ActionButton) => component.fire("afterrender");

// The destination names no row: "rows.inner" has to lead to the inner panel of the row in which
// the button stands.
test("a button works on the rows of its own row; without a target it does nothing", () => {
  const inner = { xtype: "dynamicpanel", key: "inner", items: [{ xtype: "textfield", key: "name" }] };
  const add = button("addbutton", "rows.inner");
  const lost = button("removebutton", "rows.none");
  const items = [{ xtype: "container", items: [inner, add, lost] }];
  const { find } = openTestForm([{ xtype: "dynamicpanel", key: "rows", rows: 2, items }]);
  // Both add buttons are made ready but one is pressed, so the count of 1 in the first row shows
  // that the press stayed within its own row.
  for (const row of [0, 1]) drawn(find(`rows.${row}._addbutton`));
  find<ActionButton>("rows.1._addbutton").press();
  expect([0, 1].map((row) => find(`rows.${row}.inner`).children.length)).toEqual([1, 2]);
  drawn(find("rows.0._removebutton"));
  find<ActionButton>("rows.0._removebutton").press();
  // The destination "rows.none" leads nowhere, so the press must not put the neighbouring panel
  // into a mode either.
  expect(find<DynamicPanel>("rows.0.inner").mode).toBe(undefined);
});

test("one mode locks the other buttons of the rows; buttons go with the rows, and for good when read-only", () => {
  const rows = { xtype: "dynamicpanel", key: "rows", rows: 0, items: [{ xtype: "textfield", key: "name" }] };
  const types = ["addbutton", "movebutton", "removebutton"];
  // Move and remove are to hide while there are no rows. Add has to stay, or nobody could make the
  // first one.
  const buttons = types.map((type) => ({ ...button(type, "rows"), hideEmpty: type !== "addbutton" }));
  const open = (mode: "enabled" | "disabled") => {
    const { find } = openTestForm([rows, ...buttons], { mode });
    const made = types.map((type) => find<ActionButton>(`_${type}`));
    made.forEach(drawn);
    return made;
  };
  const [add, move, remove] = open("enabled");
  expect([add, move, remove].map(({ isIdle }) => isIdle)).toEqual([false, true, true]);
  // The order matters: the panel starts with 0 rows, so move is idle until add has made one.
  add.press();
  move.press();
  // Move is now pressed and can be pressed again, while add and remove are inert but still drawn.
  expect([add, move, remove].map(({ isIdle, isInert, pressed }) => [isIdle, isInert, pressed])).toEqual([
    [false, true, undefined],
    [false, false, true],
    [false, true, false],
  ]);
  // Read-only, even add is idle, which has no hideEmpty.
  expect(open("disabled").map(({ isIdle }) => isIdle)).toEqual([true, true, true]);
});

test("links work in a document that is only read, what writes doesn't", () => {
  // The first two have worksReadOnly in buttonKinds, the last two don't. The barcode button is
  // inert here whatever Info.phoneShell says.
  const types = ["vexo-formlink", "printlabel", "location", "barcode"];
  const inert = types.map((type) => (createStored(type, { readOnly: true }) as ActionButton).isInert);
  expect(inert).toEqual([false, false, true, true]);
});

test("files are named on their button, and a template's own don't make a required one valid", () => {
  const files = createStored("attachmentbutton", { allowBlank: false }) as AttachmentButton;
  // The names stand on both sides of the limit: 38 characters stay whole, 39 are cut to 35 and
  // three dots, which makes 38 again.
  files.set({ attachments: [{ name: "a".repeat(38) }, { name: "b".repeat(39) }] });
  expect(files.tip).toBe(`${"a".repeat(38)}\n${"b".repeat(35)}...`);
  // The entries are evaluated from left to right, so isInvalid is read after validate has run.
  expect([files.validate(), files.isInvalid]).toEqual([false, true]);
  files.set({ inputCount: 1 });
  expect([files.validate(), files.isInvalid]).toEqual([true, false]);
});

test("with a camera, a photo button offers the choice, and takes photos for the rows that it is for", () => {
  const rows = { xtype: "dynamicpanel", key: "rows", items: [{ xtype: "textfield", key: "name" }] };
  const { find } = openTestForm([rows, button("photobutton", "rows")]);
  const photos = createStored("photobutton", { picker: true });
  // Without a camera the picker setting has no effect, and fileInput, which isn't given, falls
  // back to true.
  expect([photos.hasPicker, photos.takesFiles]).toEqual([false, true]);

  const takePhoto = vi.fn(() => false);
  find<DynamicPanel>("rows").on("takephoto", takePhoto);
  const shutter = find<ActionButton>("_photobutton");
  drawn(shutter);
  // Info is read at each press, so turning the camera on now changes buttons that exist already.
  // It is shared, and therefore set back at the end.
  Object.assign(Info, { camera: true });
  photos.press();
  // This button has no picker, so its press skips the choice and reaches the panel named by its
  // destination as a takephoto event.
  shutter.press();
  expect([photos.hasPicker, photos.takesFiles, photos.isPicking]).toEqual([true, false, true]);
  expect(takePhoto).toHaveBeenCalledOnce();
  photos.set({ readOnly: true });
  expect([photos.hasPicker, photos.takesFiles]).toEqual([false, false]);
  Object.assign(Info, { camera: false });
});

test("a colour is chosen from the palette, which knows the present one", () => {
  const chosen = vi.fn();
  const colour = createStored("vexo-colorbutton", { color: "#123456" });
  colour.on("select", chosen);
  // "#123456" is a valid colour but not in the palette, so no entry counts as chosen.
  expect(colour.chosen).toBe(undefined);
  colour.choose("FE0600");
  // Listeners get the component first and then the colour with its "#", although choose takes the
  // bare digits.
  expect(chosen).toHaveBeenCalledExactlyOnceWith(colour, "#FE0600");
  expect([colour.color, colour.chosen]).toEqual(["#FE0600", "FE0600"]);
});
