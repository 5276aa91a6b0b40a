/*
 * Draws the portal: a header with the tab buttons and tools, a body with a card for each alias and
 * the inbox beside them, and last a component that only moves the focus. State lives in the
 * controller and its model: a click calls the controller, and what is drawn follows from the
 * model's active tab and inbox flag. The id built from a tab's alias ties button, card and focus
 * together, so all three must take it from the same function.
 */
import Tab from "@mui/material/Tab";
import Tabs from "@mui/material/Tabs";
import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import { app } from "../core/app";
import { BrandLogo } from "../core/settings/BrandLogo";
import { FormsRemote } from "../data/remoteForms/FormsRemote";
import { ResourceService } from "../data/resources/ResourceService";
import { Button } from "../ui/buttons/Button";
import { IconButton } from "../ui/buttons/IconButton";
import { classNames } from "../ui/classNames";
import { Cards } from "../ui/layouts/Cards";
import { visibleEntries } from "../ui/menus/visibleEntries";
import { pageSize } from "../ui/pageSize";
import { Screen, view } from "../ui/screens";
import { windowStack } from "../ui/windows/WindowStack";
import { toolsMenu } from "./menus/toolsMenu";
import { userMenu } from "./menus/userMenu";
import { PortalController } from "./PortalController";
import { portalTabs, type TabAlias, tabAliases } from "./portalTabs";
import "./portal.css";

export default view(PortalController, (portal: PortalController) => {
  const tabs = portalTabs(portal);
  const { activeTab } = portal.model;
  // Only the buttons are filtered. The cards below are built from all aliases, so a tab that has
  // lost its button still shows its content until the controller leaves it. Tabs gets false as its
  // value meanwhile, which Material UI takes as "none selected"; an alias without a button would
  // make it complain.
  const shown = tabAliases.filter((alias) => tabs[alias].isShown);
  return (
    <div className={classNames("portal", navigationClass(pageSize.width))}>
      <header>
        <div className="portal-title">
          <BrandLogo height={32} />
        </div>
        <Tabs
          aria-label="Portal"
          variant="scrollable"
          scrollButtons={false}
          value={shown.some((alias) => alias === activeTab) && activeTab}
          onChange={(_, alias: TabAlias) => portal.switchTab(alias)}
        >
          {shown.map((alias) => (
            <Tab key={alias} id={buttonOf(alias)} value={alias} label={tabs[alias].text} />
          ))}
        </Tabs>
        <PortalTools portal={portal} />
      </header>
      <div className="portal-body">
        <Cards
          cards={tabAliases.map((id) => ({ id, content: tabs[id].content }))}
          active={activeTab}
          labelledBy={buttonOf}
        />
        <Inbox portal={portal} />
      </div>
      <ShownTab portal={portal} />
    </div>
  );
});

/** The tools at the end of the portal's header: chat, notifications, administration, and the user's own menu. */
const PortalTools = observer(({ portal }: { portal: PortalController }) => {
  const user = portal.inherited("currentUser");
  // An empty partner name falls through to the tenant's name, which ?? would not do. With neither,
  // the text is empty and the button's label is trimmed to "User menu".
  const company = user?.partnerName || user?.tenantName || "";
  const isSmall = portal.inherited("isSmallScreen");
  const hasRoles = portal.inherited("userIsLoggedIn") && Boolean(user?.roles.length);
  // Some roles find nothing in that menu on a tablet.
  const { unreadCounter } = portal;
  const chatIconCls = portal.inherited("chatIconCls");
  // The menu is built here just to see whether an entry is left, and only for a user with roles on
  // a larger screen. It is built again when the button asks for it.
  const hasTools = hasRoles && !isSmall && visibleEntries(toolsMenu(portal)).length > 0;
  return (
    <div className="portal-tools">
      {portal.inherited("chatAvailable") && portal.inherited("isOnline") && (
        <IconButton
          glyph="comment"
          label="Chat"
          tip={chatIconCls ? "Chat (unread)" : undefined}
          className={classNames("portal-chat-tool", chatIconCls)}
          onClick={() => app.fire("vexo_open_chat")}
        />
      )}
      <IconButton
        glyph="bell"
        label="Notifications"
        tip={unreadCounter && `Notifications (${unreadCounter} unread)`}
        className="portal-inbox-tool"
        data-counter={unreadCounter}
        pressed={portal.model.isInboxShown}
        onClick={() => portal.toggleInbox()}
      />
      {hasTools && (
        <IconButton
          glyph="gear"
          label="Administration"
          menuAlign="tr-br?"
          menu={() => toolsMenu(portal)}
          onClick={ResourceService.fetchNews} // its windows offer templates
        />
      )}
      <Button
        look="quiet"
        className="portal-user-tool"
        aria-label={`User menu ${company}`.trim()}
        data-initials={user?.initials ?? ""}
        menuAlign="tr-br?"
        menu={() => userMenu(portal)}
      >
        {!isSmall && <span>{company}</span>}
      </Button>
    </div>
  );
});

/** The inbox floats at the right edge. It is there while hidden, too: it keeps the notifications coming. */
const Inbox = observer(({ portal }: { portal: PortalController }) => (
  <aside className="portal-inbox" hidden={!portal.model.isInboxShown}>
    <Screen
      alias="vexo-inbox"
      inputs={{ goto: portal.goto, hide: () => portal.toggleInbox(false) }}
      parent={portal}
    />
  </aside>
));

/** Tabs whose list takes over the focus, but is drawn later than the portal. */
const tabsWithList = ["vexo-portal-localforms", "vexo-portal-templates"];

/** Where a tab has no list that does so, its button takes over the focus. It stands last, as lists come first. */
const ShownTab = observer(({ portal }: { portal: PortalController }) => {
  const { activeTab = "" } = portal.model;
  // A load of the server's documents holds the focus back on whichever tab is shown. When it ends,
  // this value changes and the effect below runs again.
  const awaitsList = tabsWithList.includes(activeTab) || FormsRemote.isLoading;
  useEffect(() => {
    // With no active tab the id is "-tab", and a tab without a button has no element either: the
    // lookup gives null and the focus stays where it is.
    const button = document.getElementById(buttonOf(activeTab));
    if (button && !awaitsList) windowStack.inheritFocus(button);
  }, [activeTab, awaitsList]);
  return null;
});

/**
 * For example, "vexo-portal-templates" gives "vexo-portal-templates-tab".
 */
function buttonOf(alias: string): string {
  return `${alias}-tab`;
}

/**
 * The limits belong to the wider class: 459 is narrow, 460 and 849 are midsize, and 850 gets no
 * class at all.
 */
function navigationClass(width: number): string | undefined {
  if (width < 460) return "narrow-main-navigation";
  return width < 850 ? "midsize-main-navigation" : undefined;
}
