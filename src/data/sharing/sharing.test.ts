/*
 * Checks what the sharing records derive from their fields: whether a document can be shared with
 * a partner, whether an access still holds, and what of it goes to the server.
 */
import { afterEach, expect, test } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { loaded } from "../../base/records/records";
import { FormAccessMember } from "./FormAccessMember";
import { FormSharingPartner } from "./FormSharingPartner";

afterEach(() => setClock());

const sync = { clientId: "T2", name: "Partner", locked: false };

// The first obstacle decides: the document in the first row is locked as well, but the permission
// is asked for before the lock.
test.each([
  [{ lockedBy: "U1", sync }, "notPermissible", false],
  [{ permissible: true, lockedBy: "U1", sync }, "locked", false],
  [{ permissible: true, sync: { ...sync, clientId: "" } }, "pending", false],
  [{ permissible: true, sync }, "cannotShare", false],
  [{ permissible: true, sync: { ...sync, canSendToPartner: true } }, "shared", true],
  [{ permissible: true }, "notShared", true],
])("a document with %j is %s", (data, shareState, isValidState) => {
  expect(new FormSharingPartner(data)).toMatchObject({ shareState, isValidState });
});

// The manual clock starts between the two dates. A count of 0 is used up, while null sets no
// limit.
test.each([
  [{}, true],
  [{ endDate: "2025-12-31T00:00:00Z" }, false],
  [{ endDate: "2026-01-02T00:00:00Z", endCount: null }, true],
  [{ endCount: 0 }, false],
])("an access with %j lasts: %s", (data, notExpired) => {
  setClock(new ManualClock());
  expect(loaded(FormAccessMember, data).notExpired).toBe(notExpired);
});

test("the server gets an access without what only the window knows", () => {
  const member = loaded(FormAccessMember, {
    userId: "U1",
    endDate: "2026-01-02T00:00:00Z",
    applyToAll: 1,
  });
  // The generated id and applyToAll stay out.
  expect(member.toGrant()).toEqual({
    userId: "U1",
    view: true,
    edit: false,
    delete: false,
    endDate: "2026-01-02T00:00:00.000Z",
    endCount: null,
  });
});
