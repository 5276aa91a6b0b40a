/*
 * Draws customer service's list of accounts with a search field and buttons, and hands their
 * actions to the controller, whose grid also tells whether Go To has an account to open.
 */
import { Button } from "../../ui/buttons/Button";
import { SearchField } from "../../ui/fields/SearchField";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { view } from "../../ui/screens";
import { TenantsController } from "./TenantsController";

/**
 * Create Account calls its method through a function without arguments, so that nothing the button
 * passes can be taken for an invitation's data.
 */
export default view(TenantsController, (accounts: TenantsController) => (
  <GridWindow
    title="Service Accounts"
    grid={accounts.grid}
    bar={<SearchField autoFocus hint="Search" onSearch={accounts.search} />}
    buttons={
      <>
        <Button onClick={accounts.loadDetails}>Load More Details</Button>
        <span className="space" />
        <Button glyph="plus" onClick={() => accounts.createAccount()}>
          Create Account
        </Button>
        <Button
          glyph="arrow-right-to-bracket"
          look="primary"
          disabled={!accounts.grid.selected}
          onClick={accounts.goTo}
        >
          Go To
        </Button>
      </>
    }
  />
));
