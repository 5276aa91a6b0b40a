/*
 * Lays out the designer as two nested splits: the structure on the left, and on the right a second
 * split with the canvas and the properties. The controller owns the regions, so its code can
 * collapse a panel as the user can. The outer split must leave room for the canvas and an open
 * properties panel: with a minimum of 200 that is 280 + 200 = 480, and 280 once the panel is
 * collapsed.
 */
import { observer } from "mobx-react-lite";
import FormPanel from "../forms/panel/FormPanel";
import { Grid } from "../ui/grid/view/Grid";
import { Split } from "../ui/layouts/Split";
import { view } from "../ui/screens";
import { DesignerController, LEAST_CANVAS } from "./DesignerController";
import type { PropertiesController } from "./properties/PropertiesController";
import { FormEditor } from "./structure/FormEditor";
import "./designer.css";

/** The structure of a page, the page as a living form, and the properties of what is selected. */
export default view(DesignerController, ({ editor, canvas, properties }) => (
  <div className="formdesigner">
    <Split
      region={editor.region}
      side="left"
      label="Template Structure"
      collapsible
      leastRest={LEAST_CANVAS + (properties.region.collapsed ? 0 : properties.region.min)}
      panel={<FormEditor editor={editor} />}
    >
      <Split
        region={properties.region}
        side="right"
        label="Properties"
        collapsible
        leastRest={LEAST_CANVAS}
        panel={<Properties properties={properties} />}
      >
        <FormPanel.Draw controller={canvas} />
      </Split>
    </Split>
  </div>
));

const Properties = observer(({ properties }: { properties: PropertiesController }) => (
  <section className="designer-side vexo-properties">
    <header className="designer-title">
      <h2>{properties.title}</h2>
    </header>
    <Grid grid={properties.sheet.grid} label="Properties" />
  </section>
));
