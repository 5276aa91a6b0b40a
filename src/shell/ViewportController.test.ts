import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../base/clock";
import { separators } from "../base/numberFormat";
import { Collection } from "../base/records/Collection";
import { flag, text } from "../base/records/fields";
import { record } from "../base/records/record";
import { app } from "../core/app";
import { Config } from "../core/Config";
import { Info } from "../core/Info";
import { storedUser } from "../core/session/storedUser";
import { layer, loadLayerStandIn } from "../core/testing/loadLayerStandIn";
import { ViewportController } from "./ViewportController";

class Item extends record({ id: text(), dirty: flag(false) }) {}

const storage = {
  read: vi.fn(async () => ({ data: [{ id: "1" }] as Record<string, unknown>[] })),
  create: vi.fn(),
  update: vi.fn(),
  erase: vi.fn(),
  clear: vi.fn(),
};
const [lists, templates, forms, roles] = ["Lists", "Templates", "Forms", "Roles"].map(
  (id) => new Collection(Item, { id, storage, writesAtOnce: true }),
);

const clock = new ManualClock();
const user = {
  userId: "U1",
  tenantId: "T1",
  timeout: clock.now() + 1000,
  locale: "de",
  decimalSeparator: ",",
  thousandSeparator: "",
  features: { chat: true, taskManagement: true },
  roles: ["ListAdmin"],
};

setClock(clock);
Object.assign(Info, { compatible: true });
await loadLayerStandIn();

beforeEach(async () => {
  localStorage.clear();
  await Promise.all([lists, templates, forms, roles].map((store) => store.load()));
  vi.clearAllMocks();
});

vi.stubGlobal("navigator", { onLine: true });
vi.stubGlobal("document", { title: "" });

let viewport: ViewportController;
afterEach(() => viewport.end());

async function start(): Promise<void> {
  viewport = new ViewportController(undefined);
  await viewport.init();
}

test("the start applies the stored user and shows the portal, with everything kept", async () => {
  storedUser.replace(user);
  await start();
  expect(viewport.content?.alias).toBe("portal");
  expect(viewport.model).toMatchObject({
    userIsLoggedIn: true,
    enableChat: true,
    enableTaskManagement: true,
    enableKryl: false,
    userCanEditLists: true,
  });
  expect(layer.setUser).toHaveBeenCalledWith(expect.objectContaining({ userId: "U1" }));
  expect(Config.locale).toBe("de");
  expect(separators).toEqual({ decimal: ",", thousands: "," });
  expect(roles.isLoaded).toBe(true);
  expect(storage.clear).not.toHaveBeenCalled();
});

test("another user finds nothing of the one before, and nothing is deleted on the server", async () => {
  storedUser.replace(user);
  await start();
  app.fire("login");
  await vi.waitFor(() => expect(layer.setUser).toHaveBeenCalledTimes(2));
  expect(roles.isLoaded).toBe(true);

  storedUser.replace({ ...user, tenantId: "T2" });
  app.fire("login");
  await vi.waitFor(() => expect(layer.setUser).toHaveBeenCalledTimes(3));
  expect(roles).toMatchObject({ isLoaded: false, records: [] });
  expect(layer.resetStore).toHaveBeenCalledOnce();
  expect(storage.erase).not.toHaveBeenCalled();
});

test("a device without a user is emptied, but for what the server can't give back", async () => {
  templates.records[0].dirty = true;
  await start();
  expect(lists.records).toHaveLength(0);
  expect(storage.clear).toHaveBeenCalledOnce();
  expect(templates.records).toHaveLength(1);
  expect(forms.records).toHaveLength(1);
});

test("a sign-in that ends while Vexo starts is heard", async () => {
  forms.reset();
  let endLoad = () => {};
  storage.read.mockImplementationOnce(async () => {
    await new Promise<void>((resolve) => {
      endLoad = resolve;
    });
    return { data: [] };
  });
  const started = start();
  await clock.advance(0);
  storedUser.replace(user);
  app.fire("login");
  endLoad();
  await started;
  expect(viewport.model.userIsLoggedIn).toBe(true);
  expect(layer.setUser).toHaveBeenCalledTimes(2);
});

test("a start that can't read the device says so", async () => {
  forms.reset();
  storage.read.mockRejectedValueOnce(undefined);
  await expect(start()).rejects.toBeUndefined();
  expect(viewport).toMatchObject({ hasFailed: true, content: undefined });
});
