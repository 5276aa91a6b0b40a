/*
 * A window around the grid of the values to search for. Until the controller has that grid, the
 * filters can't be applied; a click on the other button goes to the controller at any time.
 */
import { Button } from "../../ui/buttons/Button";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { view } from "../../ui/screens";
import { FieldSearchController } from "./FieldSearchController";

export default view(FieldSearchController, (search) => (
  <GridWindow
    title="Field Search"
    subtitle={search.inputs.template.name}
    width={640}
    height="100%"
    grid={search.values?.grid}
    buttons={
      <>
        <Button glyph="xmark" onClick={() => search.removeAllFilters()}>
          Clear Filters
        </Button>
        <Button look="primary" disabled={!search.values} onClick={search.applyFiltersAndClose}>
          Apply Filters
        </Button>
      </>
    }
  />
));
