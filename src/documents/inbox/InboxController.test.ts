import { observable, runInAction } from "mobx";
import { expect, test, vi } from "vitest";
import { app } from "../../core/app";
import { Notifications } from "../../data/notifications/Notifications";
import { ViewController } from "../../ui/screens";
import { InboxController } from "./InboxController";

test("notifications load once a sign-in has been taken over, which would empty them again", () => {
  const load = vi.spyOn(Notifications, "load").mockResolvedValue([]);
  class Parent extends ViewController {
    override readonly model = observable({ userUpdates: 1 });
  }
  const parent = new Parent(undefined);
  const inbox = new InboxController({ goto: vi.fn(), hide: vi.fn() }, parent);
  app.fire("login");
  expect(load).not.toHaveBeenCalled();
  runInAction(() => {
    parent.model.userUpdates = 0;
  });
  expect(load).toHaveBeenCalledOnce();
  inbox.end();
});
