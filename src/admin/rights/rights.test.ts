/*
 * Checks how the levels of several roles add up to one, and that only saved levels count.
 */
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
  // The first role would turn each result into "All" if its limit to one template were ignored.
  const roles = [new Role({ view: "All", templateIds: ["t"] }), ...levels.map((view) => new Role({ view }))];
  expect(combinedLevel(roles, "view")).toBe(combined);
});

test("a role still gives its former level while the server lacks the new one", () => {
  const role = new Role({ view: "All" });
  // The edit changes the role here but not its saved value, which follows only with the commit.
  role.set({ view: "Own" }, "edit");
  expect(combinedLevel([role], "view")).toBe("All");
  role.commit();
  expect(combinedLevel([role], "view")).toBe("Own");
});
