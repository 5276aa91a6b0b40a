import { observable, runInAction } from "mobx";
import { expect, test, vi } from "vitest";
import { app } from "../../core/app";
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
  app.fire("login");
  runInAction(() => {
    parent.model.userUpdates = 0;
  });
  expect(load).not.toHaveBeenCalled();
  runInAction(() => Object.assign(parent.model, { userUpdates: 1, isOnline: true }));
  expect(load).not.toHaveBeenCalled();
  runInAction(() => {
    parent.model.userUpdates = 0;
  });
  expect(load).toHaveBeenCalledOnce();
  inbox.end();
});
