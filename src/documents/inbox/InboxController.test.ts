/*
 * Drives InboxController without a view. A parent model plays the inherited state, while spies on
 * Notifications and Account show whether and when a load is asked for. Both tests call end() last,
 * since the controller ties its waits and listeners to its ended signal.
 */
import { observable, runInAction } from "mobx";
import { expect, test, vi } from "vitest";
import { app } from "../../core/app";
import { Account } from "../../core/session/Account";
import { Notification } from "../../data/notifications/Notification";
import { Notifications } from "../../data/notifications/Notifications";
import { ViewController } from "../../ui/screens";
import { InboxController } from "./InboxController";

test("notifications load once there is a line, and a sign-in, which would empty them again, has been taken over", () => {
  const load = vi.spyOn(Notifications, "load").mockResolvedValue([]);
  class Parent extends ViewController {
    override readonly model = observable({ userUpdates: 1, isOnline: false });
  }
  const parent = new Parent(undefined);
  const inbox = new InboxController({ goto: vi.fn(), hide: vi.fn() }, parent);
  // Mocked only now, after the constructor has asked for itself, so the load that is counted below
  // belongs to the login event.
  const isLoggedIn = vi.spyOn(Account, "isLoggedIn").mockReturnValue(true);
  app.fire("login");
  runInAction(() => {
    parent.model.userUpdates = 0;
  });
  expect(load).not.toHaveBeenCalled();
  // Changed in one action, so the wait sees only the outcome: online, but with an update still
  // counted.
  runInAction(() => Object.assign(parent.model, { userUpdates: 1, isOnline: true }));
  expect(load).not.toHaveBeenCalled();
  runInAction(() => {
    parent.model.userUpdates = 0;
  });
  expect(load).toHaveBeenCalledOnce();

  parent.model.isOnline = false;
  app.fire("login");
  // The session is asked about when the wait ends, not when it starts, so this login leads to no
  // second load.
  isLoggedIn.mockReturnValue(false); // the session has expired without a line
  parent.model.isOnline = true;
  expect(load).toHaveBeenCalledOnce();
  inbox.end();
});

test("a message is shown in its own channel, whatever has become of the document", async () => {
  const [hide, opened] = [vi.fn(), vi.fn()];
  const inbox = new InboxController({ goto: vi.fn(), hide });
  app.on("vexo_open_chat", opened, inbox.ended);
  await inbox.showChatMessage(new Notification({ formIds: ["gone"], messageId: "m", channelId: "c" }));
  expect(opened).toHaveBeenCalledWith({ channelId: "c", highlightMessageId: "m" });
  expect(hide).toHaveBeenCalledOnce();
  inbox.end();
});
