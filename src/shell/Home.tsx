/*
 * Draws who is signed in, with company and account actions, or an invitation to sign in where
 * nobody is. The view reads the user through its controller's getter and picks one of two
 * components by it. Neither of them keeps state: a click goes on to Account, or opens another
 * screen through the controller.
 */
import { Avatar, Typography } from "@mui/material";
import { Account } from "../core/Account";
import { BrandLogo } from "../core/BrandLogo";
import type { CurrentUser } from "../core/session/CurrentUser";
import { Button } from "../ui/buttons/Button";
import { ViewController, view } from "../ui/screens";
import type { Screens } from "../widgets";
import "./home.css";

/** Stands in the portal's place: who is signed in, and how to change that. */
class HomeController extends ViewController<Screens["portal"]["inputs"]> {
  /**
   * The flag decides, not the presence of a user: a currentUser that is still set while
   * userIsLoggedIn is false counts as nobody, so no name is drawn for it.
   */
  get user(): CurrentUser | undefined {
    return this.inherited<boolean>("userIsLoggedIn") ? this.inherited<CurrentUser>("currentUser") : undefined;
  }
}

export default view(HomeController, (home: HomeController) => (
  <div className="home">
    <header>
      <BrandLogo height={32} />
    </header>
    <section>{home.user ? <SignedIn home={home} user={home.user} /> : <SignedOut />}</section>
  </div>
));

/**
 * The user is handed in besides home because the caller has already made sure that there is one.
 * An empty partnerName leaves out the term together with its value.
 */
function SignedIn({ home, user }: { home: HomeController; user: CurrentUser }) {
  return (
    <>
      <Avatar className="home-avatar">{user.initials.toUpperCase()}</Avatar>
      <Typography variant="h3" component="h1">
        {user.name}
      </Typography>
      <Typography color="textSecondary">{user.userName}</Typography>
      <dl>
        <dt>Company</dt>
        <dd>{user.tenantName}</dd>
        {user.partnerName && (
          <>
            <dt>Working with</dt>
            <dd>{user.partnerName}</dd>
          </>
        )}
      </dl>
      <div className="home-actions">
        <Button glyph={0xf0ec} onClick={() => home.open("vexo-switch-account")}>
          Switch Account
        </Button>
        <Button glyph={0xf2f5} onClick={() => Account.logout()}>
          Sign Out
        </Button>
      </div>
    </>
  );
}

function SignedOut() {
  return (
    <>
      <Typography variant="h3" component="h1">
        Welcome to Vexo
      </Typography>
      <Typography color="textSecondary">Sign in to fill in, find and share your documents.</Typography>
      <div className="home-actions">
        <Button look="vexo-button-contained-primary" onClick={() => Account.promptLogin()}>
          Sign In
        </Button>
      </div>
    </>
  );
}
