/*
 * Builds small pages while controllers come and go, and reads from one shared log which controller
 * was handed each text field.
 */
import { expect, test } from "vitest";
import { create, type Settings } from "../../ui/Component";
import "../../ui/fields/views";
import "../../ui/components/Container";
import { type ComponentController, Initializer } from "./Initializer";

function controller(name: string, seen: string[]): ComponentController {
  return {
    isActive: () => true,
    initComponent: ({ type }) => void seen.push(`${name} ${type}`),
    hear: () => undefined,
  };
}

test("a second form controller gives the place back to the first", () => {
  const seen: string[] = [];
  const page = (settings: Settings) => create("container", { ...settings, items: [{ xtype: "textfield" }] });
  const [main, merge] = [controller("main", seen), controller("merge", seen)];
  Initializer.activate(main);
  page({ isTemplatePage: true });
  Initializer.activate(merge);
  page({ isTemplatePage: true });
  // Without `isTemplatePage` on the field or an owner, no controller gets the field, though merge
  // is active here.
  page({});
  Initializer.deactivate(merge);
  page({ isTemplatePage: true });
  Initializer.deactivate(main);
  page({ isTemplatePage: true });
  // The walk up the owners starts at the component itself, so the containers are logged too and
  // are filtered out. Five pages leave three lines: the third is unmarked, and the last comes
  // after both controllers are gone.
  expect(seen.filter((line) => line.includes("textfield"))).toEqual([
    "main textfield",
    "merge textfield",
    "main textfield",
  ]);
  expect(Initializer.isActive).toBe(false);
});
