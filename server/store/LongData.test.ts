/*
 * Checks in a real database file that a document's long values take up one row of longData,
 * however many versions share them. The store does the writing, while a second connection measures
 * the rows, so that only what was committed counts and not what the store has in memory. A
 * document goes through a failed write, a change of tags, a row in one piece and its removal.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Sqlite from "libsql";
import { expect, onTestFinished, test } from "vitest";
import { documentOf, putWithVersion } from "../testing/documentOf.ts";
import { openStore } from "./openStore.ts";

/**
 * 500,000 characters, far above the 20,000 of JSON that may stay within an item.
 */
const TEXT = "seam ".repeat(100_000);

test("long values are stored once for a document and its versions, and go with them", async () => {
  const folder = await mkdtemp(join(tmpdir(), "vexo-data-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const store = await openStore(folder);
  const { forms, formVersions } = store;
  const inFile = <R>(work: (database: Sqlite.Database) => R) => {
    const database = new Sqlite(join(folder, "vexo.db"));
    const result = work(database);
    database.close();
    return result;
  };
  const timesStored = () =>
    inFile((database) => {
      const items =
        "SELECT item FROM forms UNION ALL SELECT item FROM formVersions UNION ALL SELECT data FROM longData";
      // The rest of these rows is short against TEXT, so rounding leaves the number of its copies.
      const [length] = database
        .prepare(`SELECT coalesce(sum(length(item)), 0) FROM (${items})`)
        .raw()
        .get() as number[];
      return Math.round(length / TEXT.length);
    });
  const form = documentOf([TEXT]);
  const other = { ...form, formId: "other" };

  // The rollback takes the row away, but the list is still known by that row's id. Storing it
  // again has to notice this and write a new row.
  const failed = store.transaction(() => {
    putWithVersion(store, form, "1");
    throw new Error("Refused");
  });
  await expect(failed).rejects.toThrow("Refused");
  await store.transaction(() => {
    putWithVersion(store, form, "1");
    putWithVersion(store, other, "2");
  });
  // Both documents have the same list in memory, yet each gets a row under its own formId, as
  // removal goes by that.
  expect(timesStored()).toBe(2);

  const known = forms.get("f")!;
  const marked = { ...known, content: { ...known.content, tags: ["urgent"] }, lockedBy: "u" };
  await store.transaction(() => putWithVersion(store, marked, "3"));
  expect(forms.get("f")).toEqual(marked);
  expect(formVersions.by("form", "f").map((version) => version.content)).toEqual([
    form.content,
    marked.content,
  ]);
  expect(timesStored()).toBe(2);
  expect(forms.lengthOf(["f"])).toBeGreaterThan(TEXT.length);

  // Documents were once stored in one piece.
  inFile((database) =>
    database.prepare("UPDATE forms SET item = ? WHERE id = 'f'").run([JSON.stringify(form)]),
  );
  // One in the document's own row, one in longData for its versions, one for the other document.
  expect(timesStored()).toBe(3);
  await store.transaction(() => forms.change(forms.get("f")!, { lockedBy: "u" }));
  expect(forms.get("f")).toEqual({ ...form, lockedBy: "u" });

  await store.transaction(() => {
    forms.remove("f");
    formVersions.removeOf("f");
  });
  expect(timesStored()).toBe(1);
  expect(forms.get("other")).toEqual(other);
  await store.close();
});

test("what the last editor has brought makes a long document's own row no longer", async () => {
  const folder = await mkdtemp(join(tmpdir(), "vexo-data-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const store = await openStore(folder);
  const { forms } = store;
  const form = documentOf([TEXT]);
  // TEXT stands here a second time, in another list: if only the document's own values moved out,
  // its row would still exceed 500,000 characters.
  const brought = documentOf([TEXT, "mine"]).content;
  const joined = {
    ...form,
    arrivals: [{ userId: "u", copyId: "phone", sentAt: 1, tags: [], lastChange: "", brought }],
  };
  await store.transaction(() => forms.put(joined));
  await store.transaction(() => forms.change(forms.get("f")!, { lockedBy: "u" }));
  expect(forms.get("f")).toEqual({ ...joined, lockedBy: "u" });

  const database = new Sqlite(join(folder, "vexo.db"));
  const [length] = database.prepare("SELECT length(item) FROM forms").raw().get() as number[];
  expect(length).toBeLessThan(TEXT.length / 100);
  database.close();
  await store.close();
});
