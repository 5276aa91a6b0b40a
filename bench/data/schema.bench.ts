/*
 * Times how the data schema is rebuilt from a template's pages, with writing the same pages as
 * JSON as the baseline. Two sizes, 1,000 and 2,000 components, show how the time grows with the
 * template. The keys to search for come from the schema of the small template.
 */
import { test } from "vitest";
import { findPageComponents } from "../../src/base/templates/findPageComponents";
import { keyAfter } from "../../src/base/templates/keyAfter";
import type { PageComponent } from "../../src/base/templates/PageComponent";
import { rebuildDataSchema } from "../../src/base/templates/rebuildDataSchema";
import { compare } from "../compare";

const types = ["textfield", "numberfield", "combo", "datefield", "vexo-tagfield", "checkbox", "photofield"];

test("the data schema of a template", async () => {
  const small = makeTemplate(1_000);
  const large = makeTemplate(2_000);
  const keys = small.keyMap.map(({ key }) => key);
  await compare("Data schema, each ten times", {
    "write 1,000 components as JSON": () => repeat(() => JSON.stringify(small.pages)),
    "schema of 1,000 components": () => repeat(() => rebuildDataSchema(small)),
    "schema of 2,000 components": () => repeat(() => rebuildDataSchema(large)),
    "find all 1,000 by their keys": () => repeat(() => findPageComponents(small.pages, keys)),
  });
});

/** One run is too short for the browser's clock. */
function repeat(work: () => unknown): void {
  for (let run = 0; run < 10; run++) work();
}

/**
 * Makes count / 100 pages of ten boxes, each a panel with nine fields, so 1,000 gives 10 × 10 × 10
 * components.
 */
function makeTemplate(count: number) {
  // Shared by all calls of `makeField`, so each component gets the key after the previous one's.
  let key = "a";
  const pages: PageComponent[] = Array.from({ length: count / 100 }, (_, page) => ({
    xtype: "page",
    itemId: `_page-${page}`,
    items: Array.from({ length: 10 }, () => makeBox()),
  }));
  return { pages, keyMap: rebuildDataSchema({ pages }).keyMap };

  function makeBox(): PageComponent {
    // The fields are made before their panel, so its key follows theirs. Seven types for nine
    // fields means that the last two are a textfield and a numberfield again.
    const items = Array.from({ length: 9 }, (_, index) => makeField(types[index % types.length]));
    return { ...makeField("dynamicpanel"), items };
  }

  function makeField(xtype: string): PageComponent {
    key = keyAfter(key);
    return { xtype, itemId: `_${key}`, key, keyName: `Name ${key}`, label: `Label ${key}`, indexed: true };
  }
}
