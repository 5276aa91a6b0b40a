import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { app } from "../core/app";
import { Form } from "../data/documents/Form";
import { Forms } from "../data/documents/Forms";
import type { MergeResult } from "../data/documents/mergeForms";
import { FormsRemote } from "../data/remoteForms/FormsRemote";
import { Template } from "../data/templates/Template";
import { type AnyController, ViewController } from "../ui/screens";
import { PortalController, type PortalInputs } from "./PortalController";

class Viewport extends ViewController {
  override readonly model = { userIsLoggedIn: true, isMobileDevice: false, isSmallScreen: false };
}

const load = vi.spyOn(FormsRemote, "load").mockImplementation(async () => {
  FormsRemote.loadData(["f1", "f2"].map((formId) => ({ formId })));
  return FormsRemote.records;
});
const opened = vi.fn();
let viewport: Viewport;

beforeEach(() => {
  viewport = new Viewport(undefined);
  app.on("opensavedform", opened, viewport.ended);
});
afterEach(() => {
  viewport.end();
  vi.clearAllMocks();
});

const show = (inputs: PortalInputs = {}) => new PortalController(inputs, viewport as AnyController);
const made = (result: Partial<MergeResult>) => ({ mergeResult: result as MergeResult });
const forms = [new Form({ formId: "f1" }), new Form({ formId: "f2" })];

test("the document that was just sent is marked in its list", async () => {
  const portal = show({ focusedForm: new Form({ formId: "f2" }) });
  await vi.waitFor(() => expect(portal.server.selection.records).toEqual([FormsRemote.find("f2")]));
});

test("new documents are shown where they are", async () => {
  const onServer = show(made({ createRemote: true, forms }));
  const params = expect.objectContaining({ form: ["f1", "f2"] });
  expect([onServer.tab, load.mock.lastCall]).toEqual(["server", [{ params }]]);
  onServer.showAll();
  expect(load.mock.lastCall?.[0]?.params?.form).toBeUndefined();
  expect(show(made({ isBatchCreate: true, forms })).tab).toBe("device");
  expect(opened).not.toHaveBeenCalled();
  show(made({ form: forms[0], forms }));
  expect(opened).toHaveBeenCalledExactlyOnceWith(forms[0]);
});

test("who comes back from a document sees the list where it is", () => {
  Forms.add(forms[0]);
  const portal = show();
  portal.create(new Template({ templateId: "t" }), new Event("click") as PointerEvent);
  portal.end();
  expect(show().tab).toBe("device");
  Forms.reset();
  expect(show().tab).toBe("templates");
});

test("a template opens as a new document, with its first values", () => {
  const defaultData = [{ name: "Usual", data: [{ k: "a", v: 1 }] }];
  show().create(new Template({ templateId: "t", defaultData }), new Event("click") as PointerEvent);
  const [form] = opened.mock.lastCall as [Form];
  expect([form.templateId, form.phantom, form.getValue("a")]).toEqual(["t", true, 1]);
});

test("all screens learn how wide the page is", () => {
  const portal = show();
  portal.resized(639);
  expect(viewport.model.isSmallScreen).toBe(true);
  portal.resized(640);
  expect(viewport.model.isSmallScreen).toBe(false);
});
