import { expect, test } from "vitest";
import { Role } from "../../data/roles/Role";
import { combinedLevel } from "./rights";

test.each([
  [["Ownerless", "", "Own"], "Own & Ownerless"],
  [["Permit", "Own"], "Own"],
  [["Own", "Permit"], "Own"],
  [["Own", "Ownerless", "All"], "All"],
  [["", "Permit", ""], "Permit"],
  [[], ""],
])("roles at %j give %j; one for some templates gives nothing", (levels, combined) => {
  const roles = [new Role({ view: "All", templateIds: ["t"] }), ...levels.map((view) => new Role({ view }))];
  expect(combinedLevel(roles, "view")).toBe(combined);
});
