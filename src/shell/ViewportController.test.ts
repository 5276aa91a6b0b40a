/*
 * Checks what a start, a sign-in, a sign-out or a change of user does to the stores and screens of
 * a device. The stores are real and get one list, template, document and role before each test,
 * while syncing, renewing and alerts are replaced by spies and time moves only by hand. A test
 * typically puts a user into storedUser, starts, replaces that user, signs in again by event or
 * direct call, and counts what is left. Stores, spies and the viewport variable are shared, so
 * each test relies on the set-up having cleared them.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../base/dates/clock";
import { separators } from "../base/numbers/numberFormat";
import { deviceOwner } from "../base/page/deviceOwner";
import { viewState } from "../base/page/viewState";
import { app } from "../core/app";
import type { AppService } from "../core/embedding/EmbeddedLayer";
import { ZaduVoz } from "../core/embedding/ZaduVoz";
import { Account } from "../core/session/Account";
import { storedUser } from "../core/session/storedUser";
import { Config } from "../core/settings/Config";
import { Info } from "../core/settings/Info";
import { layer, loadLayerStandIn } from "../core/testing/loadLayerStandIn";
import { createForm } from "../data/documents/createForm";
import { Form } from "../data/documents/Form";
import { FormService } from "../data/documents/FormService";
import { Forms } from "../data/documents/Forms";
import { uploadForms } from "../data/documents/uploadForms";
import { FileService } from "../data/files/FileService";
import { List } from "../data/lists/List";
import { Lists } from "../data/lists/Lists";
import { ResourceService } from "../data/resources/ResourceService";
import { Roles } from "../data/roles/Roles";
import { Template } from "../data/templates/Template";
import { Templates } from "../data/templates/Templates";
import { ViewController, view } from "../ui/screens";
import type { Screens } from "../ui/screens/directory";
import { showWindow } from "../ui/screens/openWindows";
import { UI } from "../ui/UI";
import { ViewportController } from "./ViewportController";

const sync = vi.spyOn(ResourceService, "sync").mockResolvedValue();
const renew = vi.spyOn(Account, "renew").mockResolvedValue();
const alert = vi.spyOn(UI, "alert").mockResolvedValue();
const clock = new ManualClock();
/**
 * The session lasts one second of the manual clock, which stands still unless a test advances it.
 * Tests spread this object and change single fields to get a colleague, another company or a
 * signed-out user.
 */
const user = {
  userId: "U1",
  name: "Kim",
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
  for (const store of [Lists, Templates, Forms]) {
    store.reset();
    await store.storage?.clear?.(); // before the local storage, which it would be brought back to
  }
  localStorage.clear();
  // Made of the ids in user, with the last part empty where other tests put a partner, as in
  // "U1,T1,P1". A start with user therefore finds its own device and keeps the records added
  // below.
  deviceOwner.changeTo("U1,T1,");
  Lists.add(new List({ name: "Colours" }));
  Templates.add(new Template({ name: "Inspection" }));
  Forms.add(new Form({ title: "Unsent" }));
  Roles.loadData([{ roleId: "R1" }]);
  // Comes last so that calls made by the set-up aren't counted. Only the calls are forgotten; the
  // spies keep their resolved values.
  vi.clearAllMocks();
});

vi.stubGlobal("navigator", { onLine: true });
// No page is drawn in these tests: a title is all that document offers here.
vi.stubGlobal("document", { title: "" });

let viewport: ViewportController;
afterEach(() => viewport.end());

async function start(): Promise<void> {
  // Assigned before init is awaited, so that a test and afterEach can reach the controller even
  // when init rejects.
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
  expect([Lists, Templates, Forms, Roles].map((store) => store.records.length)).toEqual([1, 1, 1, 1]);
});

test("a page that is loaded anew asks for templates and settings; those count once no document is being filled in", async () => {
  storedUser.replace(user);
  await start();
  await vi.waitFor(() => expect([sync, renew].map((asked) => asked.mock.calls.length)).toEqual([1, 1]));
  // Leaves the viewport without content, which is the state in which new settings have to wait.
  viewport.clear(); // a document comes
  storedUser.replace({ ...user, decimalSeparator: "." });
  app.fire("usersettingschange");
  // Waits until no update of the user is under way. Otherwise the separator below might be
  // unchanged merely because the event had not been dealt with yet.
  await vi.waitFor(() => expect(viewport.model.userUpdates).toBe(0));
  expect(separators.decimal).toBe(",");
  viewport.showPortal();
  await vi.waitFor(() => expect(separators.decimal).toBe("."));
});

test("another user finds nothing of the one before", async () => {
  storedUser.replace(user);
  await start();
  app.fire("login");
  await vi.waitFor(() => expect(layer.setUser).toHaveBeenCalledTimes(2));
  expect(Roles.records).toHaveLength(1);

  storedUser.replace({ ...user, tenantId: "T2" });
  app.fire("login");
  await vi.waitFor(() => expect(layer.setUser).toHaveBeenCalledTimes(3));
  expect(Roles).toMatchObject({ isLoaded: false, records: [] });
  // Counted over the whole test: neither the start nor the second sign-in of the same user may
  // have reset the layer's store.
  expect(layer.resetStore).toHaveBeenCalledOnce();
});

test("unsent work waits unseen for its own account; copies and the state of views go", async () => {
  const signIn = (as: object) => {
    storedUser.replace({ ...user, ...as });
    return viewport.updateUserState(true);
  };
  const shown = () => [Lists, Templates, Forms].map((store) => store.records.length);
  storedUser.replace(user);
  await start();
  Templates.records[0].set({ dirty: true });
  viewState.save("search", "secret");
  // Written straight into the storage, past the store. Together with the document of the set-up it
  // makes the two that the alert counts for Kim.
  localStorage.setItem("Forms-old", JSON.stringify({ id: "old", title: "Unsent" })); // names no owner

  await signIn({ userId: "U2" });
  expect([shown(), viewState.load("search")]).toEqual([[0, 0, 0], undefined]);
  expect(alert).toHaveBeenCalledWith(
    "Documents In Progress",
    expect.stringContaining("2 unsent documents for Kim"),
  );
  Forms.add(new Form({ title: "Of the colleague" }));
  await signIn({});
  // Kim is back: the list was a copy and is gone, the changed template was kept, and both of Kim's
  // documents are shown. The colleague's document is out of sight, or there would be three.
  expect([shown(), Forms.records[0].title]).toEqual([[0, 1, 2], "Unsent"]);
});

test("each sign-in asks for each document that was begun signed out, until its author says so", async () => {
  const confirm = vi.spyOn(UI, "confirm");
  /** Signs in, and says which documents are the user's. Returns the titles that were asked for, and those that are shown. */
  const signIn = async (as: object, own = "") => {
    // The check for an empty own is needed because every string includes the empty one, which
    // would claim each document. The reset also drops earlier questions, so each sign-in reports
    // only its own.
    confirm.mockReset().mockImplementation(async (_, question) => own !== "" && question.includes(own));
    storedUser.replace({ ...user, ...as });
    await viewport.onLogin();
    const asked = confirm.mock.calls.map(([, question]) => question.split("<br>")[1]);
    return [asked.sort(), Forms.records.map(({ title }) => title).sort()];
  };
  await Forms.erase(Forms.records[0]);
  storedUser.replace({ ...user, hasLeft: true, timeout: 0 });
  // Without this mark nobody would be asked, as the next test shows.
  deviceOwner.noteShared();
  await start();
  Forms.add(new Form({ title: "Before" }));
  Forms.add(new Form({ title: "One", templateId: "none", begunAs: user }));
  Forms.add(new Form({ title: "Two", templateId: "none", begunAs: user }));

  // Kim is asked for both documents begun signed out and claims neither, so only "Before" is
  // shown. It has no begunAs and counts as the account's own.
  expect(await signIn({})).toEqual([["One", "Two"], ["Before"]]);
  expect(await signIn({ userId: "U9", tenantId: "T9" })).toEqual([[], []]);
  // A user of another company was asked nothing above. U2 is of the same company, is asked for
  // both and takes "Two", so U3 is then asked for "One" alone, and U2 later finds "Two" without a
  // question.
  expect(await signIn({ userId: "U2" }, "Two")).toEqual([["One", "Two"], ["Two"]]);
  expect(await signIn({ userId: "U3" }, "One")).toEqual([["One"], ["One"]]);
  expect(await signIn({ userId: "U2" })).toEqual([[], ["Two"]]);
  // U4 names Kim's id among the former ones, and so is asked for the document that Kim's account
  // had kept.
  expect(await signIn({ userId: "U4", formerIds: [user.userId] }, "Before")).toEqual([
    ["Before"],
    ["Before"],
  ]);
});

test("who is alone on a device isn't asked, nor who signs in with a document open", async () => {
  const confirm = vi.spyOn(UI, "confirm").mockResolvedValue(false);
  const signInAgain = async () => {
    Forms.records[0].set({ begunAs: user });
    await viewport.onLogin();
    // The questions add up over the test, since the spy isn't reset in between; the second number
    // is the documents shown now.
    return [confirm.mock.calls.length, Forms.records.length];
  };
  storedUser.replace(user);
  await start();
  expect(await signInAgain()).toEqual([0, 1]);
  deviceOwner.noteShared();
  const [form] = Forms.records;
  viewport.show("vexo-formpanel", { form } as Screens["vexo-formpanel"]["inputs"]);
  expect(await signInAgain()).toEqual([0, 1]);
  viewport.showPortal();
  // Shared device and no open document: now the question comes, and the answer false takes the
  // document out of sight.
  expect(await signInAgain()).toEqual([1, 0]);
});

// The numbers are the pause in milliseconds before the sign-in and the questions expected. After
// 60_000 from the open document even U2 isn't asked; from a list, or after 300_000, the question
// comes, in the last row for Kim too.
test.each([
  ["at once", "U2", "the open document", 60_000, 0],
  ["at once", "U2", "a list", 60_000, 1],
  ["much later", "U2", "the open document", 300_000, 1],
  ["much later", "U1", "the open document", 300_000, 1],
])(
  "who signs in %s (%s) after a submission from %s is asked only if it can be a colleague's",
  async (_, userId, place, pause, asked) => {
    const confirm = vi.spyOn(UI, "confirm").mockReset().mockResolvedValue(true);
    const upload = vi.spyOn(FormService, "upload").mockResolvedValue([]);
    storedUser.replace({ ...user, hasLeft: true, timeout: 0 });
    await start();
    const [form] = Forms.records;
    form.set({ begunAs: user });
    deviceOwner.noteShared();
    vi.spyOn(Account, "ensureLogin").mockImplementationOnce(async () => {
      await clock.advance(pause);
      // Counted from the advanced clock: the timeout in user is one second after the beginning and
      // has run out by now.
      storedUser.replace({ ...user, userId, timeout: clock.now() + 1000 });
      if (userId !== user.userId) throw undefined;
    });
    await expect(uploadForms([form], undefined, place !== "a list")).rejects.toBeUndefined();
    await viewport.onLogin();
    expect(confirm).toHaveBeenCalledTimes(asked);
    // The document has reached upload by now, although uploadForms itself was rejected.
    expect(upload).toHaveBeenCalledWith([expect.objectContaining({ id: form.id })], expect.anything());
  },
);

test("what a template has filled in of the last user is the next one's, whose document it becomes", async () => {
  const signedOut = { ...user, email: "kim@vexo.example", hasLeft: true, timeout: 0 };
  storedUser.replace(signedOut);
  await start();
  const row = { name: null, type: "string", indexed: false, isProtectedData: false, export: true };
  // One field filled with the user after a prefix, one in repeated rows with the real name, and
  // one that is never filled in by itself.
  const keyMap = [
    { ...row, key: "by", properties: { autofill: "user", autofillPrefix: "By " } },
    { ...row, key: "seen.name", properties: { autofill: "userrealname" } },
    { ...row, key: "supplier", properties: {} },
  ];
  const template = new Template({ templateId: "T", keyMap, titleTpl: "{supplier}: {seen.name}" });
  Templates.add(template);
  const form = createForm(template);
  form.set({ title: "Kim: Kim" });
  form.setValue("by", "By Kim <kim@vexo.example>");
  form.setValue("seen.0.name", "Kim");
  form.setValue("seen.1.name", "Robin");
  form.setValue("supplier", "Kim");
  vi.spyOn(UI, "confirm").mockResolvedValue(true);
  storedUser.replace({ ...user, userId: "U2", name: "Alex", email: "alex@vexo.example" });
  await viewport.onLogin();
  const [{ data, title }] = Forms.records;
  // Only what was filled in with Kim's data changes. "Robin" stands in such a field but isn't
  // Kim's name, and the supplier is called Kim but was typed, so both stay. The title is built
  // anew from the supplier and the first row, giving "Kim: Alex".
  expect(data.map(({ v }) => v)).toEqual(["By Alex <alex@vexo.example>", "Alex", "Robin", "Kim"]);
  expect(title).toBe("Kim: Alex");
});

test("who was deleted and added again is asked about the own work, and not sent back to the former account", async () => {
  storedUser.replace(user);
  await start();
  Templates.records[0].set({ templateId: "T", name: "Changed", dirty: true });
  const confirm = vi.spyOn(UI, "confirm").mockResolvedValue(true);
  storedUser.replace({ ...user, userId: "U2", formerIds: [user.userId] });
  await viewport.onLogin();
  expect([confirm.mock.calls.length, Forms.records.length, alert.mock.calls]).toEqual([1, 1, []]);
  // Loads the templates again, to show that the change is kept in the storage and not just in
  // memory.
  expect((await Templates.load()).map(({ name }) => name)).toEqual(["Changed"]);
});

test("who comes back still has the template of an unsent document", async () => {
  storedUser.replace(user);
  await start();
  // This template isn't dirty, so only the document that names the same templateId can keep it
  // while U2 is signed in.
  Templates.records[0].set({ templateId: "T" });
  Forms.records[0].set({ templateId: "T" });
  for (const userId of ["U2", "U1"]) {
    storedUser.replace({ ...user, userId });
    await viewport.updateUserState(true);
  }
  expect(Templates.records).toMatchObject([{ templateId: "T" }]);
});

test("each sign-in tells the way to what was begun with a partner, and brings it over once the partner is gone", async () => {
  const signIn = (partners: object[]) => {
    storedUser.replace({ ...user, tenants: [{ tenantId: "T1", name: "Ours" }], partners });
    return viewport.onLogin();
  };
  storedUser.replace(user);
  await start();
  // One document held for Kim and one for a colleague, both with partner P1. Only Kim's may come
  // over later.
  for (const heldFor of ["U1,T1,P1", "U2,T1,P1"])
    localStorage.setItem(`Forms-${heldFor}`, JSON.stringify({ id: heldFor, heldFor }));
  Templates.add(new Template({ heldFor: "U1,T2,", dirty: true }));

  await signIn([{ tenantId: "P1", name: "<Theirs>" }]);
  // Names go into the message as HTML, so the brackets must arrive escaped. T2 isn't among the
  // user's tenants and has no name to show, hence "another company".
  const told = expect.stringMatching(
    /for:<br>Ours, with the partner &lt;Theirs&gt;<br>another company, without/,
  );
  expect([alert.mock.calls, Forms.records.length]).toEqual([[["Work In Progress", told]], 1]);
  await signIn([]);
  // With the partner gone, Kim's held document joins that of the set-up, which makes two. The
  // colleague's stays behind, and the message has no more to say of "Ours".
  expect([alert.mock.lastCall?.[1], Forms.records.length]).toEqual([expect.not.stringContaining("Ours"), 2]);
  expect(await Forms.load()).toHaveLength(2);
});

test("a wrong password after a retyped address leaves the open screen its template", async () => {
  storedUser.replace(user);
  // An unsent document would by itself keep the template on a device without a user, and the test
  // would prove nothing about the open screen.
  await Forms.erase(Forms.records[0]);
  await start();
  storedUser.replace({});
  await viewport.updateUserState(false);
  storedUser.replace(user);
  await viewport.updateUserState(true);
  expect(Templates.records).toHaveLength(1);
});

test("a device without a user is emptied, but for what the server can't give back and what its documents need", async () => {
  Templates.records[0].set({ dirty: true });
  await start();
  // Nobody is signed in, yet the one unsent document holds everything in place. Once it is erased
  // below, only the changed template is left.
  expect([Lists, Templates, Forms].map((store) => store.records.length)).toEqual([1, 1, 1]);
  // The next start puts a new controller into the shared variable, and afterEach ends only that
  // one.
  viewport.end();
  await Forms.erase(Forms.records[0]);
  await start();
  expect([Lists, Templates, Forms].map((store) => store.records.length)).toEqual([0, 1, 0]);
  expect(Lists.isLoaded).toBe(true);
});

test("the files of what is emptied go with it", async () => {
  const storeId = await FileService.save(null, new Blob(["x"]));
  Templates.records[0].set({ files: [{ key: "_1", storeId }] });
  await Forms.erase(Forms.records[0]);
  await start();
  // The start doesn't wait for files to be removed, so the check is repeated until the file is
  // gone.
  await vi.waitFor(async () => expect(await FileService.exists(storeId)).toBe(false));
});

test("a colleague's sign-in leaves the pictures of a template that waits, also where an uploaded one has the same", async () => {
  const storeId = await FileService.save(null, new Blob(["x"]));
  const files = [{ key: "_1", storeId }];
  await Forms.erase(Forms.records[0]);
  Templates.records[0].set({ files });
  // Shares its file with the template of the set-up. That one goes when U2 signs in, while this
  // one waits for Kim and still needs the picture.
  Templates.add(new Template({ name: "Copy", files, dirty: true }));
  storedUser.replace(user);
  await start();
  const remove = vi.spyOn(FileService, "remove");
  storedUser.replace({ ...user, userId: "U2" });
  await viewport.updateUserState(true);
  // Lets every removal that was begun finish first; otherwise the file might be found only because
  // it was looked for too early.
  await Promise.all(remove.mock.results.map(({ value }) => value));
  expect(await FileService.exists(storeId)).toBe(true);
});

test("a sign-in that ends while Vexo starts is heard", async () => {
  // Makes the start load the lists again, so that the sign-in falls into the time it waits.
  Lists.reset();
  const started = start();
  storedUser.replace(user);
  app.fire("login");
  await started;
  expect(viewport.model.userIsLoggedIn).toBe(true);
  // Once for the start without a user and once for the sign-in, while the templates are asked for
  // only once.
  expect(layer.setUser).toHaveBeenCalledTimes(2);
  expect(sync).toHaveBeenCalledOnce();
});

test("the portal doesn't wait for the embedded layer, which is told of the user when it comes", async () => {
  const layerService = await ZaduVoz.getAppService();
  let arrive = (_: AppService) => {};
  const waits = vi
    .spyOn(ZaduVoz, "getAppService")
    .mockReturnValue(new Promise((resolve) => (arrive = resolve)));
  ZaduVoz.isLoaded = false;
  storedUser.replace(user);
  await start();
  expect([viewport.content?.alias, layer.setUser.mock.calls]).toEqual(["portal", []]);
  arrive(layerService);
  await vi.waitFor(() => expect(layer.setUser).toHaveBeenCalledOnce());
  waits.mockRestore();
  ZaduVoz.isLoaded = true;
});

test("a start that can't read the device says so", async () => {
  Lists.reset();
  // Rejects only once, so later tests can load the lists again. The reset above is needed because
  // lists already loaded wouldn't be read.
  vi.spyOn(Lists, "load").mockRejectedValueOnce(undefined);
  await expect(start()).rejects.toBeUndefined();
  expect(viewport).toMatchObject({ hasFailed: true, content: undefined });
});

test.each([
  ["somebody else signs in", { tenantId: "T2" }],
  ["the user signs out", { hasLeft: true, timeout: 0 }],
])("screens outlast a session that runs out, and end when %s", async (_, change) => {
  storedUser.replace(user);
  await start();
  class AnyWindow extends ViewController {}
  const window = new AnyWindow(undefined, viewport);
  void showWindow(
    view(AnyWindow, () => null),
    window,
  );
  viewport.show("formdesigner", { template: Templates.records[0] });
  await viewport.updateUserState(false);
  await viewport.updateUserState(true);
  // The session ran out and the same user came back: the window and the designer are both still
  // there.
  expect([window.ended.aborted, viewport.content?.alias]).toEqual([false, "formdesigner"]);
  storedUser.replace({ ...user, ...change });
  // Signing out passes false, just as the lapse above did; what ends the screens this time is
  // hasLeft in the stored user.
  await viewport.updateUserState(!("hasLeft" in change));
  expect([window.ended.aborted, viewport.content?.alias]).toEqual([true, "portal"]);
});
