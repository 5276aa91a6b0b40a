/*
 * Offers a sign-in button as long as `isSignedIn` is false, and otherwise a button with the user's
 * name, whose menu switches the account or signs out. As an observer, the component renders again
 * when a MobX observable that it has read changes.
 */
import { observer } from "mobx-react-lite";
import { Account } from "../core/session/Account";
import { Button } from "../ui/buttons/Button";
import type { PortalController } from "./PortalController";

/** Who is signed in, with the ways to change that. */
export const AccountButton = observer(({ portal }: { portal: PortalController }) => {
  if (!portal.isSignedIn) {
    return (
      <Button look="primary" onClick={() => Account.promptLogin()}>
        Sign In
      </Button>
    );
  }
  const user = portal.inherited("currentUser");
  const menu = [
    { title: `${user?.name}, ${user?.tenantName}` },
    { text: "Switch Account", glyph: 0xf0ec, run: () => portal.open("vexo-switch-account") },
    { text: "Sign Out", glyph: 0xf2f5, run: () => Account.logout() },
  ];
  return (
    <Button look="quiet" glyph={0xf2bd} menu={menu} menuAlign="tr-br?">
      {user?.name}
    </Button>
  );
});
