/*
 * Opens a form with one tree combo and picks each choosable item in turn, then takes what the
 * document stores as the yardstick for two other ways to the same entries: choices looked up by
 * the item's text, and details derived from the stored value alone. This runs in eight settings:
 * value field or not, German or English, custom fields saved or not. The list and the locale are
 * global, so they are set before the form opens.
 */
import { expect, onTestFinished, test } from "vitest";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";
import { findFirstPageComponent } from "../../src/base/templates/findPageComponents.ts";
import { Config } from "../../src/core/settings/Config.ts";
import { Lists } from "../../src/data/lists/Lists.ts";
import { followingDetails } from "../../src/designer/editors/defaultData/followingDetails.ts";
import { openTestForm } from "../../src/forms/runtime/testing/openTestForm.ts";
import type { ComboBox } from "../../src/ui/fields/ComboBox.ts";
import { allOf } from "../../src/ui/fields/lists/items.ts";
import "../../src/ui/fields/TreeCombo.ts";
import { Choices } from "../../src/base/templates/Choices.ts";
import { offerOfList } from "./LineReader.ts";

/**
 * These hold the awkward cases: a text that ends in a blank, a rate of 0 and an empty zone, which
 * a check for truthiness would drop, and a group whose zone can pass to its leaf.
 */
const items = [
  { id: "1", t: "Boston", v: "1", f: "US", cf: { zone: "w", rate: 0 }, tr: { de: "Bosten" } },
  { id: "2", t: "Berlin ", v: "2", f: "DE", cf: { zone: "" } },
  { id: "3", t: "Group", v: "g", cf: { zone: "inherited" }, items: [{ id: "4", t: "Leaf", v: "l" }] },
];
const customFields = [{ name: "zone", passToChildren: true }, { name: "rate" }];

/**
 * The order of entries doesn't count; of two with one key, the last wins.
 */
const valuesOf = (entries: readonly DataEntry[] = []) =>
  Object.fromEntries(entries.map(({ k, v }) => [k, v]));

test("documents store the same for an item that is picked, imported or a default value", () => {
  // This runs after a failed expectation too, so other tests don't inherit the list or the locale.
  onTestFinished(() => {
    Lists.reset();
    Config.locale = null;
  });
  for (const valueField of [true, false])
    for (const language of ["de", "en"])
      for (const saveCustomFields of [true, false]) {
        Lists.loadData([{ id: "l", listId: "l", valueField, items, customFields }]);
        Config.locale = language;
        const field = {
          xtype: "vexo-treecombo",
          key: "town",
          itemId: "_town",
          forceSelection: true,
          saveCustomFields,
        };
        const lists = [{ key: "_town", type: "user", listId: "l", saveCustomFields }];
        const { find, form, document, template } = openTestForm([field], { template: { lists } });
        const choices = new Choices(
          template.keyMap[0],
          findFirstPageComponent(template.pages, "town"),
          offerOfList(Lists.records[0] as never, language),
        );
        const town = find<ComboBox>("town");
        for (const item of allOf(town.allItems).filter((each) => town.isChoosable(each))) {
          town.pick(item);
          // The document is read right after this, so pending values must be written first.
          form.values.flush();
          const picked = valuesOf(document.data);
          // "Berlin " is looked up as "Berlin", without its last blank.
          expect(valuesOf(choices.entriesFor(town.itemText(item).trim()))).toEqual(picked);
          const following = followingDetails([], [{ k: "town", v: picked.town }], template);
          expect({ town: picked.town, ...Object.fromEntries(following) }).toEqual(picked);
        }
      }
});
