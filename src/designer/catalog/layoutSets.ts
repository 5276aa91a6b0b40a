const isBox = ["layout_padding", "layout_align", "layout_pack", "defaults_margin"];
const parentIsBox = ["flex", "margin"];

/** The properties that a box has because of its own layout, by the layout's type. */
export const ownLayoutSets: ReadonlyMap<unknown, readonly string[]> = new Map([
  ["vbox", isBox],
  ["hbox", isBox],
  [
    "grid",
    [
      "layout_padding",
      "layout_columns",
      "layout_gap",
      "layout_justifyContent",
      "layout_minColWidth",
      "layout_maxColWidth",
    ],
  ],
  ["table", ["padding", "layout_columns", "layout_pack", "defaults_margin"]],
]);

/** The properties that a component has because of the layout of the box around it. */
export const parentLayoutSets: ReadonlyMap<unknown, readonly string[]> = new Map([
  ["absolute", ["x", "y"]],
  ["vbox", parentIsBox],
  ["hbox", parentIsBox],
  ["grid", ["colspan"]],
  ["table", ["colspan", "rowspan", "margin"]],
]);

/** Every property that depends on a layout. */
export const layoutProperties: readonly string[] = [
  ...new Set([...ownLayoutSets.values(), ...parentLayoutSets.values()].flat()),
];
