/*
 * Runs the actions of a document list against a portal whose server is played by the test.
 * Requests are looked up by their line, such as `GET form/…`, and then answered or dropped by
 * hand, while the clock is moved explicitly. `asked` gathers the requests, so its length shows
 * whether an action sent one more. The dialogs that would wait for a user are replaced by spies.
 */
import { expect, test, vi } from "vitest";
import { Const } from "../../base/reference/Const";
import { Form } from "../../data/documents/Form";
import { FormService } from "../../data/documents/FormService";
import { Forms } from "../../data/documents/Forms";
import { FormIO } from "../../data/remoteForms/FormIO";
import { Templates } from "../../data/templates/Templates";
import { UI } from "../../ui/UI";
import { id, setUpPortal } from "../testing/setUpPortal";

function withActions() {
  const around = setUpPortal();
  const { browser } = around.open();
  const alert = vi.spyOn(UI, "alert").mockResolvedValue();
  Templates.loadData([{ id: "t", templateId: "t" }]);
  return { ...around, browser, alert, actions: browser.list.actions };
}

const listed = (values = {}) => new FormIO({ formId: id(1), templateId: "t", ...values });

test("a paste that fails gives back only the copy that it has taken itself", async () => {
  const { actions, browser, last, asked, clock } = withActions();
  // No template "gone" is loaded, so the download succeeds but filling the copy fails.
  vi.spyOn(FormService, "getView").mockResolvedValue(new Form({ templateId: "gone" }));
  actions.populateFrom(listed({ formId: id(2) }));
  const pasted = actions.populateTo(listed(), id(2));
  await clock.advance(100);
  await vi.waitFor(async () => (await last(`GET form/${id(1)}/`)).answer({ formId: id(1), templateId: "t" }));
  // Giving the copy back releases the lock that the download took on the server.
  await vi.waitFor(async () => (await last(`DELETE form/${id(1)}/lock`)).answer({}));
  await pasted;
  expect([Forms.records, browser.model.populateSourceForm]).toEqual([[], undefined]);

  // This copy was on the device before the paste, with changes. It has to stay, and the count of 2
  // below is still the `GET` and `DELETE` of the first paste.
  const own = new Form({ formId: id(1), dirty: true });
  Forms.add(own);
  const refused = actions.populateTo(listed(), id(2));
  await clock.advance(100);
  await refused;
  expect([Forms.records, asked.length]).toEqual([[own], 2]);
});

test("a paste whose photos meet a lost line waits for it", async () => {
  const { actions, last, asked, clock } = withActions();
  const paste = { targetId: "1", templateId: "t", action: Const.MERGE_ACTION_POPULATE, mapAllKeys: true };
  Templates.loadData([{ id: "t", templateId: "t", keyMap: [{ key: "photo" }], mergeTemplates: [paste] }]);
  const files = [{ key: "photo", fileId: id(3) }];
  vi.spyOn(FormService, "getView").mockResolvedValue(new Form({ templateId: "t", files }));
  // Not awaited, because the paste can't finish while its photo request keeps being dropped.
  void actions.populateTo(listed(), id(2));
  await clock.advance(100);
  await vi.waitFor(async () => (await last(`GET form/${id(1)}/`)).answer({ formId: id(1), templateId: "t" }));
  // Each round expects exactly one more request than the last, then drops it. So the paste neither
  // gives up nor sends several attempts at once.
  for (let tries = 1; tries < 10; tries++) {
    const photos = () => asked.filter(({ line }) => line === `GET file/${id(3)}/`);
    await vi.waitFor(() => expect(photos()).toHaveLength(tries));
    await photos()[tries - 1].drop();
    await clock.advance(1000);
  }
});

test("unlocking names the holder first, and leaves a downloaded document alone", async () => {
  const { actions, last, alert, asked, clock } = withActions();
  const confirm = vi.spyOn(UI, "confirm").mockResolvedValue(false);
  const refused = actions.unlockForm(listed({ lockedBy: "u" }));
  await clock.advance(100);
  await (await last("GET userinfo/u")).answer("Minh <m@x.example>");
  await refused;
  // The angle brackets of the address must arrive escaped, since the question is shown as markup.
  expect(confirm.mock.lastCall?.[1]).toContain("<b>Minh &lt;m@x.example&gt;</b>");

  // With the user's own lock no question is asked. The spy would still refuse, and the `DELETE`
  // would never be sent.
  void actions.unlockForm(listed({ lockedBy: "me" }));
  await last(`DELETE form/${id(1)}/lock`);
  Forms.add(new Form({ formId: id(1) }));
  await actions.unlockForm(listed({ lockedBy: "me" }));
  // The copy on the device is checked before the lock's holder, so the count stays at 2: one
  // `userinfo` and one `DELETE`.
  expect([alert.mock.lastCall?.[0], asked.length]).toEqual(["Document has been downloaded", 2]);
});

test("a link that the clipboard refuses is shown", async () => {
  const { actions, alert, notices } = withActions();
  vi.stubGlobal("location", { origin: "https://vexo.example" });
  vi.stubGlobal("navigator", { clipboard: { writeText: () => Promise.reject(new Error("denied")) } });
  await actions.copyFormUrl(listed());
  expect(alert.mock.lastCall?.[1]).toContain(`https://vexo.example?form=${id(1)}`);
  // The notice of a copied link must not appear when the clipboard has refused it.
  expect(notices).not.toHaveBeenCalled();
});
