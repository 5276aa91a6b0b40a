/*
 * Checks that a document goes on showing the settings its template had when the document was
 * begun, while later documents show the present ones. Each test saves small templates one after
 * the other through `withFormerSettings`, then reads the result back with `pagesOf` and
 * `templateFilesOf`. The `begunWith` given to both is matched against the `lastChange` of the
 * saved templates, so these strings must ascend in the order of the saves.
 */
import { expect, test } from "vitest";
import { pagesOf, templateFilesOf, withFormerSettings } from "./formerSettings";
import type { PageComponent } from "./PageComponent";

type Settings = { picture?: string; [name: string]: unknown };

/** A template with one component, or none yet. */
function templateOf(lastChange: string, xtype: string, settings: Settings | undefined) {
  // The picture is no setting of the component: it becomes a file, found by the item id "_a" and
  // not by the data key "a".
  const { picture, ...component } = settings ?? {};
  // Undefined settings leave the page empty, whereas `{}` still gives a component, one without
  // settings.
  const items = settings ? [{ xtype, itemId: "_a", key: "a", ...component }] : [];
  const files = picture ? [{ key: "_a", fileId: picture }] : [];
  return { lastChange, pages: [{ xtype: "page", items }], files };
}

test.each<[string, string, before: Settings | undefined, after: Settings, kept: Settings]>([
  [
    "what a chart's numbers mean",
    "measurementtable",
    { blockSize: 2 },
    { absoluteValues: true },
    { blockSize: 2 },
  ],
  ["no widths", "chemicaltesttable", { width: 1 }, { width: 2, limitPerValue: true }, { width: 2 }],
  ["the picture that was drawn on", "canvas", { picture: "old" }, { picture: "new" }, { picture: "old" }],
  ["that a drawing had no picture", "canvas", {}, { picture: "new" }, {}],
  [
    "nothing of a chart that it didn't have",
    "chemicaltesttable",
    undefined,
    { limitPerValue: true },
    { limitPerValue: true },
  ],
  [
    "the limits of what nobody can correct",
    "numberfield",
    { readOnly: true, maxValue: 9 },
    { readOnly: true, maxValue: 5 },
    { readOnly: true, maxValue: 9 },
  ],
  ["no other limits", "numberfield", { maxValue: 9 }, { maxValue: 5 }, { maxValue: 5 }],
  ["no proposal for a field that it didn't have", "textfield", undefined, { value: "new" }, {}],
])("of a changed template, a document keeps %s", (_what, xtype, before, after, kept) => {
  const first = withFormerSettings(templateOf("2", xtype, after), templateOf("1", xtype, before));
  // A second save that changes no setting: what the first one kept must outlast it.
  const template = withFormerSettings(templateOf("3", xtype, after), first);
  const shown = (begunWith: string) => {
    const [page] = pagesOf({ begunWith }, template);
    const [file] = templateFilesOf({ begunWith }, template);
    return { ...page.items?.[0], picture: file?.fileId };
  };
  const common = { xtype, itemId: "_a", key: "a" };
  // With `maxValue` going from 9 to 5 on a read-only field, "1" shows 9 and "2" shows 5. `toEqual`
  // ignores undefined properties, so a missing picture or a cleared value matches a row that
  // leaves it out.
  expect([shown("1"), shown("2")]).toEqual([
    { ...common, ...kept },
    { ...common, ...after },
  ]);
});

test("a field that takes over a deleted one's data key keeps what that one's values meant", () => {
  const templateOf = (lastChange: string, component?: PageComponent, picture?: string) => ({
    lastChange,
    pages: [{ xtype: "page", items: component ? [component] : [] }],
    files: picture ? [{ key: component?.itemId ?? "", fileId: picture }] : [],
  });
  const gone = [{ itemId: "_a", id: "a" }];
  for (const [xtype, former, present, picture] of [
    ["measurementtable", { absoluteValues: true }, { outTolFactor: 2 }, undefined],
    ["canvas", {}, {}, "drawn on"],
  ] as const) {
    const heir = { xtype, itemId: "_b", key: "a", ...present };
    const first = templateOf("1", { xtype, itemId: "_a", key: "a", ...former }, picture);
    const without = withFormerSettings(templateOf("2"), first, gone);
    // The heir arrives either in the save that drops "_a" or in one after it; both must lead to
    // the same result.
    for (const template of [
      withFormerSettings(templateOf("3", heir), first, gone),
      withFormerSettings(templateOf("3", heir), without, gone),
    ]) {
      const shown = (begunWith: string) => pagesOf({ begunWith }, template)[0].items?.[0];
      // `outTolFactor` is the heir's own, so the older document must lose it as well as gain
      // `absoluteValues`.
      expect([shown("1"), shown("3")]).toEqual([{ ...heir, outTolFactor: undefined, ...former }, heir]);
      // The old picture has to turn up under the heir's item id, though the heir was saved without
      // one.
      const own = templateFilesOf({ begunWith: "1" }, template).filter(({ key }) => key === "_b");
      expect(own.map(({ fileId }) => fileId)).toEqual(picture ? [picture] : []);
    }
  }
});
