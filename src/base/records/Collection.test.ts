/*
 * Runs a live collection against an in-memory storage and checks what ends up listed, what is
 * written and which record objects survive a reload. Before each test a new storage and a sorted
 * collection that writes at once are set up; the reset afterwards releases its records, which
 * collections share by id. Tests control timing through the storage's gate: a call that meets a
 * pending gate stays there until the test resolves it, so changes, removals or further loads can
 * be placed in between. The storage's log then tells which writes began, and in what order.
 */
import { autorun, untracked } from "mobx";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Collection } from "./Collection";
import { derived, int, list, text } from "./fields";
import { record } from "./record";
import { records } from "./records";
import type { ReadAnswer, Storage } from "./Storage";

class Row extends record({ key2: text("") }) {}
/**
 * An empty name fails the check, so a plain `new Tag()` isn't written until it is named. The id is
 * read-only and therefore left out of what `toStored` returns.
 */
class Tag extends record(
  {
    tagId: text(undefined, { readOnly: true }),
    name: text("", { checks: [(name) => (name ? undefined : "Name it.")] }),
    index: int(0),
    rows: records(() => Row),
    ids: list<string>(),
    label: derived((tag: { name: string }): string => `#${tag.name}`),
  },
  { id: "tagId", shared: true },
) {}

/** Stands in for a server: keeps what it gets, fails or waits on demand. */
class Memory implements Storage<Tag> {
  rows: Record<string, unknown>[] = [];
  log: string[] = [];
  refuses = false;
  /**
   * A call waits for the promise that it finds here when it reaches its `await`. Setting this to
   * undefined later lets new calls pass while earlier ones go on waiting.
   */
  gate: Promise<void> | undefined;

  async read(): Promise<ReadAnswer> {
    await this.gate;
    // The rows are picked after the wait, so an answer holds what `rows` is once the gate has
    // opened, not what it was when the read began.
    return { data: this.rows, total: this.rows.length };
  }
  /**
   * The id is built before any waiting: a tag renamed from "A" to "ABC" while it is being created
   * still gets "id-A".
   */
  create = (tag: Tag) => this.write("create", tag, { tagId: `id-${tag.name}` });
  update = (tag: Tag) => this.write("update", tag, {});
  erase = (tag: Tag) => this.write("erase", tag, {});

  private async write(kind: string, tag: Tag, answer: object): Promise<void> {
    // The snapshot must be taken before the wait. Committing it afterwards marks only the sent
    // values as saved, and what was typed meanwhile remains a change.
    const sent = tag.handOver(tag.toStored());
    // Logged ahead of the gate and the refusal, so writes that are pending or refused are listed
    // too.
    this.log.push(`${kind} ${tag.name}`);
    await this.gate;
    if (this.refuses) throw new Error("refused");
    tag.commit(sent);
    tag.load({ ...answer });
  }
}

let server: Memory;
let tags: Collection<Tag>;
/**
 * A timer fires only after the queued promise callbacks have run, so writes that wait for nothing
 * but promises are over by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

beforeEach(() => {
  server = new Memory();
  tags = new Collection(Tag, { storage: server, writesAtOnce: true, sort: [{ by: "name" }] });
  server.rows = [
    { tagId: "2", name: "Done", index: 1 },
    { tagId: "1", name: "Urgent", rows: [{ key2: "a" }] },
  ];
});

// Records that no collection holds any more are forgotten here; otherwise the next test would get
// this one's objects for the same ids.
afterEach(() => tags.reset());

test("a view shows what its filters accept, in its order, while the source keeps its own", async () => {
  await tags.load();
  const names: string[] = [];
  autorun(() => {
    const shown = tags.shown;
    // The names are read untracked, so only a change of the shown list itself runs this again, not
    // a mere renaming.
    names.push(untracked(() => shown.map((tag) => tag.name).join()));
  });
  tags.find("2")?.set({ name: "Zero" });
  tags.view.filters.set("search", (tag) => tag.name.includes("e"));
  tags.find("1")?.set({ index: 7 });
  // "Gone" still contains "e" and sorts before "Zero": the same objects in the same order, hence
  // no entry in `names`. "Fun" fails the filter and leaves "Zero" alone.
  tags.find("1")?.set({ name: "Gone" });
  tags.find("1")?.set({ name: "Fun" });
  tags.view.filters.clear();
  tags.view.sorters = [{ by: "name", descending: true }];
  expect(names).toEqual(["Done,Urgent", "Urgent,Zero", "Zero", "Fun,Zero", "Zero,Fun"]);
  expect(tags.records.map((tag) => tag.name)).toEqual(["Zero", "Fun"]);
  expect(tags.find("1")?.label).toBe("#Fun");
});

test("emptying and reloading send no deletions; removing does, and a refused one is put back", async () => {
  await tags.load();
  tags.reset();
  expect([tags.records.length, tags.isLoaded]).toEqual([0, false]);
  await tags.load();
  await tags.load();
  expect(server.log).toEqual([]);

  server.refuses = true;
  tags.remove(tags.records[0]);
  await settled();
  expect(server.log).toEqual(["erase Done"]);
  // The record goes back to the place it was removed from, 0, not to the end.
  expect(tags.records.map((tag) => tag.name)).toEqual(["Done", "Urgent"]);
});

test("a record is sent once it is valid, then after each change, and keeps what is typed while it is sent", async () => {
  const tag = new Tag();
  tags.add(tag);
  expect(server.log).toEqual([]);
  let open = () => {};
  server.gate = new Promise((resolve) => {
    open = resolve;
  });
  tag.set({ name: "A" }, "edit");
  // The create is under way with "A", so this change and the next wait for it and go out together
  // as one update with "ABC".
  tag.set({ name: "AB" }, "edit");
  tag.set({ name: "ABC" }, "edit");
  open();
  await settled();
  expect(server.log).toEqual(["create A", "update ABC"]);
  expect([tag.tagId, tag.name, tag.isChanged, tag.isNew]).toEqual(["id-A", "ABC", false, false]);
});

test("collections share one object for each id, and a batch is one change", async () => {
  const others = new Collection(Tag, { storage: server });
  await Promise.all([tags.load(), others.load()]);
  expect(others.find("1")).toBe(tags.find("1"));
  const changed = vi.fn();
  others.events.on("change", changed);
  others.batch(() => {
    for (const tag of others.records) tag.set({ index: 9 });
    others.remove(others.records[0]);
  });
  expect(changed).toHaveBeenCalledOnce();
  // The reset after each test covers `tags` only. While this collection held the records, they
  // would not be forgotten.
  others.reset();
});

test("an answer that comes after a reset is dropped, a failed load counts as not loaded", async () => {
  const late = tags.load();
  const heard = vi.fn();
  tags.events.once("load", heard);
  // The reset fires the failed "load" itself, so that listeners don't wait for an answer that will
  // be ignored.
  tags.reset();
  expect(heard).toHaveBeenCalledWith(false, []);
  await late;
  expect([tags.records.length, tags.isLoaded]).toEqual([0, false]);
  server.gate = Promise.reject(new Error("down"));
  await expect(tags.load()).rejects.toThrow("down");
  expect([tags.isLoaded, tags.isLoading]).toEqual([false, false]);
});

test("a long list comes in portions: it replaces the former one at its end, unless nobody wants it by then", async () => {
  await tags.load();
  const [done] = tags.records;
  // More than 1000 rows are built in portions of 100, here 15 of them, with pauses between. The
  // old two records stay listed until all are ready.
  server.rows = Array.from({ length: 1500 }, (_, index) => ({ tagId: String(index), name: `Tag ${index}` }));
  const long = tags.load();
  await settled();
  expect([tags.records.length, tags.isLoading]).toEqual([2, true]);
  await long;
  expect([tags.records.length, tags.isLoading]).toEqual([1500, false]);
  expect(tags.records.map(({ tagId }) => tagId)).toEqual(server.rows.map(({ tagId }) => tagId));
  expect([tags.find("2"), done.name]).toEqual([done, "Tag 2"]);

  const overtaken = tags.load();
  await settled();
  // The first load has its 1500 rows already. The second one makes it unwanted, so its remaining
  // portions are skipped and its promise still resolves.
  server.rows = [{ tagId: "1", name: "A" }];
  await Promise.all([overtaken, tags.load()]);
  expect(tags.records.map(({ name }) => name)).toEqual(["A"]);
});

// With none more, the list is built in one step; with 1500 more, in portions. Both ways must
// respect what was stored during the load.
test.each([0, 1500])(
  "a list that was on its way undoes nothing that was stored meanwhile (%i more)",
  async (more) => {
    const others = Array.from({ length: more }, (_, index) => ({ tagId: `m${index}`, name: "More" }));
    server.rows.push(...others);
    await tags.load();
    const [done, urgent] = tags.records;
    let answer = () => {};
    server.gate = new Promise((resolve) => {
      answer = resolve;
    });
    server.rows = [{ tagId: "2", name: "Done" }, { tagId: "1", name: "Urgent", index: 5 }, ...others];
    const older = tags.load();
    // The older read keeps waiting at its own promise, while the writes below go through and are
    // noted for that load.
    server.gate = undefined;
    tags.remove(done);
    urgent.set({ name: "Later" });
    tags.add(new Tag({ name: "New" }));
    await settled();
    answer();
    await older;
    const shown = tags.records.filter(({ name }) => name !== "More").map(({ name, index }) => [name, index]);
    // Of the late answer, "Done" is dropped as deleted, and "Urgent" takes index 5 but keeps its
    // newer name. "New" is missing from the answer and stays, as it was created meanwhile.
    expect(shown).toEqual([
      ["Later", 5],
      ["New", 0],
    ]);
    // The answer's total of 2 + more is reduced by the one deleted row; "New" isn't counted.
    expect(tags.total).toBe(1 + more);

    // The notes belong to the older load alone. This one began after the writes, so its rows count
    // as they are.
    await tags.load();
    expect(tags.records.slice(0, 2).map(({ name }) => name)).toEqual(["Done", "Urgent"]);
  },
);

test("changes are known and taken back, those of owned records too", async () => {
  await tags.load();
  const tag = tags.find("1") as Tag;
  tags.withoutWriting(() => {
    tag.set({ name: "B" });
    tag.rows[0].key2 = "b";
    tag.set({ rows: [...tag.rows, new Row({ key2: "c" })] });
  });
  expect(tag.changedFields).toEqual(["name", "rows"]);
  // The former list of rows is put back first, then each of its rows takes back its own changes:
  // "c" goes, and "b" becomes "a" again.
  tag.reject();
  expect([tag.name, tag.rows.map((row) => row.key2), tag.isChanged]).toEqual(["Urgent", ["a"], false]);
});

test("removals wait for the next save where nothing is written at once, or are taken back with the old order", async () => {
  const list = new Collection(Tag, { storage: server });
  await list.load();
  const [done, urgent] = list.records;
  list.remove(done);
  list.add(new Tag({ name: "New" }));
  list.move([urgent], 1);
  list.reject();
  expect(list.records).toEqual([done, urgent]);

  list.remove(done);
  urgent.name = "Now";
  const saving = list.saveAll();
  // `saveAll` has picked its records by now, so this removal doesn't stop the update of "Now" and
  // waits for the next save.
  list.remove(urgent);
  await saving;
  expect(server.log).toEqual(["erase Done", "update Now"]);
  await list.saveAll();
  await list.saveAll();
  expect(server.log.slice(2)).toEqual(["erase Now"]);
});

test("a batch writes each record once, and what is removed while it is being created is deleted afterwards", async () => {
  const tag = new Tag({ name: "A" });
  tags.batch(() => {
    tags.add(tag);
    tag.name = "B";
    tag.index = 4;
  });
  // The create has begun, so the deletion can't simply be skipped: the storage would keep a record
  // that is listed nowhere.
  tags.remove(tag);
  await settled();
  expect(server.log).toEqual(["create B", "erase B"]);
});

test("a load that comes while a record is being created keeps it, and it stays one record", async () => {
  let answer = () => {};
  server.gate = new Promise((resolve) => {
    answer = resolve;
  });
  const tag = new Tag({ name: "A" });
  tags.add(tag);
  // The tag has no id until its create is answered, so this row can't be matched to it by id yet.
  tags.loadData([{ tagId: "id-A", name: "A" }]);
  answer();
  await settled();
  expect(tags.records).toEqual([tag]);
  expect(tags.find("id-A")).toBe(tag);
});

test("a reload keeps the objects that are as before, and what it no longer mentions is gone", async () => {
  server.rows = [{ tagId: "1", name: "A", ids: ["x"], index: 3, rows: [{ key2: "a" }, { key2: "b" }] }];
  await tags.load();
  const [tag] = tags.records;
  const { ids, rows } = tag;
  const updates = vi.fn();
  tags.events.on("update", updates);
  await tags.load();
  expect([updates.mock.calls.length, tag.ids === ids, tag.rows === rows]).toEqual([0, true, true]);

  server.rows = [{ tagId: "1", name: "A", ids: ["x"], rows: [{ key2: "a" }, { key2: "c" }] }];
  await tags.load();
  // A whole record without an index gets the default 0 back. The second row takes "c" but stays
  // the same object.
  expect([tag.index, tag.rows[1] === rows[1], rows[1].key2]).toEqual([0, true, "c"]);
  // With `add`, a field that isn't mentioned stays as it is, so the first tag keeps its one entry
  // in `ids`.
  tags.loadData([{ tagId: "1", name: "B" }, { tagId: "2" }], { add: true });
  expect(tags.records.map((each) => [each.name, each.ids.length])).toEqual([
    ["B", 1],
    ["", 0],
  ]);
});

test("a record's place is the one in the source, whatever is shown; removals tell the places", async () => {
  tags.loadData(["c", "b", "a", "d"].map((name) => ({ tagId: name, name })));
  tags.view.filters.set("search", (tag) => tag.name !== "c");
  // Shown are a, b and d, which stand at 2, 1 and 3 in the source.
  expect(tags.shown.map((tag) => tags.indexOf(tag))).toEqual([2, 1, 3]);
  const removed = vi.fn();
  tags.events.on("remove", (records, reason, places) =>
    removed(
      records.map((tag) => tag.name),
      reason,
      places,
    ),
  );
  tags.remove([tags.records[3], tags.records[1]], "edit");
  // Records are told in source order, not in the order asked for, with their places before the
  // removal: "d" is at 3, not 2.
  expect(removed).toHaveBeenCalledWith(["b", "d"], "edit", [1, 3]);
});

test("a collection that ends with its screen lets go of its records; others still share them", async () => {
  await tags.load();
  const [tag] = tags.records;
  const end = new AbortController();
  const chosen = new Collection(Tag, { until: end.signal });
  chosen.loadData([{ tagId: tag.tagId }], { add: true });
  expect(tag.holders).toEqual([tags, chosen]);
  end.abort();
  expect(tag.holders).toEqual([tags]);
  // `tags` still held the record when the other collection ended, so it wasn't forgotten and the
  // row updates the same object.
  tags.loadData([{ tagId: tag.tagId, name: "Same" }]);
  expect([tags.records[0], tag.name]).toEqual([tag, "Same"]);
});

test("a view without order or filter is live, too", () => {
  const tags = new Collection(Tag);
  const counts: number[] = [];
  const stop = autorun(() => counts.push(tags.shown.length));
  tags.loadData([{ tagId: "v1" }]);
  tags.add(new Tag());
  stop();
  expect(counts).toEqual([0, 1, 2]);
});

test("records that read late answer, change and reload like all others", () => {
  class Late extends record(
    { id: text(), name: text("none"), size: int(0, { from: "box.size" }), ids: list<string>() },
    { readsLate: true },
  ) {}
  const lates = new Collection(Late);
  lates.loadData([
    { id: "a", name: null, box: { size: 2 } },
    { id: "b", name: "B" },
  ]);
  const [a, b] = lates.records;
  const names: string[] = [];
  const stop = autorun(() => void names.push(b.name));
  expect([a.name, a.size, a.isChanged, lates.find("a")]).toEqual(["none", 2, false, a]);
  // The data has no `ids`, so a default list is made; it must be made once and kept, not anew at
  // each reading.
  expect(a.ids).toBe(a.ids);

  a.set({ name: "A" });
  lates.loadData([{ id: "a" }, { id: "b", name: "New" }]);
  stop();
  // The unsaved name outlasts a reload that doesn't mention it, while the unchanged size falls
  // back from 2 to 0.
  expect(a.toStored()).toEqual({ id: "a", name: "A", size: 0, ids: [] });
  expect(names).toEqual(["B", "New"]);
});
