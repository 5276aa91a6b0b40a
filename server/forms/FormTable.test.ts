/*
 * Searches one long document for the same words while its texts are indexed in part and in full,
 * across restarts, after an edit cut short by closing, and after removal.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openStore, type Store } from "../store/openStore.ts";
import { documentOf, putWithVersion } from "../testing/documentOf.ts";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "vexo-forms-"));
});
afterEach(() => rm(folder, { recursive: true }));

/**
 * Joined by line breaks these make about 409,000 characters, so nine portions of 50,000, and
 * "word19999" stands far behind the first.
 */
const words = Array.from({ length: 20_000 }, (_, at) => `word${at} red sleeve`);

/**
 * One digit for each search, in order, 1 for a hit. "word3*blue" stays 0 even after the edit, as a
 * star doesn't reach from one value into another.
 */
async function found({ forms }: Store): Promise<string> {
  const searches = ["word3 ", "word19999", "word9999*sleeve", "d15000 r", "blue", "word3*blue"];
  const hits = await Promise.all(searches.map((each) => forms.find("c", [forms.holds(each)], 5, 0)));
  return hits.map(({ total }) => total).join("");
}

test("every word of a long document is found at once, after its rest is indexed, and after a restart between", async () => {
  let store = await openStore(folder);
  await store.transaction(() => putWithVersion(store, documentOf(words), "1"));
  expect(await found(store)).toBe("111100");
  await store.close();

  store = await openStore(folder);
  expect(await found(store)).toBe("111100");
  await store.forms.indexTheRest();
  expect(await found(store)).toBe("111100");

  const reported = vi.spyOn(console, "error").mockImplementation(() => {});
  const edited = documentOf([...words.slice(0, 15_000), "blue"]);
  const written = store.transaction(() => putWithVersion(store, edited, "2"));
  await Promise.all([store.close(), written]); // it ends before the texts are indexed
  expect(reported).toHaveBeenCalledOnce();

  store = await openStore(folder);
  await store.forms.indexTheRest();
  // The edit keeps word0 to word14999, so "word19999" and "d15000 r" are gone and "blue" is new.
  expect(await found(store)).toBe("101010");
  await store.transaction(() => store.forms.remove("f"));
  expect(await found(store)).toBe("000000");
  await store.close();
});
