/*
 * Puts together the descriptors for the selected components. The general catalog comes first, and
 * what is spread after it replaces entries of the same name: a number format, then what a layout
 * brings, then what a type brings. Layout and type count only when all the components share them.
 */
import { type Configs, componentCatalog } from "./componentCatalog";
import {
  addDefault,
  color,
  type Descriptors,
  dropDown,
  inGroup,
  numberFormat,
  range,
  text,
} from "./descriptors";
import { propertyCatalog } from "./propertyCatalog";

const boxExtras = inGroup("Layout", {
  layout_align: dropDown(
    "Align",
    addDefault({
      Begin: "begin",
      Middle: "middle",
      End: "end",
      Stretch: "stretch",
      "All Same Width/Height": "stretchmax",
    }),
  ),
});

const gridExtras = inGroup("Layout", {
  layout_justifyContent: dropDown("Align", addDefault({ Begin: "start", Middle: "center", End: "end" }), {
    unset: "Middle",
    tip: "Horizontal alignment",
  }),
  layout_gap: text("Children Spacing", { unset: 0, tip: "See CSS gap. Up to 2 pixel values, e.g. 20 20" }),
  layout_minColWidth: range("Min Column Width", 0, { tip: "Min. column width in pixels" }),
  layout_maxColWidth: range("Max Column Width", 0, { tip: "Max. column width in pixels" }),
});

const extras = new Map<unknown, Descriptors>([
  ["vbox", boxExtras],
  ["hbox", boxExtras],
  ["grid", gridExtras],
]);

const dateFormats = addDefault({
  "21 Jan 2022": "d M Y",
  "2022-01-21": "Y-m-d",
  "2022-01": "Y-m",
  "01/21/2022": "m/d/Y",
});
const timeFormats = addDefault({ "24-Hour": "H:i", "12-Hour": "g:i A" });
const DATE_TIP = "ISO date or relative number of days, e.g. 2022-01-21 or 0 for today";

/**
 * Functions and not finished descriptors, so that numberFormat reads the separators on each call
 * and not once while the module loads.
 */
const replacements = new Map<unknown, () => Descriptors>([
  ["numberfield", () => ({ format: numberFormat({ showsSample: false }) })],
  ["datefield", () => ofDates("")],
  ["datecol", () => ofDates("editor_")],
  ["timefield", () => ofTimes("")],
  ["timecol", () => ofTimes("editor_")],
  ["vexo-qrcode", () => inGroup("Style", { color: color("Color") })],
]);

/** The descriptors for some components, with those that their common layout or their common type brings. */
export function descriptorsFor(nodes: readonly { xtype: string; configs: Configs }[]): Descriptors {
  // A component's own layout goes first. With null or nothing there, the default of its type
  // counts: a fieldset without a layout_type is taken as "vbox".
  const layouts = nodes.map(
    ({ xtype, configs }) => configs.layout_type ?? componentCatalog.get(xtype)?.configs.layout_type,
  );
  return {
    ...propertyCatalog,
    format: numberFormat({ showsSample: true }),
    ...extras.get(commonValue(layouts)),
    ...replacements.get(commonValue(nodes.map(({ xtype }) => xtype)))?.(),
  };
}

/**
 * With "editor_" the limits become editor_minValue and editor_maxValue, as datecol names them;
 * format has no prefix in either case.
 */
function ofDates(prefix: string): Descriptors {
  return {
    ...inGroup("Style", { format: dropDown("Format", dateFormats, { unset: "21 Jan 2022" }) }),
    ...inGroup("Validation", {
      [`${prefix}minValue`]: text("Min Value", { tip: DATE_TIP }),
      [`${prefix}maxValue`]: text("Max Value", { tip: DATE_TIP }),
    }),
  };
}

function ofTimes(prefix: string): Descriptors {
  return {
    ...inGroup("Style", { format: dropDown("Format", timeFormats, { unset: "24-Hour" }) }),
    ...inGroup("Validation", {
      [`${prefix}minValue`]: text("Min Value", { unset: "00:00" }),
      [`${prefix}maxValue`]: text("Max Value", { unset: "23:59" }),
    }),
  };
}

/**
 * Undefined, which finds nothing in the maps, when the values differ or there are none. So "vbox"
 * with "hbox" brings no extras, although both have the same ones.
 */
function commonValue(values: readonly unknown[]): unknown {
  return values.every((value) => value === values[0]) ? values[0] : undefined;
}
