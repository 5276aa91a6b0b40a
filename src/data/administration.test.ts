/*
 * Runs the record classes of the administration against one server, opened once by
 * `connectToServer` and shared by the tests. Its `requests` list is the evidence in two of them:
 * it is emptied before each test, so an expected list covers that test's own traffic, in order.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { loaded } from "../base/records/records";
import { TreeCollection } from "../base/records/TreeCollection";
import { DataViewInfo } from "./dataViews/DataViewInfo";
import { ExportMapping } from "./exports/ExportMapping";
import { ManageFormGroup } from "./formGroups/ManageFormGroup";
import { ManagePartner } from "./partners/ManagePartner";
import { ResourceDetail } from "./reports/ResourceDetail";
import { ClientProfile } from "./tenants/ClientProfile";
import { ServiceTenant } from "./tenants/ServiceTenant";
import { connectToServer } from "./testing/connectToServer";
import { ManageUser } from "./users/ManageUser";
import { WatchlistRule } from "./watchlist/WatchlistRule";

let server: Awaited<ReturnType<typeof connectToServer>>;
beforeAll(async () => {
  server = await connectToServer("service@vexo.example");
});
afterAll(() => server.end());
beforeEach(() => {
  // Emptied in place: the array stays the same object, so whoever else holds it sees it empty too.
  server.requests.length = 0;
});

test("the server knows the path of every list", async () => {
  const Classes = [ServiceTenant, ExportMapping, ResourceDetail, WatchlistRule];
  const lists = Classes.map((Class) => Class.storage().read());
  // The length follows from the four classes. What counts is that `Promise.all` rejects as soon as
  // one of the reads fails, such as for an unknown path.
  expect(await Promise.all(lists)).toHaveLength(4);
  const dataViews = await DataViewInfo.findFor({ templateIds: [] });
  expect(dataViews.every(({ dataViewId }) => dataViewId)).toBe(true);
});

test("partners lie below the user's own company", async () => {
  const partners = new TreeCollection(ManagePartner, { storage: ManagePartner.storage() });
  await partners.load();
  const [own] = partners.records;
  const [partner] = partners.childrenOf(own);
  expect([own.active, partner.active]).toEqual([true, true]);
  // `active` has to follow from the record's own values: it changes at once, without saving or
  // loading again.
  partner.set({ connectionDisabled: true });
  expect(partner.active).toBe(false);
});

test("a user and the company are sent with what has changed", async () => {
  const { data } = await ManageUser.storage().read();
  // `loaded` takes the row as the server's state, so that only the `set` that follows counts as a
  // change.
  const user = loaded(ManageUser, data[0]);
  user.set({ title: "Inspector" });
  await ManageUser.storage().update(user);
  const [profile] = (await ClientProfile.storage().read()).data.map((row) => loaded(ClientProfile, row));
  profile.set({ enableChat: false });
  await ClientProfile.storage().update(profile);
  // The user's path carries an id, the company's doesn't: it is always the one account.
  expect(server.requests).toEqual(["GET users/", `PUT users/${user.userId}`, "GET account/", "PUT account/"]);
  // Saving keeps the new values and clears `isChanged`.
  expect([user.title, profile.enableChat, user.isChanged, profile.isChanged]).toEqual([
    "Inspector",
    false,
    false,
    false,
  ]);
});

test("administrators can manage the groups of all users", async () => {
  const storage = ManageFormGroup.storage();
  await storage.read();
  // The switch stays on this storage object until it is turned back, so the same object has to
  // serve the calls in between. Here it sends the new group to `formGroups/` instead of the user's
  // own path.
  ManageFormGroup.toggleUrl(storage, true);
  await storage.create(new ManageFormGroup({ name: "Audit" }));
  ManageFormGroup.toggleUrl(storage, false);
  await storage.read();
  const own = "GET formGroups/currentUser/manage/";
  expect(server.requests).toEqual([own, "POST formGroups/", own]);
});
