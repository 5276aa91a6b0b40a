/*
 * Builds the data folders that the server benchmarks run on, and the values inside their
 * documents. folderWith writes straight into the store, without a request for each document, and
 * closes it before returning, so that a server can open the folder next. entriesOf derives each
 * value from its arguments, so the same number gives the same document in every run.
 */
import { mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { newId } from "../../server/store/newId.ts";
import { openStore } from "../../server/store/openStore.ts";
import { startTestServer } from "../../server/testing/TestClient.ts";
import type { DataEntry } from "../../src/base/entries/DataEntry.ts";

const words = "open seam stain shade zipper label collar sleeve hem loose thread uneven pocket lining".split(
  " ",
);

/** A data folder with the examples and so many more inspections, each with one version and so many values. */
export async function folderWith(size: number, entries: number): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), "vexo-bench-"));
  // Starting a server once fills the new folder with the examples. It must have stopped before the
  // store is opened here, and the user and the model below come from those examples.
  await (await startTestServer(folder)).stop();
  const store = await openStore(folder);
  const { userId, tenantId } = store.users.find(({ email }) => email === "inspector@vexo.example")!;
  const model = store.forms.first("owner", userId)!;
  await store.transaction(() => {
    for (let number = 0; number < size; number++) {
      const formId = newId();
      // Hours beyond 23 run over into the following days: number 25 is 01:00 on 2 January. So each
      // document is an hour later than the one before.
      const timestamp = new Date(Date.UTC(2024, 0, 1, number)).toISOString();
      const members = {
        title: `Inspection ${number}`,
        sortDate: timestamp,
        data: entriesOf(number, entries),
        parentIds: [],
        tags: [],
      };
      const content = { ...model.content, ...members };
      // The copy takes over the model's other members, but not its link, which would otherwise be
      // shared by all copies.
      store.forms.put({ ...model, formId, content, link: undefined });
      store.formVersions.put({ versionId: newId(), formId, tenantId, userId, timestamp, content });
    }
  });
  await store.close();
  return folder;
}

export function entriesOf(number: number, entries: number): DataEntry[] {
  // The absolute value keeps the index within the list when a negative number is given.
  const word = (seed: number) => words[Math.abs(seed) % words.length];
  // Two values in a row share a finding: an even index is its remark, an odd one its pieces. For
  // number 3, index 0 has seed 93, which gives words 4, 5 and 0, "zipper label open". Index 1 has
  // seed 8012, which gives 801.2 pieces.
  const findings = Array.from({ length: entries - 1 }, (_, index) => {
    const row = `findings.${Math.floor(index / 2)}`;
    const seed = number * 31 + index * 7919;
    return index % 2
      ? { k: `${row}.pieces`, v: (seed % 9973) / 10 }
      : { k: `${row}.remark`, v: `${word(seed >> 1)} ${word(seed >> 4)} ${word(seed >> 7)}` };
  });
  return [{ k: "order", v: `PO-${String(number).padStart(6, "0")}` }, ...findings];
}
