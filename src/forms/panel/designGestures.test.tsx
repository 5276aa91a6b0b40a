/*
 * Draws a form in design mode in a real browser and checks what picking, moving and resizing
 * report or change. Clicks go through the browser's own input, while drags are dispatched as
 * synthetic pointer events with exact offsets. The steps of the test build on each other: the
 * component that the first click picks is dragged later, and leads to the box that is resized
 * last.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page as browser } from "vitest/browser";
import { Form } from "../../data/documents/Form";
import { Template } from "../../data/templates/Template";
import type { Component } from "../../ui/Component";
import { type AnyController, openFrom, Screen, ViewController } from "../../ui/screens";
import { draw } from "../../ui/testing/draw";
import { formController } from "../runtime/FormController";
import type { DesignTree } from "./DesignTree";

/**
 * Parent of the drawn screen. Its inspector answers each lookup with undefined, so no design tree
 * has to be built.
 */
class Designer extends ViewController {
  override readonly model = {
    inspector: { nodeOf: () => undefined } as Pick<DesignTree, "nodeOf">,
  };
}

let designer: AnyController;
beforeEach(() => {
  designer = new Designer(undefined) as AnyController;
  openFrom({ "vexo-formpanel": () => import("./FormPanel") }, designer);
});
// `formController` is imported and shared by the module, so the form that a test has set up is
// cleared before another begins.
afterEach(async () => {
  designer.end();
  await formController.reset();
});

/**
 * `from` is measured from the element's top left corner, `by` from there, both in pixels.
 */
function drag(element: Element, from: [number, number], by: [number, number]): void {
  const { left, top } = element.getBoundingClientRect();
  const at = (x: number, y: number) => ({ bubbles: true, clientX: left + x, clientY: top + y, pointerId: 1 });
  const [x, y] = from;
  // "pointerover" must come first: `designGestures` makes an element adjustable only when a
  // pointer is over it, so a press alone would find nothing that listens for a drag.
  for (const type of ["pointerover", "pointerdown"]) element.dispatchEvent(new PointerEvent(type, at(x, y)));
  const end = at(x + by[0], y + by[1]);
  for (const type of ["pointermove", "pointerup"]) element.dispatchEvent(new PointerEvent(type, end));
}

test("in the designer, components are picked and moved, and boxes take another size", async () => {
  const absolute = { layout: { type: "absolute" } };
  const name = {
    xtype: "textfield",
    itemId: "_name",
    key: "name",
    fieldLabel: "Name",
    x: 20,
    y: 20,
    width: 200,
  };
  const box = {
    xtype: "container",
    itemId: "_box",
    x: 20,
    y: 80,
    width: 200,
    height: 100,
    ...absolute,
    items: [],
  };
  const off = { xtype: "textfield", itemId: "_off", key: "off", fieldLabel: "Off", disabled: true, y: 220 };
  const columns = [{ xtype: "gridcol", itemId: "_column", key: "c", text: "Header" }];
  const table = { xtype: "table", itemId: "_table", key: "t", y: 260, columns };
  const pages = [
    { xtype: "page", itemId: "_page", caption: "One", ...absolute, items: [name, box, off, table] },
  ];
  const form = new Form({});
  const template = new Template({ pages });
  void formController.setup("design", form, template);
  const [onPick, onDragged] = [vi.fn(), vi.fn()];
  const inputs = { mode: "design", form, template, pages, onPick, onDragged } as const;
  draw(
    <div style={{ height: 500 }}>
      <Screen alias="vexo-formpanel" inputs={inputs} parent={designer} />
    </div>,
  );
  await browser.getByLabelText("Name").click();
  const field = onPick.mock.calls[0][0] as Component;
  expect(field.itemId).toBe("_name");

  // Without `force` the click would wait for the disabled input to become enabled, which it never
  // does.
  await browser.getByLabelText("Off").click({ force: true });
  // Over a header, `designedAt` returns the column instead of the table, hence "_column" below and
  // not "_table".
  await browser.getByText("Header").click();
  expect(onPick.mock.calls.map(([{ itemId }]) => itemId)).toEqual(["_name", "_off", "_column"]);

  // From 20, 20 the pointer goes to 53, 38, which the step of 10 rounds to 50, 40. The distance of
  // about 38 pixels is also too far for a click.
  drag(field.element!, [10, 10], [33, 18]);
  expect(onDragged).toHaveBeenCalledExactlyOnceWith(
    field,
    { x: 50, y: 40 },
    { x: 20, y: 20 },
    expect.any(PointerEvent),
  );
  const panel = field.owner!.down({ itemId: "_box" })!;
  // Starts two pixels inside the right and bottom edges, so it resizes: 242 by 111 is rounded to
  // 240 by 110. As the size differs, `adjust` sets no place, and x stays 20.
  drag(panel.element!, [198, 98], [42, 11]);
  expect([panel.width, panel.height, panel.get("x")]).toEqual([240, 110, 20]);
});
