/*
 * Checks the pure steps between the server's grants and the requests: merging into rows, turning
 * rows into changes, and listing who stays permitted. The rows under test come mostly from
 * mergeGrants itself and go back in with equal grants, so the steps are tried together without a
 * network.
 */
import { expect, test } from "vitest";
import { loaded } from "../../base/records/records";
import { FormAccessMember } from "../../data/sharing/FormAccessMember";
import { changesFor, type Grant, mergeGrants, permittedUsers, withAccess } from "./grants";

/** What the user "u" holds on the documents "0", "1" and so on. */
function held(...grants: (Partial<Grant> | undefined)[]) {
  // The position of an argument becomes the document's id. An undefined one gives a document with
  // no users, which still counts: held({}, undefined) is one grant on two documents, hence
  // "varies".
  return new Map(
    grants.map((grant, index) => [
      String(index),
      new Map<string, Grant>(grant && [["u", { userId: "u", view: true, ...grant }]]),
    ]),
  );
}

const NOON = "2030-01-01T12:00:00Z";

// 19:00 at +07:00 is the same moment as NOON, and 18:00 at +07:00 is an hour earlier, though its
// text sorts later. So ends must be compared as moments, not as strings.
test.each([
  ["alike", held({ edit: true }, { edit: true }), { applyToAll: 1, view: true, edit: true, endDate: null }],
  ["on one only", held({ edit: true }, undefined), { applyToAll: 0, edit: true }],
  ["edit differs", held({ edit: true }, {}), { applyToAll: 0, edit: false }],
  ["view differs", held({}, { view: false }), { applyToAll: 0, view: false }],
  [
    "one moment in two zones",
    held({ endDate: NOON }, { endDate: "2030-01-01T19:00:00+07:00" }),
    { applyToAll: 1 },
  ],
  [
    "the earliest end",
    held({}, { endDate: NOON }, { endDate: "2030-01-01T18:00:00+07:00" }),
    { applyToAll: 0, endDate: "2030-01-01T18:00:00+07:00" },
  ],
  ["unlimited and used up", held({ endCount: null }, { endCount: 0 }), { applyToAll: 0, endCount: 0 }],
  ["unlimited, said or not", held({ endCount: null }, {}), { applyToAll: 1, endCount: null }],
])("merging: %s", (_, grants, row) => {
  // The array must match in length too, so this also proves that one user gives one row.
  expect(mergeGrants(grants)).toMatchObject([row]);
});

// In the second case document "1" has nothing to delete; in the third the tick changes nothing, so
// no request arises.
test.each([
  [held({ view: false }, {}, undefined), true, ["update 0", "update 1", "create 2"]],
  [held({}, undefined), false, ["delete 0"]],
  [held({}, {}), true, []],
])("a tick becomes the requests for each document (%#)", (grants, isGranted, requests) => {
  const member = loaded(FormAccessMember, mergeGrants(grants)[0]);
  member.set(withAccess(isGranted));
  // The empty row is passed along to show that it leads to no request.
  const changes = changesFor([member, new FormAccessMember()], grants);
  expect(changes.map(({ action, formId }) => `${action} ${formId}`)).toEqual(requests);
  expect(changes.every(({ grant }) => !grant || grant.view)).toBe(true);
});

test("deletions go first", () => {
  const revoked = loaded(FormAccessMember, mergeGrants(held({}))[0]);
  revoked.set(withAccess(false));
  // The new user is passed first, so the order of the result comes from changesFor and not from
  // the rows.
  const changes = changesFor([new FormAccessMember({ userId: "new" }), revoked], held({}));
  expect(changes.map(({ action }) => action)).toEqual(["delete", "create"]);
});

test("only those whose access lasts stay permitted", () => {
  const grants = [
    { userId: "new" },
    { userId: "old", endCount: 1 },
    { userId: "used", endCount: 0 },
    { userId: "over", endDate: "2020-01-01T00:00:00Z" },
  ];
  const now = new Map(grants.map((grant) => [grant.userId, grant]));
  // "gone" holds nothing any more, "used" has no edits left and "over" has ended. "old" comes
  // before "new" because it was listed before, although the map has them the other way round.
  expect(permittedUsers(["gone", "old", "used", "over"], now)).toEqual(["old", "new"]);
});
