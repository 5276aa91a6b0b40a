import { afterAll, beforeAll, expect, test } from "vitest";
import "../data/sharedCollections";
import { Forms } from "../data/documents/Forms";
import { Roles } from "../data/roles/Roles";
import { connectToServer } from "../data/testing/connectToServer";
import { clearIdbStores, resetGlobalStores } from "./userStores";

let server: Awaited<ReturnType<typeof connectToServer>>;
beforeAll(async () => {
  server = await connectToServer();
});
afterAll(() => server.end());

test("the roles of the user before are forgotten, also those on their way, and none is deleted", async () => {
  await Roles.load();
  const { length } = Roles.records;
  const underWay = Roles.load();
  resetGlobalStores();
  await underWay;
  expect([Roles.records.length, Roles.isLoaded]).toEqual([0, false]);
  expect(server.requests).toEqual(["GET account/role/", "GET account/role/"]);
  await Roles.load();
  expect(Roles.records).toHaveLength(length);
});

test("a document that another tab has made outlives a change of user", async () => {
  await Forms.load();
  localStorage.setItem("Forms-other", JSON.stringify({ id: "other", title: "Made elsewhere" }));
  await clearIdbStores();
  expect(localStorage.getItem("Forms-other")).toContain("Made elsewhere");
});
