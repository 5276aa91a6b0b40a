/*
 * Tests the saved filters against a stubbed fetch and a clock that is moved by hand. Each test
 * sets the answers by method and path, and reads the recorded requests to see what was sent. The
 * last test needs neither: it checks how a query is written as parameters.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ManualClock, setClock } from "../../base/dates/clock";
import { encodeParams } from "../../base/transfer/http";
import { Account } from "../../core/session/Account";
import type { DocumentQuery } from "./DocumentQuery";
import { FormFilters } from "./FormFilters";
import { FormQuery } from "./FormQuery";

const clock = new ManualClock();
let answers: Record<string, unknown>;
let requests: { path: string; body?: Record<string, unknown> }[];

beforeEach(() => {
  setClock(clock);
  requests = [];
  // Without a login, the counting would return before its request.
  vi.spyOn(Account, "isLoggedIn").mockReturnValue(true);
  vi.stubGlobal("fetch", async (url: string, { method, body }: RequestInit) => {
    // Shortens the address to a key such as "GET userfilter/", under which the answer is looked
    // up.
    const path = `${method} ${new URL(url).pathname.replace("/api/", "")}`;
    requests.push({ path, body: body ? JSON.parse(String(body)) : undefined });
    return new Response(JSON.stringify(answers[path]), { headers: { "content-type": "application/json" } });
  });
});

afterEach(() => {
  FormFilters.reset();
  setClock();
  vi.unstubAllGlobals();
});

test("saved filters come in their order and are counted, after each load and every 16 minutes", async () => {
  answers = {
    "GET userfilter/": {
      children: [
        { queryId: "b", index: 1, name: "B", formgroup: ["g"] },
        { queryId: "a", index: 0, name: "A", children: [{ queryId: "c" }] },
      ],
    },
    "GET userfilter/count/": { a: 3, b: "many", c: 1 },
  };
  await FormFilters.load();
  // The load doesn't wait for the counting that it starts, so the numbers are awaited here.
  await clock.advance(0);
  // "B" came first but has the higher index. Its count "many" is no number and becomes null.
  expect(FormFilters.shown.map(({ name, count, leaf }) => [name, count, leaf])).toEqual([
    ["A", 3, false],
    ["B", null, true],
  ]);
  // Nested filters are counted too, and a count doesn't mark the filter as changed.
  expect([FormFilters.find("a")?.children[0].get("count"), FormFilters.find("a")?.isChanged]).toEqual([
    1,
    false,
  ]);
  await FormFilters.load();
  await clock.advance(960_000);
  // One counting for each of the two loads and one after 960,000 ms. A second timer, started by
  // the second load, would make it four.
  expect(requests.filter(({ path }) => path === "GET userfilter/count/")).toHaveLength(3);

  answers["PUT userfilter/b"] = { queryId: "b", name: "Better" };
  const filter = FormFilters.find("b") as FormQuery;
  filter.set({ name: "Better" });
  await FormFilters.save(filter);
  expect(requests.at(-1)).toMatchObject({
    path: "PUT userfilter/b",
    body: { name: "Better", formgroup: ["g"] },
  });
  // The id stands in the path only.
  expect(requests.at(-1)?.body).not.toHaveProperty("queryId");
});

test("without filters, nothing is counted; a new one gets its id from the server", async () => {
  answers = { "GET userfilter/": { children: [] }, "POST userfilter/": { queryId: "n", name: "New" } };
  await FormFilters.load();
  await clock.advance(0);
  // Only the list was requested, as there is nothing to count.
  expect(requests).toHaveLength(1);
  const filter = new FormQuery({ name: "New", template: ["t"] });
  FormFilters.add(filter);
  await FormFilters.save(filter);
  // The same object is now found under the server's id; it isn't replaced by a new record.
  expect([FormFilters.find("n"), requests[1].body?.template]).toEqual([filter, ["t"]]);
});

test("a query sends empty members by name, and lists once for each value", () => {
  const query: DocumentQuery = {
    queryId: null,
    search: "",
    start: null,
    end: null,
    limit: null,
    locked: false,
    template: ["A", "B"],
    fieldValues: [],
    owner: [],
    sync: [],
    tag: [],
    ntag: [],
    formgroup: [],
  };
  // Null and empty text both leave a bare name, false is written out, and an empty list leaves no
  // trace.
  expect(encodeParams({ ...query })).toBe(
    "queryId=&search=&start=&end=&limit=&locked=false&template=A&template=B",
  );
});
