/*
 * Builds the user's menu according to whether someone is signed in: without a session it holds
 * just the about box and the sign-in. Steps that end the portal, which are switching the account
 * and signing out, pass through one guard that asks this portal first and the other tabs second.
 * Help, the about box and the refresh run directly.
 */
import { html, trusted } from "../../base/text/html";
import { Account } from "../../core/session/Account";
import { mayEndOtherTabs } from "../../core/session/mayEndOtherTabs";
import { deployment } from "../../core/settings/deployment";
import { Info } from "../../core/settings/Info";
import { Lists } from "../../data/lists/Lists";
import { ResourceService } from "../../data/resources/ResourceService";
import type { InsideSettings } from "../../platform/AddressOpener";
import { phoneShell } from "../../platform/phoneShell";
import { isMobile } from "../../ui/fields/device";
import type { MenuEntry } from "../../ui/menus/MenuEntry";
import type { AnyController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { windowEntries } from "./windowEntries";

/**
 * Used only inside the phone shell; a browser gets a new tab instead.
 */
const helpDeskWindow: InsideSettings = {
  addressBar: false,
  navigationButtons: false,
  closeButton: "Done",
  scaling: true,
  spinner: false,
  backCloses: false,
  transition: "crossdissolve",
};

/** The user's own settings, help, and the ways in and out. */
export function userMenu(portal: AnyController, isDesktop = !isMobile): MenuEntry[] {
  const about: MenuEntry = { text: "About", glyph: "circle-info", run: showAbout };
  if (!Account.isLoggedIn())
    return [
      about,
      "-",
      { text: "Sign In", glyph: "arrow-right-to-bracket", run: () => Account.promptLogin() },
    ];

  // Switching needs a second tenant or at least one partner: one tenant and no partner hides the
  // entry, one of each shows it.
  const { tenants = [], partners = [] } = portal.inherited("currentUser") ?? {};
  // Users who can edit lists reach the same window through the tools menu, so this entry is for
  // readers. One list that is visible to all is enough to offer it.
  const readsLists =
    isDesktop &&
    !portal.inherited("userCanEditLists") &&
    Lists.shown.some(({ visibleToAll }) => visibleToAll);
  const opens = windowEntries(portal);
  return [
    {
      text: "Switch Account",
      glyph: "arrow-right-arrow-left",
      hidden: tenants.length < 2 && !partners.length,
      className: "btn-account-switch",
      run: () => leave(portal, () => portal.open("vexo-switch-account")),
    },
    opens("My Settings", "user", "usersettings", true),
    opens("Group Settings", "object-group", "vexo-manage-formgroups", true),
    opens("Watchlist Settings", "eye", "vexo-manage-watchlist-rules", portal.inherited("enableWatchlist")),
    opens("View Lists", "bars-staggered", "vexo-manage-lists", readsLists),
    "-",
    { text: "Get Help", glyph: "headset", hidden: !deployment.helpDeskUrl, run: openHelpDesk },
    about,
    "-",
    { text: "Refresh Application", glyph: "arrows-rotate", run: refresh },
    {
      text: "Sign Out",
      glyph: "arrow-right-from-bracket",
      run: () => leave(portal, () => portal.attempt(() => Account.logout(), "Signing Out...")),
    },
  ];
}

/** Takes a step that ends the portal in all tabs, unless the user would rather keep what was typed into one. */
async function leave(portal: AnyController, step: () => Promise<unknown>): Promise<void> {
  // Only an explicit false from the portal stops here; a portal without mayLeavePortal gives
  // undefined, which counts as consent. After a false, the other tabs are not asked at all.
  if ((await portal.inherited("mayLeavePortal")?.()) !== false && (await mayEndOtherTabs())) await step();
}

async function openHelpDesk(): Promise<void> {
  // Whatever its name suggests, the result is used as the address to open.
  const address = await Account.getZendeskJWT();
  const opener = phoneShell()?.opener;
  if (opener) opener.openInside(address, helpDeskWindow);
  else open(address, "_blank", "noopener");
}

function showAbout(): Promise<void> {
  const { makerName, makerNotice, termsUrl } = deployment;
  // Without a termsUrl this is the falsy value itself, and no link is built.
  const terms = termsUrl && html`<br><br>See <a href="${termsUrl}" target="_blank">Terms and Conditions</a>`;
  return UI.alert(`A product by ${makerName}`, html`v${Info.version}<br><br>${makerNotice}${trusted(terms)}`);
}

async function refresh(): Promise<void> {
  UI.ghostMsg("Refreshing...");
  // The session is renewed before the resources are synchronized. If either step fails, the
  // closing message is not shown.
  await Account.renew();
  await ResourceService.sync();
  UI.ghostMsg("Refresh done.");
}
