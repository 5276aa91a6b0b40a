/*
 * Checks templates on the device: the schema and keys that they derive, what the embedded layer is
 * told of them, and how they are sent. The layer's service and the global fetch are replaced by
 * functions that note their calls, and the tests compare these notes in order.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { TemplateSummary } from "../../core/embedding/EmbeddedLayer";
import { ZaduVoz } from "../../core/embedding/ZaduVoz";
import { Lists } from "../lists/Lists";
import { Template } from "./Template";
import { TemplateIO } from "./TemplateIO";
import { Templates } from "./Templates";

// Puts back the real fetch and the spied method, so that no test runs with the replacements of
// another.
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test("the data schema takes the fields of the lists that components offer", () => {
  Lists.loadData([{ id: "1", listId: "countries", customFields: [{ name: "region", type: "string" }] }]);
  const template = new Template({
    pages: [
      {
        xtype: "page",
        items: [{ xtype: "combo", itemId: "_1", key: "a", keyName: "Country", saveCustomFields: true }],
      },
    ],
    lists: [{ key: "_1", listId: "countries", type: "user" }],
  });
  // The combo finds its list through its itemId: _1 leads to the binding, and this to the listId
  // countries. The custom field region then gets the key a-region and the name Country-region.
  template.updateProperties();
  expect(template.keyMap.map(({ key }) => key)).toContain("a-region");
  expect(template.translateFormulaKeyToName("{a-region}")).toBe("{Country-region}");
  expect(template.findPageComponents(template.pages, "a-display").size).toBe(1);
});

test("automatic keys count up", () => {
  const template = new Template();
  // The array is filled from left to right: two calls take a and b, and nextKey then holds c.
  expect([template.getNextAutoKey(), template.getNextAutoKey(), template.nextKey]).toEqual(["a", "b", "c"]);
});

test("the embedded layer hears of the templates, and of changes once the server knows them", async () => {
  const heard: unknown[] = [];
  const note = (name: string) => (summary: TemplateSummary) => heard.push([name, summary.name]);
  const service = {
    setTemplates: (summaries: TemplateSummary[]) => heard.push(summaries),
    setIsTemplatesCollectionLoaded: (isLoaded: boolean) => heard.push(isLoaded),
    addTemplate: note("add"),
    updateTemplate: note("update"),
    removeTemplate: note("remove"),
  };
  vi.spyOn(ZaduVoz, "getAppService").mockResolvedValue({ getTemplateService: () => service } as never);

  Templates.loadData([{ id: "1", templateId: "t1", name: "Audit", pages: [] }]);
  const template = new Template({ name: "New" });
  Templates.add(template);
  // This change isn't heard of, as the template has no templateId yet.
  template.name = "Newer";
  await vi.waitFor(() => expect(heard.length).toBe(3));
  template.set({ templateId: "t2", name: "Sent" });
  await vi.waitFor(() => expect(heard.length).toBe(4));
  Templates.remove(template);
  await vi.waitFor(() => expect(heard.length).toBe(5));
  expect(heard).toEqual([
    [{ id: "1", templateId: "t1", name: "Audit" }],
    true,
    ["add", "New"],
    ["update", "Sent"],
    ["remove", "Sent"],
  ]);
});

test("a template is created, then replaced with all its fields, and never sends what only the server says", async () => {
  const requests: [method: string, url: string, body: Record<string, unknown>][] = [];
  // The slash in the answered id has to be encoded, or it would split the path: t/1 becomes t%2F1.
  vi.stubGlobal("fetch", async (url: string, { method = "", body }: RequestInit) => {
    requests.push([method, url.replace(/\?.*/, ""), JSON.parse(String(body))]);
    return Response.json({ templateId: "t/1", lockedBy: "me", name: "Audit" });
  });
  const template = new TemplateIO({ name: "Audit" });
  // Without a templateId this is a POST. The answer brings one, which turns the same call below
  // into a PUT.
  await template.send("copy");
  await template.send("copy");
  expect(requests.map(([method, url]) => `${method} ${new URL(url).pathname}`)).toEqual([
    "POST /api/template/",
    "PUT /api/template/t%2F1",
  ]);
  expect(template.lockedBy).toBe("me");
  const { body } = { body: requests[1][2] };
  expect(body).toMatchObject({ name: "Audit", published: false, pages: [] });
  expect(Object.keys(body)).not.toEqual(expect.arrayContaining(["templateId"]));
  // It is derived from the group, so it isn't part of what is sent.
  expect(body).not.toHaveProperty("groupDefault");
});
