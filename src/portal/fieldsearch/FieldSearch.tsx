import { Button } from "../../ui/buttons/Button";
import { Grid } from "../../ui/grid/view/Grid";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import { FieldSearchController } from "./FieldSearchController";

export default view(FieldSearchController, (search) => (
  <Window
    title="Field Search"
    subtitle={search.inputs.template.name}
    width={640}
    height="100%"
    onClose={() => search.close()}
    buttons={
      <>
        <Button look="danger" glyph="xmark" onClick={() => search.removeAllFilters()}>
          Clear Filters
        </Button>
        <span className="space" />
        <Button look="primary" disabled={!search.values} onClick={search.applyFiltersAndClose}>
          Apply Filters
        </Button>
      </>
    }
  >
    {search.values && <Grid grid={search.values.grid} label="Fields" />}
  </Window>
));
