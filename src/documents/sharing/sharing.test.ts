/*
 * Drives the batch and the single-document sharing controllers against a test server, and checks
 * what they report, what they send and what the documents hold afterwards. A test makes its
 * documents on the server, waits for a controller to load, acts on it as a user would, then reads
 * its state, the request log or the alert. Refusals are ordered from the server for chosen paths
 * just before the step that should meet them. The tests share the server, the template id and the
 * loaded template, whose `isMultiPartnerSharing` decides between one partner and several, so a
 * test that needs another mode loads the template anew.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { FormIO } from "../../data/remoteForms/FormIO";
import { Templates } from "../../data/templates/Templates";
import { connectToServer } from "../../data/testing/connectToServer";
import { Progress } from "../../ui/boxes/Progress";
import type { AnyController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { BatchSharingController } from "./BatchSharingController";
import { SharingController } from "./SharingController";

// Nobody is there to answer a dialog, so every question of this kind gets a yes at once.
vi.spyOn(UI, "ghostMsg").mockImplementation(() => undefined);
vi.spyOn(UI, "confirm").mockResolvedValue(true);
/**
 * Kept in a variable because the tests read its texts. Its calls add up over the file: the first
 * test can demand exactly one, later ones look at the last.
 */
const alert = vi.spyOn(UI, "alert").mockResolvedValue();
let server: Awaited<ReturnType<typeof connectToServer>>;
let templateId: string;
beforeAll(async () => {
  server = await connectToServer();
  [{ templateId }] = (await server.client.get("form/?search=FO-10244")).json.forms;
  Templates.loadData([{ id: "1", templateId }]);
});
afterAll(() => server.end());

/**
 * The supplier decides whether a batch finds a partner by itself: "LOT" does, "other" leaves the
 * choice open.
 */
async function newForm(title: string, supplier = "LOT"): Promise<FormIO> {
  const { json } = await server.client.post("form/", {
    templateId,
    title,
    data: [{ k: "supplier", v: supplier }],
  });
  return FormIO.load(json.formId);
}

/**
 * Empties the request log once loading is over, so that a test counts only the requests of its own
 * steps. The array itself stays the same, since the server goes on writing to it.
 */
async function loaded<C extends AnyController>(controller: C): Promise<C> {
  await vi.waitUntil(() => !controller.isBusy, 10_000);
  server.requests.length = 0;
  return controller;
}

/**
 * Only marks the partner as added; the caller still has to await `confirmChanges`.
 */
function addFirst(sharing: SharingController): void {
  sharing.selectedPartner = sharing.offered[0].tenantId;
  sharing.addSelectedPartner();
}

test("a batch names what has failed, and an unlinked document forgets its partner", async () => {
  const forms = [await newForm("A"), await newForm("<b>B"), await newForm("C", "other")];
  const batch = await loaded(new BatchSharingController({ forms, templateId }));
  // C has no partner yet, and one such document is enough to make the batch invalid. The next line
  // chooses one by hand.
  expect(batch.isAllFormsValid).toBe(false);
  batch.rows.records[2].set({ targetTenantId: batch.options[0].tenantId });
  // With the answer no, `close` leaves the batch open, so that it can still be shared below. This
  // is the one call that the end of the test counts.
  const confirmDiscard = vi.spyOn(UI, "confirmDiscard").mockResolvedValue(false);
  await batch.close();
  const refusal = { status: 409, body: { title: "Shared with <b> by now." } };
  await server.client.order({ path: `form/${forms[1].formId}/sync/*`, ...refusal });
  await batch.share();
  // Titles and the server's reason are encoded, while the line breaks between them stay markup.
  expect(alert).toHaveBeenCalledExactlyOnceWith(
    "Result",
    "2 documents successfully shared.<br>1 document failed to share.<br>• &lt;b&gt;B: Shared with &lt;b&gt; by now.",
  );

  const again = await loaded(new BatchSharingController({ forms, templateId }));
  // The rows don't stand in the order of `forms`: the refused B comes first, then A, then C. That
  // is why taking back row 1 changes `forms[0]`.
  expect(again.rows.records.map(({ shareState }) => shareState)).toEqual(["notShared", "shared", "shared"]);
  await again.unsync(again.rows.records[1]);
  expect(forms[0]).toMatchObject({ sync: null, editable: true });
  expect(again.rows.records[1].shareState).toBe("notShared");
  await again.close(); // nothing is left to be given up
  expect([again.hidden, confirmDiscard.mock.calls.length]).toEqual([true, 1]);
});

test("a cancel holds back what has not been sent, and what is under way is told truly", async () => {
  const forms = await Promise.all(Array.from({ length: 35 }, (_, index) => newForm(`Order ${index}`)));
  const batch = await loaded(new BatchSharingController({ forms, templateId }));
  // The real progress box still opens; the spy only keeps what it returns, to get at its `cancel`.
  const open = vi.spyOn(Progress, "open");
  const { fetch } = globalThis;
  // Cancels just after the first request has started. The box must be open by then, as its first
  // result is read here. Later requests take the normal way.
  vi.spyOn(globalThis, "fetch").mockImplementationOnce((...request) => {
    queueMicrotask(open.mock.results[0].value.cancel);
    return fetch(...request);
  });
  await batch.share();
  expect(alert).toHaveBeenLastCalledWith(
    "Result",
    "32 documents successfully shared.<br>Cancelled: 3 documents not sent.",
  );
  // Of 35 documents, 32 still arrive and are told as shared, and 35 - 32 = 3 never reach the
  // server.
  expect([server.requests.length, forms.filter(({ sync }) => sync).length]).toEqual([32, 32]);
});

test("the one partner is linked and unlinked, and a pending one can't be changed", async () => {
  const form = await newForm("D");
  const linking = await loaded(new SharingController({ form }));
  addFirst(linking);
  await linking.confirmChanges();
  // Linking ends the controller. Unlinking, further down, does not, so the same one can go on to
  // add a partner.
  expect([form.sync?.name, linking.ended.aborted]).toEqual(["Lotus Garment Works", true]);

  const unlinking = await loaded(new SharingController({ form }));
  unlinking.toggleRemoval(unlinking.listed[0]);
  await unlinking.confirmChanges();
  expect([form.sync, unlinking.canAdd, unlinking.ended.aborted]).toEqual([null, true, false]);

  // a colleague is quicker
  const [{ tenantId }] = unlinking.offered;
  addFirst(unlinking);
  const shared = { sync: { clientId: tenantId, name: "Quicker" }, formId: form.formId };
  // The link is refused, and reading the document again shows the same tenant under another name.
  // Only a list taken from that second answer can say "Quicker".
  await server.client.order([
    { path: `form/${form.formId}/sync/*`, status: 409 },
    { path: `form/${form.formId}`, status: 200, body: shared },
  ]);
  await unlinking.confirmChanges();
  expect(unlinking.listed).toMatchObject([{ tenantId, name: "Quicker" }]);
  unlinking.toggleRemoval(unlinking.listed[0]);
  await unlinking.confirmChanges();

  // Stands in for the window in which a partner is invited, as if the user had filled it in.
  vi.spyOn(unlinking, "open").mockResolvedValue({ shortName: "Invited" } as never);
  await unlinking.invitePartner();
  // A new controller must learn of the invitation from the document. It lists the partner, but
  // neither counts it as a change nor lets another be added beside it.
  const pending = await loaded(new SharingController({ form }));
  expect([pending.listed[0].name, pending.hasUserChanges, pending.canAdd]).toEqual(["Invited", false, false]);
});

test("of several partners, one whose request fails keeps its mark, and a removed one is never shared again", async () => {
  Templates.loadData([{ id: "1", templateId, isMultiPartnerSharing: true }]);
  const form = await newForm("E");
  const adding = await loaded(new SharingController({ form }));
  addFirst(adding);
  // The ordered answer serves one request: the first confirmation fails and keeps the mark, and
  // the second sends the same change with success.
  await server.client.order({ path: "forms/*", status: 503 });
  await adding.confirmChanges();
  expect([adding.listed[0].change, adding.ended.aborted]).toEqual(["new", false]);
  await adding.confirmChanges();
  expect(form.partners).toMatchObject([{ locked: false }]);

  // From now on, its documents go to one partner each.
  Templates.loadData([{ id: "1", templateId }]);
  const removing = await loaded(new SharingController({ form }));
  expect(removing.canAdd).toBe(false);
  const [partner] = removing.listed;
  // Two changes on one partner, of which only the removal may be sent. A request for the lock as
  // well would share the document again.
  partner.toggleLock();
  removing.toggleRemoval(partner);
  await removing.confirmChanges();
  expect(server.requests).toEqual([`DELETE forms/${form.formId}/share/${partner.tenantId}`]);
});

test("among several partners stands the one that a batch has sent the document to, and can be taken out", async () => {
  Templates.loadData([{ id: "1", templateId, isMultiPartnerSharing: true }]);
  const form = await newForm("F");
  const batch = await loaded(new BatchSharingController({ forms: [form], templateId }));
  // The batch links the document as it would to a single partner, yet the controller for several
  // has to list that link and be able to remove it.
  await batch.share();
  const removing = await loaded(new SharingController({ form }));
  expect(removing.listed).toMatchObject([{ name: "Lotus Garment Works", locked: false }]);
  removing.toggleRemoval(removing.listed[0]);
  await removing.confirmChanges();
  expect(removing.ended.aborted).toBe(true);
  // Loaded afresh, so that the server's state is checked and not just the object that the
  // controller has changed.
  expect(await FormIO.load(form.formId ?? "")).toMatchObject({ sync: null, partners: [], editable: true });
});
