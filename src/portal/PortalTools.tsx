/*
 * Draws the tools at the end of the header from what the portal's controller hands down: user,
 * screen size, chat state and unread counter. Clicks go back to the controller or, for the chat,
 * out as an application event. Both menus are passed as functions, so their entries are built from
 * the portal's state when asked for.
 */
import { observer } from "mobx-react-lite";
import { app } from "../core/app";
import { Button } from "../ui/buttons/Button";
import { IconButton } from "../ui/buttons/IconButton";
import { classNames } from "../ui/classNames";
import { toolsMenu } from "./menus/toolsMenu";
import { userMenu } from "./menus/userMenu";
import type { PortalController } from "./PortalController";

/** The tools at the end of the portal's header: chat, notifications, administration, and the user's own menu. */
export const PortalTools = observer(({ portal }: { portal: PortalController }) => {
  const user = portal.inherited("currentUser");
  // An empty partner name counts as missing, too. Without either name the label is trimmed to
  // "User menu".
  const company = user?.partnerName || user?.tenantName || "";
  const isSmall = portal.inherited("isSmallScreen");
  // Administration needs a signed-in user with at least one role and a screen that isn't small.
  // While there is no user, the missing roles count as none.
  const hasTools = portal.inherited("userIsLoggedIn") && Boolean(user?.roles.length) && !isSmall;
  return (
    <div className="portal-tools">
      {portal.inherited("chatAvailable") && portal.inherited("isOnline") && (
        <IconButton
          glyph="comment"
          label="Chat"
          className={classNames("portal-chat-tool", portal.inherited("chatIconCls"))}
          onClick={() => app.fire("vexo_open_chat")}
        />
      )}
      <IconButton
        glyph="bell"
        label="Notifications"
        className="portal-inbox-tool"
        data-counter={portal.unreadCounter}
        pressed={portal.model.isInboxShown}
        onClick={() => portal.toggleInbox()}
      />
      {hasTools && (
        <IconButton glyph="gear" label="Administration" menuAlign="tr-br?" menu={() => toolsMenu(portal)} />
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
