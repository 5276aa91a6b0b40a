/*
 * Checks on a real database in a temporary folder that texts are found by patterns whatever state
 * their index is in: half built, interrupted, damaged or made by older rules. Most tests write
 * through the store, close it, sometimes change the file behind its back, and open it again. A
 * store has to be closed before the folder is removed.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Sqlite from "libsql";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { randomFrom } from "../../src/base/testing/randomFrom.ts";
import { documentOf, putWithVersion } from "../testing/documentOf.ts";
import { openStore, type Store } from "./openStore.ts";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "vexo-forms-"));
});
afterEach(() => rm(folder, { recursive: true }));

const words = Array.from({ length: 20_000 }, (_, at) => `word${at} red sleeve`);

/**
 * One digit for each search, in their order: "111100" means that the first four find the document
 * and the last two don't.
 */
async function found({ forms }: Store): Promise<string> {
  // The blank after word3 keeps out word30, and "d15000 r" starts within a word. Once the document
  // is cut to word0 up to word14999 and "blue" is added, word19999 and "d15000 r" are gone.
  // "word3*blue" still finds nothing, as a star doesn't reach from one text into another:
  // "101010".
  const searches = ["word3 ", "word19999", "word9999*sleeve", "d15000 r", "blue", "word3*blue"];
  const hits = await Promise.all(
    searches.map((each) => forms.find("c", [forms.texts.holds(`*${each}*`)], 5)),
  );
  return hits.map(({ total }) => total).join("");
}

test("every word of a long document is found at once, after its rest is indexed, and after a restart between", async () => {
  let store = await openStore(folder);
  await store.transaction(() => putWithVersion(store, documentOf(words), "1"));
  expect(await found(store)).toBe("111100");
  await store.close();

  store = await openStore(folder);
  expect(await found(store)).toBe("111100");
  await store.forms.texts.indexTheRest();
  expect(await found(store)).toBe("111100");

  const reported = vi.spyOn(console, "error").mockImplementation(() => {});
  const edited = documentOf([...words.slice(0, 15_000), "blue"]);
  // Not awaited, so that the store closes while this is under way and the next one has texts left
  // to index.
  const written = store.transaction(() => putWithVersion(store, edited, "2"));
  await Promise.all([store.close(), written]); // it ends before the texts are indexed
  expect(reported).toHaveBeenCalled();

  store = await openStore(folder);
  await store.forms.texts.indexTheRest();
  expect(await found(store)).toBe("101010");
  await store.transaction(() => store.forms.remove("f"));
  expect(await found(store)).toBe("000000");
  await store.close();
});

test("documents that are to be indexed anew get their turn, also when that is asked while a long one is indexed", async () => {
  const store = await openStore(folder);
  const { forms } = store;
  await store.transaction(() => forms.put({ ...documentOf(["green"]), formId: "short" }));
  // Without its entry the short document can only be found again once `renew` has had it indexed.
  inFile((database) => database.exec("DELETE FROM formTexts"));
  await store.transaction(() => forms.put(documentOf(words)));
  await store.transaction(() => forms.texts.renew("t"));
  // Nothing here waits for the indexing, so the search is repeated until it succeeds.
  await expect.poll(() => forms.find("c", [forms.texts.holds("gr*n")], 5)).toMatchObject({ total: 1 });
  await store.close();
});

function inFile(work: (database: Sqlite.Database) => void): void {
  const database = new Sqlite(join(folder, "vexo.db"));
  work(database);
  database.close();
}

test("the text index stands many changes", async () => {
  // Creates the tables that the statements below need.
  await (await openStore(folder)).close();
  // The fixed seed makes each run go through the same changes.
  const random = randomFrom(1);
  inFile((database) => {
    database.exec("PRAGMA synchronous = OFF");
    database.exec("INSERT INTO formSearch (formSearch, rank) VALUES ('pgsz', 64)"); // few documents fill many pages
    const add = database.prepare("INSERT INTO formSearch (rowid, text) VALUES (?, ?)");
    const remove = database.prepare("DELETE FROM formSearch WHERE rowid = ?");
    for (let row = 1; row < 1000; row++) {
      add.run([row, Array.from({ length: 40 }, () => random(1e9).toString(36)).join(" ")]);
      if (!random(3)) remove.run([1 + random(row)]);
    }
    // SQLite fails this statement if the index contradicts itself, which fails the test without an
    // `expect`.
    database.exec("INSERT INTO formSearch (formSearch) VALUES ('integrity-check')");
  });
});

test("a text index that broke earlier is built anew", async () => {
  let store = await openStore(folder);
  await store.transaction(() => store.forms.put(documentOf(words)));
  await store.forms.texts.indexTheRest();
  await store.close();

  // Overwrites a block in the table where the index keeps its own data; the documents stay whole,
  // so it can be rebuilt from them.
  inFile((database) =>
    database.exec("UPDATE formSearch_data SET block = x'00000000ff0000010101000101' WHERE id = 10"),
  );
  store = await openStore(folder);
  expect(await found(store)).toBe("111100");
  await store.forms.texts.indexTheRest();
  expect(await found(store)).toBe("111100");
  await store.close();
});

test("a text that an earlier version has indexed with its special letters is found without them", async () => {
  let store = await openStore(folder);
  await store.transaction(() => store.forms.put(documentOf(["Hauptstraße"])));
  await store.close();
  // Both tables get the spelling with ß, as the search index is refilled from the changed texts.
  // The pattern with SS matches only after the document is indexed anew.
  inFile((database) =>
    database.exec(`PRAGMA user_version = 3;
                   UPDATE formTexts SET texts = replace(texts, 'strasse', 'straße');
                   DELETE FROM formSearch;
                   INSERT INTO formSearch (rowid, text) SELECT seq, texts FROM formTexts`),
  );
  store = await openStore(folder);
  const { forms } = store;
  await expect
    .poll(() => forms.find("c", [forms.texts.holds("*HAUPTSTRASSE*")], 5))
    .toMatchObject({ total: 1 });
  await store.close();
});
