const isBox = ["layout_padding", "layout_align", "layout_pack", "defaults_margin"];
const isGrid = [
  "layout_padding",
  "layout_columns",
  "layout_gap",
  "layout_justifyContent",
  "layout_minColWidth",
  "layout_maxColWidth",
];
const isTable = ["padding", "layout_columns", "layout_pack", "defaults_margin"];
const parentIsAbsolute = ["x", "y"];
const parentIsBox = ["flex", "margin"];
const parentIsGrid = ["colspan"];
const parentIsTable = ["colspan", "rowspan", "margin"];

/** The properties that a box has because of its own layout, by the layout's type. */
export const ownLayoutSets: ReadonlyMap<unknown, readonly string[]> = new Map([
  ["vbox", isBox],
  ["hbox", isBox],
  ["grid", isGrid],
  ["table", isTable],
]);

/** The properties that a component has because of the layout of the box around it. */
export const parentLayoutSets: ReadonlyMap<unknown, readonly string[]> = new Map([
  ["absolute", parentIsAbsolute],
  ["vbox", parentIsBox],
  ["hbox", parentIsBox],
  ["grid", parentIsGrid],
  ["table", parentIsTable],
]);

/** Every property that depends on a layout. */
export const layoutProperties: readonly string[] = [
  ...new Set([...ownLayoutSets.values(), ...parentLayoutSets.values()].flat()),
];
