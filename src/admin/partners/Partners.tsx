/*
 * Lays out the window for managing partners: a grid with a search field above it, buttons below,
 * and a details panel while the controller holds inputs for one. State and actions stay in
 * PartnersController. Users with a service level also get an export button and a menu for billing
 * transactions and first upload dates.
 */
import { EmbeddedHost } from "../../core/embedding/EmbeddedHost";
import { Account } from "../../core/session/Account";
import { Button } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import { SearchField } from "../../ui/fields/SearchField";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { pageSize } from "../../ui/pageSize";
import { Screen, view } from "../../ui/screens";
import { PartnersController } from "./PartnersController";
import "./partners.css";

/**
 * Escape closes an open details panel first, and the window only when no panel is open; any other
 * reason closes the window at once. The panel's key is that of its partner, so choosing another
 * one builds a new screen with a fresh draft.
 */
export default view(PartnersController, (partners: PartnersController) => {
  const { grid, details } = partners;
  const isService = Boolean(Account.getUser()?.serviceLevel);
  return (
    <GridWindow
      title="Manage Partners"
      grid={grid}
      onClose={(reason) => (details && reason === "escape" ? details.hide() : partners.close())}
      bar={
        <>
          <SearchField autoFocus hint={searchHint(pageSize.width)} onSearch={(term) => grid.search(term)} />
          {isService && <EmbeddedHost componentName="VexoExportPartnersAsCSVButton" />}
        </>
      }
      buttons={
        <>
          {isService && (
            <IconButton
              glyph="ellipsis-vertical"
              label="More"
              menu={[
                {
                  text: "Download Billing Transactions",
                  glyph: "download",
                  run: partners.downloadTransactions,
                },
                {
                  text: "Load First Form Upload Date",
                  glyph: "calendar-day",
                  run: partners.loadFirstUploads,
                },
              ]}
            />
          )}
          <span className="space" />
          <Button glyph="user-plus" look="primary" onClick={partners.invite}>
            Invite New Partner
          </Button>
        </>
      }
    >
      {details && (
        <Screen key={details.partner.key} alias="vexo-partner-details" inputs={details} parent={partners} />
      )}
    </GridWindow>
  );
});

/**
 * The hint shrinks with the page: a width of 600 gives the full text, 400 gives "Search", and 360
 * or less gives none.
 */
function searchHint(pageWidth: number): string {
  if (pageWidth >= 575) return "Name, code, partner id";
  return pageWidth > 360 ? "Search" : "";
}
