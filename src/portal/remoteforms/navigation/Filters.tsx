/*
 * Draws the grid of saved filters and, under it, a button that expands or collapses the panel.
 * Whether it is expanded is kept in the browser's model, because FiltersController sets it too,
 * for instance to open the panel before a filter is renamed.
 */
import { observer } from "mobx-react-lite";
import { Button } from "../../../ui/buttons/Button";
import { classNames } from "../../../ui/classNames";
import { Grid } from "../../../ui/grid/view/Grid";
import type { FiltersController } from "./FiltersController";
import "./filters.css";

/** The panel of saved filters: a rail of icons, or a list with names and counts. */
export const Filters = observer(({ filters }: { filters: FiltersController }) => {
  const { model } = filters.browser;
  // Read inside the observer, so that a change from either side draws the panel again.
  const { prefilterExpanded } = model;
  return (
    <nav
      className={classNames("portal-remoteforms-filter-panel", prefilterExpanded && "expanded")}
      aria-label="Saved filters"
    >
      <Grid grid={filters.grid} className="portal-remoteforms-navigation-filters" label="Saved filters" />
      <Button
        look="quiet"
        glyph={prefilterExpanded ? "chevron-left" : "chevron-right"}
        aria-label="Filters"
        aria-expanded={prefilterExpanded}
        onClick={() => model.set({ prefilterExpanded: !prefilterExpanded })}
      >
        {prefilterExpanded && "Filters"}
      </Button>
    </nav>
  );
});
