/*
 * Shows a property grid whose values and descriptions are two objects with the same keys. The
 * model is made once and kept in state, and an ordinary grid draws it.
 */
import { useState } from "react";
import { Grid } from "../../../src/ui/grid/view/Grid";
import { PropertyGrid } from "../../../src/ui/properties/PropertyGrid";
import { Example } from "../Example";
import type { Section } from "../Section";

/**
 * Months count from 0 in a Date, so this one is 5 March 2026.
 */
const source = {
  title: "Goods received",
  width: 1020,
  hidden: null,
  colour: "#365AE7",
  since: new Date(2026, 2, 5),
};
/**
 * Keys must match those of the source. A null value doesn't tell its type, so "hidden" names it
 * here, and colour names its editor, as its value is just a string.
 */
const sourceConfig = {
  title: { displayName: "Title", group: "Description" },
  width: { displayName: "Width", group: "Layout", tip: "In pixels" },
  hidden: { displayName: "Hidden", group: "Layout", type: "boolean" as const },
  colour: { displayName: "Colour", group: "Description", editor: { xtype: "vexo-colorfield" as const } },
  since: { displayName: "In use since", group: "Description" },
};

function Properties() {
  const [properties] = useState(() => new PropertyGrid({ source, sourceConfig, grouped: true }));
  return (
    <Example title="Names and values, each with its editor" height={320}>
      <Grid grid={properties.grid} label="Properties" style={{ flex: 1 }} />
    </Example>
  );
}

export default { title: "Properties", order: 101, Draw: Properties } satisfies Section;
