/*
 * Draws the side panel from its controller: the title, which follows the selected nodes, above the
 * grid that the controller fills.
 */
import { observer } from "mobx-react-lite";
import { Grid } from "../../ui/grid/view/Grid";
import type { PropertiesController } from "./PropertiesController";

export const Properties = observer(({ properties }: { properties: PropertiesController }) => (
  <section className="designer-side vexo-properties">
    <header className="designer-title">
      <h2>{properties.title}</h2>
    </header>
    <Grid grid={properties.sheet.grid} label="Properties" />
  </section>
));
