/*
 * Lays out the screen for managing templates: search and refresh above, the grid between, and a
 * button for a new template below. It holds no state: the search term and the grid model come from
 * the controller, whose methods take the input and the presses.
 */
import { Button } from "../../ui/buttons/Button";
import { SearchField } from "../../ui/fields/SearchField";
import { Grid } from "../../ui/grid/view/Grid";
import { Toolbar } from "../../ui/layouts/Toolbar";
import { view } from "../../ui/screens";
import { TemplatesController } from "./TemplatesController";
import "./templates.css";

export default view(TemplatesController, (tab) => (
  <div className="templates-tab">
    <Toolbar label="Templates" iconsBelow={420}>
      <SearchField hint="Search" value={tab.searchTerm} onSearch={tab.search} />
      <Button glyph="arrows-rotate" onClick={tab.refresh}>
        Refresh
      </Button>
    </Toolbar>
    <Grid grid={tab.grid} label="Templates" inheritsFocus />
    <footer>
      <Button look="primary" glyph="plus" onClick={tab.newTemplate}>
        New Template
      </Button>
    </footer>
  </div>
));
