/*
 * Runs localeMenu on a selection held in a variable, which ticking an entry replaces.
 */
import { expect, test } from "vitest";
import type { MenuItem } from "../../ui/menus/MenuEntry";
import { Languages } from "./Languages";
import { type LanguageSelection, localeMenu } from "./localeMenu";

test("ticking a language makes a new selection of all languages", () => {
  const first: LanguageSelection = { de: true };
  let selection = first;
  const menu = localeMenu(
    () => selection,
    (next) => {
      selection = next;
    },
  ) as () => MenuItem[];
  // Builds the menu anew each time, since entries keep the ticks they were made with.
  const ticked = () => menu().flatMap(({ text, checked }) => (checked ? [text] : []));
  expect(ticked()).toEqual(["German"]);
  menu()
    .find(({ text }) => text === "French")
    ?.run?.();
  expect([ticked(), first]).toEqual([["French", "German"], { de: true }]);
  // The first selection named one language; the new one holds false for those not ticked.
  expect(Object.keys(selection)).toHaveLength(Languages.records.length);
});
