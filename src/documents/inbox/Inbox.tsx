/*
 * Draws the panel of notifications and passes reading, dismissing and opening them on to the
 * controller. The panel element is rendered even while the inbox is hidden, but the grid, the
 * listener for presses outside and the handling of focus exist only while it is shown. Escape, the
 * close button and a press outside all go through the `hide` input.
 */
import { useEffect, useRef, useState } from "react";
import { clock } from "../../base/dates/clock";
import { humanReadableDateDiff } from "../../base/dates/times";
import { idToDate } from "../../base/values/ids";
import type { Notification } from "../../data/notifications/Notification";
import { Notifications } from "../../data/notifications/Notifications";
import { Button } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import { GridModel } from "../../ui/grid/GridModel";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import { Grid } from "../../ui/grid/view/Grid";
import { view } from "../../ui/screens";
import { windowStack } from "../../ui/windows/WindowStack";
import { InboxController } from "./InboxController";
import "./inbox.css";

/**
 * Serves both to leave presses on the bell alone and to find the bell when focus goes back, so it
 * has to match the class that the bell carries.
 */
const BELL = ".portal-inbox-tool";

export default view(InboxController, (inbox) => {
  const [grid] = useState(() => notificationsGrid(inbox));
  const panel = useRef<HTMLElement>(null);
  const isShown = inbox.inherited("isInboxShown");
  const { hide } = inbox.inputs;

  useEffect(() => {
    // Leaves before anything is set up and returns no cleanup, so a hidden inbox neither listens
    // nor moves the focus.
    if (!isShown) return;
    const hideIfOutside = ({ target }: PointerEvent) => {
      // The bell turns the inbox over by itself.
      if (target instanceof Element && !target.closest(`.inbox, .mask, ${BELL}`)) hide();
    };
    document.addEventListener("pointerdown", hideIfOutside);
    // Kept for the cleanup, because React may have cleared the ref by the time that runs.
    const element = panel.current;
    // With `tabIndex` -1 the section can take focus from code. Key presses then reach its
    // `onKeyDown`, so Escape works without a click into the panel first.
    element?.focus();
    return () => {
      document.removeEventListener("pointerdown", hideIfOutside);
      // Safari gives a clicked button no focus, so the bell may not have had it before.
      const bell = document.querySelector<HTMLElement>(BELL);
      // Focus moves to the bell only if it is still within the panel. If the user has already put
      // it elsewhere, it stays there.
      if (bell && element?.contains(document.activeElement)) windowStack.focus(bell);
    };
  }, [isShown, hide]);

  return (
    <section
      ref={panel}
      className="inbox"
      aria-label="Notifications"
      tabIndex={-1}
      onKeyDown={({ key }) => key === "Escape" && hide()}
    >
      <header className="window-header">
        <div className="window-titles">
          <h2>Notifications</h2>
        </div>
        <Button
          look="text"
          disabled={!Notifications.shown.length}
          onClick={() => inbox.dismiss(Notifications.shown)}
        >
          Dismiss All
        </Button>
        <IconButton glyph="xmark" label="Close" onClick={hide} />
      </header>
      {isShown && <Grid grid={grid} label="Notifications" />}
    </section>
  );
});

function notificationsGrid(inbox: InboxController): GridModel<Notification> {
  const grid = new GridModel<Notification>({
    source: Notifications,
    selection: new RowSelection({ mode: "none" }),
    hideHeaders: true,
    trackOver: false,
    estimatedRowHeight: 80,
    emptyText: "No new notifications",
    columns: [
      {
        dataIndex: "status",
        width: 30,
        // The mark appears as long as `status` is falsy. The span has no text, so its role and
        // label are what a screen reader can announce.
        render: (status) => !status && <span className="inbox-unread" role="img" aria-label="Unread" />,
      },
      { dataIndex: "text", flex: 1, cellWrap: true, render: (_text, each) => drawMessage(each, inbox) },
      actionColumn([{ glyph: "xmark", label: "Dismiss", press: (each) => void inbox.dismiss([each]) }], {
        id: "dismiss",
        width: 60,
      }),
    ],
  });
  grid.events.on("click", ({ record, column }) => {
    // The dismiss column is left out, so that one press there does not also ask for the
    // notification to be marked as read.
    if (record && column?.id !== "dismiss") void inbox.markRead(record);
  });
  return grid;
}

function drawMessage(notification: Notification, inbox: InboxController) {
  const { text = "", notificationId, messageId, formIds } = notification;
  // "A<br>B<br>C" gives A in bold, then B and C, each after a newline character. A text without
  // "<br>" is drawn plain. React escapes the pieces, so other markup in them appears as text.
  const [first, ...others] = text.split("<br>");
  // The age comes from the id itself; if that yields no date, no age is shown.
  const made = idToDate(notificationId);
  return (
    <div className="inbox-message">
      {others.length ? <b>{first}</b> : first}
      {others.map((line) => `\n${line}`)}
      <div className="inbox-facts">
        {made && humanReadableDateDiff(clock.now() - made.getTime())}
        {messageId && (
          <IconButton
            glyph="comment"
            label="Show chat message"
            color="primary"
            size="small"
            disabled={!formIds.length || !inbox.inherited("chatAvailable")}
            onClick={() => inbox.showChatMessage(notification)}
          />
        )}
        {formIds.length > 0 && (
          <IconButton
            glyph="file-lines"
            label="Show documents"
            color="primary"
            size="small"
            onClick={() => inbox.showDocuments(notification)}
          />
        )}
      </div>
    </div>
  );
}
