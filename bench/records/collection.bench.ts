/*
 * Measures a Collection of 10,000 records against plain array work of a similar kind: loading,
 * changing records under a sorted view, and taking one out and putting it back. One collection
 * serves all three comparisons, so the later ones need the records that the first has loaded.
 */
import { autorun } from "mobx";
import { test } from "vitest";
import { Collection } from "../../src/base/records/Collection";
import { compareValues } from "../../src/base/records/compareValues";
import { int, list, text, value } from "../../src/base/records/fields";
import { record } from "../../src/base/records/record";
import { compare } from "../compare";

const RECORDS = 10_000;
const FIELDS = 36;

/**
 * With the four named fields of Document these make 40. makeRows takes its names from here too, so
 * rows and records have the same fields.
 */
const others = Object.fromEntries(
  Array.from({ length: FIELDS }, (_, index) => [`f${index}`, value<unknown>()]),
);
class Document extends record(
  { formId: text(), title: text(""), index: int(0), tags: list<string>(), ...others },
  { id: "formId" },
) {}

test("10,000 records of 40 fields", async () => {
  const rows = makeRows();
  const documents = new Collection(Document, { sort: [{ by: "title" }] });
  await compare("Load 10,000 records", {
    "copy the rows": () => rows.map((row) => ({ ...row })),
    "new records": () => {
      documents.reset();
      documents.loadData(rows);
    },
    "reload, nothing has changed": () => documents.loadData(rows),
  });

  // Keeps the sorted view observed, so that the changes below include the cost of bringing it up
  // to date. Without an observer nothing would ask for it.
  autorun(() => documents.shown.length);
  // Goes up with each run, so that a run does not set the value that the last one left.
  let count = 0;
  await compare("Change one of 10,000 records in a sorted view", {
    "sort the rows by title": () => [...rows].sort((a, b) => compareValues(a.title, b.title)),
    "another field": () => documents.records[5000].set({ index: ++count }),
    "the sorted field": () => documents.records[5000].set({ title: `Document ${++count}` }),
    "another field of all, in a batch": () =>
      documents.batch(() => {
        count += 1;
        for (const document of documents.records) document.set({ index: count });
      }),
  });

  await compare("Take one out of 10,000, put it back and ask for every place", {
    "find 1,000 places in a plain list": () => rows.slice(-1000).map((row) => rows.indexOf(row)),
    "the collection": () => {
      // The record goes back to place 5000, so each run starts from the same order.
      const [document] = documents.records.slice(5000, 5001);
      documents.remove(document);
      documents.insert(5000, [document]);
      return documents.records.map((each) => documents.indexOf(each));
    },
  });
});

function makeRows() {
  // The titles are a permutation, as 7919 and 10,000 share no factor: rows 1 and 2 are Document
  // 7919 and Document 5838. So the rows do not come sorted by title.
  return Array.from({ length: RECORDS }, (_, index) => ({
    formId: String(index),
    title: `Document ${(index * 7919) % RECORDS}`,
    index,
    tags: ["a"],
    ...Object.fromEntries(Object.keys(others).map((name) => [name, index])),
  }));
}
