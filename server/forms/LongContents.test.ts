/*
 * Runs one long document through a failed write, a stored version, a lock, a changed title and its
 * removal, in a real database in a temporary folder. The steps share one store, so each builds on
 * the rows before it.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Sqlite from "libsql";
import { expect, onTestFinished, test } from "vitest";
import { openStore } from "../store/openStore.ts";
import { documentOf, putWithVersion } from "../testing/documentOf.ts";

/**
 * 500,000 characters, far above the 20,000 from which a content gets its own row.
 */
const TEXT = "seam ".repeat(100_000);

test("a long content is stored once for a document and its version, and goes with them", async () => {
  const folder = await mkdtemp(join(tmpdir(), "vexo-contents-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const store = await openStore(folder);
  const { forms, formVersions } = store;
  const storedLength = () => {
    const database = new Sqlite(join(folder, "vexo.db"), { readonly: true });
    // The sum over an empty table is NULL, hence the coalesce.
    const lengths = ["forms", "formVersions", "longContents"].map((table) =>
      database.prepare(`SELECT coalesce(sum(length(item)), 0) AS length FROM ${table}`).get(),
    ) as { length: number }[];
    database.close();
    return lengths.reduce((sum, { length }) => sum + length, 0) / TEXT.length;
  };
  const form = documentOf([TEXT]);

  // The rollback takes the content's row, but the same object is stored again next: it mustn't
  // name that lost row.
  const failed = store.transaction(() => {
    putWithVersion(store, form, "1");
    throw new Error("Refused");
  });
  await expect(failed).rejects.toThrow("Refused");
  await store.transaction(() => forms.put(form));
  expect(forms.get("f")).toEqual(form);

  await store.transaction(() => putWithVersion(store, form, "2"));
  const known = forms.get("f")!;
  await store.transaction(() => forms.change(known, { lockedBy: "u" }));
  expect(forms.get("f")).toEqual({ ...form, lockedBy: "u" });
  // Within 0.05, so 25,000 characters may come on top; a second copy would give about 2.
  expect(storedLength()).toBeCloseTo(1, 1);
  expect(forms.lengthOf(["f"])).toBeGreaterThan(TEXT.length);

  // A new object has no row noted for it, so the version's stays as it was.
  const changed = { ...form.content, title: "Changed beside its versions" };
  await store.transaction(() => forms.change(known, { content: changed }));
  expect(forms.get("f")?.content).toEqual(changed);
  expect(formVersions.last("form", "f")?.content).toEqual(form.content);

  await store.transaction(() => {
    forms.remove("f");
    formVersions.remove("2");
  });
  expect(storedLength()).toBe(0);
  await store.close();
});
