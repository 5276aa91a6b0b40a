/*
 * Times how stored documents and templates come from the device's storage and from a simulated
 * server. Login is mocked and both collections are loaded once before the tests. Each test then
 * fills or empties the storage itself, so the order of resetting, clearing and loading decides
 * what a run measures. The baselines handle the same kind of texts with nothing but JSON and plain
 * storage calls.
 */
import { afterEach, beforeAll, test, vi } from "vitest";
import { IndexedDB } from "../../src/base/records/database/IndexedDB";
import { IndexedDBStorage } from "../../src/base/records/IndexedDBStorage";
import { Account } from "../../src/core/session/Account";
import { Form } from "../../src/data/documents/Form";
import { Forms } from "../../src/data/documents/Forms";
import { Template } from "../../src/data/templates/Template";
import { TemplateService } from "../../src/data/templates/TemplateService";
import { Templates } from "../../src/data/templates/Templates";
import { compare } from "../compare";

const DOCUMENTS = 1_000;
const TEMPLATES = 200;
const FIELDS = 100;

beforeAll(async () => {
  vi.spyOn(Account, "ensureLogin").mockResolvedValue(undefined as never);
  await Promise.all([Forms.load(), Templates.load()]);
});
afterEach(() => vi.unstubAllGlobals());

test("1,000 documents on the device", async () => {
  const data = Array.from({ length: 30 }, (_, index) => ({ k: `field${index}`, v: "Some text" }));
  Forms.add(...Array.from({ length: DOCUMENTS }, (_, index) => new Form({ title: `No. ${index}`, data })));
  await compare("Start with 1,000 documents", {
    "parse their texts": () =>
      Object.keys(localStorage)
        .filter((key) => key.startsWith("Forms-"))
        .map((key) => JSON.parse(localStorage.getItem(key) ?? "")),
    "load them": async () => {
      // Empties the collection in memory but not the storage, so each run reads all documents
      // again.
      Forms.reset();
      await Forms.load();
      return Forms.shown;
    },
  });
  // Removes the stored documents too, so they don't remain for later tests.
  await Forms.storage?.clear?.();
  Forms.reset();
});

test("the first synchronisation of 200 templates", async () => {
  const texts = answerTemplates();
  // Uses a database of its own, apart from the storage of the templates.
  const plain = IndexedDB.get({ database: "bench", id: "templates" });
  await compare("200 templates of 100 fields come to the device", {
    "parse and store their texts": async () => {
      await plain.clear();
      for (const [id, text] of texts) await plain.setItem(id, JSON.stringify(JSON.parse(text)));
    },
    synchronise: async () => {
      // Memory and storage are both emptied, so every run is a first synchronisation. The work
      // listed after it then finds the templates already there.
      Templates.reset();
      await Templates.storage?.clear?.();
      await TemplateService.sync();
      // Waits for outstanding writes, as the baseline also waits for each of its own.
      if (Templates.storage instanceof IndexedDBStorage) await Templates.storage.flush();
    },
    "synchronise again": () => TemplateService.sync(),
  });
});

/** Stands in for the server, which takes no time. */
function answerTemplates(): Map<string, string> {
  // The templates and the status list carry the same date, so a second synchronisation is told of
  // no newer version.
  const lastChange = "2026-01-01T00:00:00.000Z";
  const texts = new Map(
    Array.from({ length: TEMPLATES }, (_, index) => {
      const templateId = `t${index}`;
      const template = new Template({
        templateId,
        name: `Template ${index}`,
        lastChange,
        pages: [makePage()],
      });
      template.updateProperties();
      return [templateId, JSON.stringify(template.toStored())];
    }),
  );
  const status = JSON.stringify(
    [...texts.keys()].map((templateId) => ({ templateId, lastChange, index: 0 })),
  );
  vi.stubGlobal("fetch", async (url: string) => {
    // An address ending in /api/template/t5 gives the id t5 and its text. Any path without a
    // matching template gets the status list instead. The address must be absolute, or `URL`
    // throws.
    const id = new URL(url).pathname.replace("/api/template/", "");
    return new Response(texts.get(id) ?? status, { headers: { "content-type": "application/json" } });
  });
  return texts;
}

function makePage() {
  const items = Array.from({ length: FIELDS }, (_, index) => ({
    xtype: "textfield",
    itemId: `_${index}`,
    key: `a${index}`,
    keyName: `Field ${index}`,
    fieldLabel: `What is written in field ${index}`,
  }));
  return { xtype: "page", items };
}
