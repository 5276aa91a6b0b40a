/*
 * Checks how access to two forms at once is entered, saved and taken back, against a server on
 * which single requests can be made to fail. The forms are loaded once and shared, and open() puts
 * a new controller on them for each test. What a test saves stays in the forms and on the server,
 * so the order of the tests counts: later ones find the two members that the first one grants.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { Account } from "../../core/session/Account";
import { FormIO } from "../../data/remoteForms/FormIO";
import { connectToServer } from "../../data/testing/connectToServer";
import { UI } from "../../ui/UI";
import { AccessController } from "./AccessController";
import type { Grant } from "./grants";

vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
/**
 * Questions are answered with yes unless a test prepares another answer, so no save waits for a
 * user.
 */
const box = vi.spyOn(UI, "messageBox").mockResolvedValue({ button: "yes", text: "" });
let server: Awaited<ReturnType<typeof connectToServer>>;
let forms: FormIO[];
beforeAll(async () => {
  server = await connectToServer();
  const listed: { formId: string }[] = (await server.client.get("form/?search=Orders Spring")).json.forms;
  forms = await Promise.all(listed.map(({ formId }) => FormIO.load(formId)));
});
afterAll(() => server.end());

async function open() {
  const access = new AccessController({ form: forms });
  // Members arrive some time after the constructor has returned; rows can't be edited before.
  await vi.waitUntil(() => access.members.records.length, 10_000);
  const { grid, members } = access;
  // Gives undefined where the grid has no such column, otherwise whether the edit was accepted.
  const change = (row: number, id: string, value: unknown) => {
    const column = grid.columns.find(id);
    return column && grid.editing.change(grid.rows.records[row], column, value);
  };
  // The last row shown is the empty one for a new member, so these are the people who can still be
  // added.
  const eligible = () => members.eligibleFor(members.shown[members.shown.length - 1]);
  return { access, members, change, eligible };
}

test("of four requests two fail: they are named, and only they are sent again", async () => {
  const { access, members, change, eligible } = await open();
  // Rights can't be set in a row that has no user yet, and the attempt doesn't count as a change.
  expect([change(0, "edit", true), members.isModified]).toEqual([false, false]);
  const [first, second] = eligible();
  change(0, "userId", first.userId);
  change(1, "userId", second.userId);
  // Filling both rows has brought up a new empty one at the end.
  expect(members.shown.map(({ userId }) => Boolean(userId))).toEqual([true, true, false]);
  expect(eligible()).not.toContain(first);

  const refusal = { path: `form/${forms[1].formId}/authorizations/*`, status: 503 };
  // One refusal for each of the two new members, both at the second form; the first form accepts
  // them.
  await server.client.order([refusal, refusal]);
  // Takes the place of the error log. At this moment the first form has both members and the
  // second none; the list of requests is emptied so that it holds only the repeated ones, and true
  // asks for the repetition.
  const log = vi.spyOn(access, "open").mockImplementation(async () => {
    expect(forms.map(({ permitted }) => permitted.length)).toEqual([2, 0]);
    server.requests.length = 0;
    return true as never;
  });
  await access.save();

  const failure = { action: "create", title: forms[1].title };
  expect(log).toHaveBeenCalledExactlyOnceWith("vexo-access-errorlog", {
    failures: [first, second].map(({ description }) => ({ ...failure, user: description })),
  });
  expect(server.requests).toEqual(
    forms[1].permitted.map((id) => `PUT form/${forms[1].formId}/authorizations/${id}`),
  );
  expect([forms[1].permitted.length, access.ended.aborted]).toEqual([2, true]);
});

test("a session that ends while access is saved loses nothing of what was entered", async () => {
  const { access, members, change, eligible } = await open();
  change(members.shown.length - 1, "userId", eligible()[0].userId);
  const log = vi.spyOn(access, "open");
  // One rejected login for each form, to match the 401 that each form's request gets below.
  for (const _ of forms) vi.mocked(Account.ensureLogin).mockRejectedValueOnce(undefined);
  vi.mocked(Account.isLoggedIn).mockReturnValueOnce(false);
  const refusal = { method: "PUT", path: "form/*/authorizations/*", status: 401, times: forms.length };
  await server.client.order(refusal);
  await access.save();
  // The controller is still open, the entry is still there, and the error log was not used for a
  // lost session.
  expect([access.ended.aborted, members.isModified, log.mock.calls]).toEqual([false, true, []]);
  members.revert();
});

test("what is taken back after a save that came half way is taken back on the server, too", async () => {
  const { access, members, change, eligible } = await open();
  // Kept from the start: choosing a user adds another empty row, and the last index would then
  // point to that one.
  const row = members.shown.length - 1;
  const { userId } = eligible()[0];
  // Named after what happens in the first save: one form refuses, the other one stores the grant.
  const [refused, done] = forms.map(({ formId }) => `form/${formId}/authorizations/`);
  vi.mocked(Account.ensureLogin).mockRejectedValueOnce(undefined);
  vi.mocked(Account.isLoggedIn).mockReturnValueOnce(false);
  await server.client.order({ method: "PUT", path: `${refused}*`, status: 401 });
  const mayEdit = async () => {
    const { json: grants } = await server.client.get(done);
    return grants.find((grant: Grant) => grant.userId === userId)?.edit;
  };
  change(row, "userId", userId);
  change(row, "edit", true);
  await access.save();
  expect([access.ended.aborted, await mayEdit()]).toEqual([false, true]);
  change(row, "edit", false);
  await access.save();
  // False, not undefined: the grant itself is still there and only its edit right is gone.
  expect([access.ended.aborted, await mayEdit()]).toEqual([true, false]);
  // Removes the third member again, as the next test expects row 2 to be free.
  for (const path of [refused, done]) await server.client.delete(path + userId);
});

test("revoking all asks first, can be reverted, and closing asks only while something would be lost", async () => {
  const { access, members, change, eligible } = await open();
  const discard = vi.spyOn(UI, "confirm").mockResolvedValue(false);
  box.mockResolvedValueOnce({ button: "cancel", text: "" });
  await access.checkAll();
  // The canceled question has left everything granted, and closing is allowed without a question
  // as nothing was modified.
  expect([members.areAllGranted, await access.mayClose()]).toEqual([true, true]);

  change(2, "userId", eligible()[0].userId);
  await access.checkAll();
  expect([members.areAllGranted, members.records.length, await access.mayClose()]).toEqual([false, 3, false]);
  // Once for both calls of mayClose: only the second one had changes to lose, and the refused
  // question kept it from closing.
  expect(discard).toHaveBeenCalledOnce();
  members.revert();
  expect(members.isModified).toBe(false);

  change(0, "applyToAll", true);
  // With the first member's access applied to all, areAllGranted is neither true nor false, and
  // these edits in both rows are refused.
  expect([members.areAllGranted, change(0, "edit", true), change(1, "endDate", new Date())]).toEqual([
    undefined,
    false,
    false,
  ]);
  await access.save();
  const stored = (await server.client.get(`form/${forms[0].formId}`)).json.permitted;
  // Only the second member is left in the list, in the loaded form as well as on the server.
  expect([forms[0].permitted, stored]).toEqual([[members.shown[1].userId], [members.shown[1].userId]]);
});

test("access that a colleague has changed meanwhile keeps that; taken away, it is given again after a question", async () => {
  const { access, members, change } = await open();
  const { userId } = members.shown[0];
  const [kept, gone] = forms.map(({ formId }) => `form/${formId}/authorizations/${userId}`);
  // Sent past the controller after it has loaded its members, so it knows nothing of either
  // change.
  await server.client.put(kept, { view: true, endCount: 3 });
  await server.client.delete(gone);
  change(0, "edit", true);
  const log = vi.spyOn(access, "open").mockResolvedValue(true as never);
  await access.save();
  // Only the deleted grant needs the question; the changed one is saved without.
  expect(log.mock.calls).toMatchObject([["vexo-access-errorlog", { failures: [{ action: "create" }] }]]);
  const grants = await Promise.all(
    forms.map(async ({ formId }) => (await server.client.get(`form/${formId}/authorizations`)).json),
  );
  // The limit of 3 outlives the save beside the new edit right, while the grant that is made anew
  // starts without a limit.
  expect(grants.map((all) => all.find((grant: { userId: string }) => grant.userId === userId))).toMatchObject(
    [
      { edit: true, endCount: 3 },
      { edit: true, endCount: null },
    ],
  );
});

test("what is given up after a lost answer is taken back on the server, too", async () => {
  const { access, members, change, eligible } = await open();
  const paths = forms.map(({ formId }) => `form/${formId}/authorizations`);
  const stored = () => Promise.all(paths.map(async (path) => (await server.client.get(path)).json));
  const before = await stored();
  change(0, "edit", false);
  change(members.shown.length - 1, "userId", eligible()[0].userId);
  // The server carries the requests out but the answers get lost. Four are two changes, one edited
  // and one added member, at two forms each.
  await server.client.order({ path: "form/*/authorizations/*", method: "PUT", drop: "answer", times: 4 });
  // The changes have reached the server when the log opens; undefined gives up, where true would
  // send them again.
  vi.spyOn(access, "open").mockImplementation(async () => {
    expect(await stored()).not.toEqual(before);
    return undefined as never;
  });
  await access.save();
  // Polled, since the server may be back at its old state only some time after save has returned.
  await expect.poll(stored).toEqual(before);
});
