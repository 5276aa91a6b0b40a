/*
 * Asks the server for its own list of routes and walks through it, so that a route added later is
 * tested without being named here. The setup also keeps one stored row of each table, whose ids
 * are put into paths, queries and bodies. The walks are made signed out, as a foreign company,
 * with malformed bodies and with oversized ones. Faults are gathered and compared with an empty
 * list at the end, so that one run names all the routes concerned.
 */
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { memoize } from "../../src/base/values/memoize.ts";
import { idsCalled, type Shape, type StoredRow, storedRows, valueFor } from "../testing/exampleIds.ts";
import { DEMO_PASSWORD, startTestServer, TestClient } from "../testing/TestClient.ts";
import type { ListedRoute } from "./helpTests.ts";

/** These answer without a session. Every other route is refused, also one that is added later. */
const open = [
  "POST account/login",
  "POST account/tokenlogin",
  "GET account/reset",
  "GET account/setpassword",
  "POST account/setpassword",
  "POST error",
  "GET download",
  "GET imageresizer",
  "GET maps/mapcontrol",
];

/** These answer whatever id stands in their path, without revealing or changing anything of its owner. */
const takeAnyId = ["GET userinfo/:userId"];

/** Words that only the example companies' data hold. */
const SECRETS = /Fjellheim|Lotus|Ingrid|Minh Tran|FO-102|Final Inspection|Supplier Audit|signature=/;

/** These routes would end the walk's own session. */
const ending = ["POST account/logout"];

/**
 * The part is begun but the closing boundary never comes, as when a connection breaks during an
 * upload.
 */
const cutOffFile = new TextEncoder().encode(
  '--x\r\nContent-Disposition: form-data; name="files"; filename="a.txt"\r\n\r\nabc',
);

/** Designers and administrators write these as they like. */
const keepAll = ["templates", "accountSettings"];
const KEPT_BY_NOBODY = "kept by nobody";

let server: Awaited<ReturnType<typeof startTestServer>>;
let routes: (ListedRoute & { name: string })[];
/** One item of each kind that the examples have. */
let samples: StoredRow[];
/**
 * The ids may be remembered because the samples don't change after the setup. It must not be
 * called before that, or it would remember that there are none.
 */
const firstIdCalled = memoize((name) => idsCalled(name, samples)[0] ?? "", 10_000);

beforeAll(async () => {
  server = await startTestServer();
  const listed: ListedRoute[] = (await new TestClient(server.address).get("test/routes")).json;
  routes = listed.map((route) => ({ ...route, name: `${route.method} ${route.path}` }));
  // A later row replaces an earlier one of the same table, so the reversal makes the first stored
  // row win: of A1, A2 and B1, the rows A1 and B1 are left.
  samples = [
    ...new Map(
      storedRows(server.dataFolder)
        .reverse()
        .map((row) => [row.table, row]),
    ).values(),
  ];
});
afterAll(() => server.end());

test("signed out, only the open routes answer", async () => {
  const nobody = new TestClient(server.address);
  const answering: string[] = [];
  // Only 401 counts as a refusal. A route that complains about its input with 400 or 404 has let
  // the caller past the session check and is listed as answering.
  for (const { method, path, name } of routes)
    if ((await nobody.send(method, path)).status !== 401) answering.push(name);
  expect(answering.sort()).toEqual([...open].sort());
});

test("another company's administrator reads and changes nothing, whatever ids stand in paths, queries and bodies", async () => {
  const before = storedRows(server.dataFolder);
  const stranger = await newCompany();
  // Creating the company may itself change rows. Only those that are still the same afterwards can
  // be held against the stranger.
  const untouched = new Set(storedRows(server.dataFolder).map(({ item }) => item));
  const faults = new Set<string>();

  // Logging out on the way would turn all later answers into 401 and hide their faults.
  for (const route of routes.filter(({ name }) => !open.includes(name) && !ending.includes(name)))
    for (const { path, body, hasId } of attemptsAt(route)) {
      const { status, text } = await stranger.send(route.method, path, body);
      if (status >= 500) faults.add(`${route.name} fails with ${status}`);
      if (SECRETS.test(text)) faults.add(`${route.name} tells "${SECRETS.exec(text)}"`);
      // Without a parameter in the path, a route may rightly succeed with the stranger's own data.
      if (hasId && status < 400 && !takeAnyId.includes(route.name)) faults.add(`${route.name} isn't refused`);
    }

  const after = new Set(storedRows(server.dataFolder).map(({ item }) => item));
  // An item is compared as its whole stored text, so an edit and a deletion both make the old text
  // disappear. Rows that the stranger adds don't count.
  const changed = before.filter(({ item }) => untouched.has(item) && !after.has(item));
  expect([...faults, ...changed.map(({ table }) => `an item of ${table} was changed`)]).toEqual([]);
}, 240_000);

test("no malformed body makes a route fail", async () => {
  const admin = await TestClient.signedIn(server.address, "service@vexo.example");
  const faults = new Set<string>();
  for (const route of routes.filter(
    ({ method, name }) => /POST|PUT/.test(method) && !ending.includes(name),
  )) {
    const [{ path, body }] = attemptsAt(route);
    const members = Object.keys((route.body as Shape | undefined)?.properties ?? {});
    // The last value makes String() throw, since its toString can't be called.
    const wrong: unknown[] = [null, 5, "abc", [null], [{}], {}, { toString: 1 }];
    // Each declared member is spoiled in turn while the others stay valid. With three members that
    // makes 7 + 3 × 7 = 28 bodies.
    const bodies = [
      ...wrong,
      ...members.flatMap((name) => wrong.map((value) => ({ ...Object(body), [name]: value }))),
    ];
    for (const sent of bodies)
      if ((await admin.send(route.method, path, sent)).status >= 500)
        faults.add(`${route.name} ${JSON.stringify(sent)}`);
    // The first type names no boundary at all, the second one fits the cut-off file.
    for (const type of ["multipart/form-data", "multipart/form-data; boundary=x"])
      if ((await admin.send(route.method, path, cutOffFile, { "content-type": type })).status >= 500)
        faults.add(`${route.name} ${type}`);
  }
  expect([...faults]).toEqual([]);
}, 240_000);

test("each text and list has a limit, and nothing is kept that no route declares", async () => {
  const admin = await TestClient.signedIn(server.address, "service@vexo.example");
  const faults = new Set<string>();
  for (const route of routes.filter(({ method, body }) => /POST|PUT/.test(method) && body)) {
    const [{ path, body }] = attemptsAt(route);
    for (const { member, sent } of oversized(route.body as Shape)) {
      const { status, text } = await admin.send(route.method, path, sent);
      // A 400 for any other reason doesn't count, or a body that is wrong elsewhere would hide a
      // missing limit.
      const isRefused = status === 413 || (status === 400 && /more than/.test(text));
      if (!isRefused) faults.add(`${route.name} takes any ${member}`);
    }
    // The answer doesn't matter here, as the stored rows are searched for the marker after the
    // walk.
    await admin.send(route.method, path, {
      ...Object(body),
      undeclared: `${KEPT_BY_NOBODY} ${"x".repeat(20_000)}`,
    });
  }
  const kept = storedRows(server.dataFolder).filter(
    ({ table, item }) => !keepAll.includes(table) && item.includes(KEPT_BY_NOBODY),
  );
  expect([...faults, ...kept.map(({ table }) => `${table} keep what nobody declares`)]).toEqual([]);
}, 240_000);

/** Bodies that fit but for one text or list, which is beyond its limit. */
function* oversized(shape: Shape, member = "body"): Generator<{ member: string; sent: unknown }> {
  // Goes down the shape and yields one body for each limit. A name of at most 100 characters and a
  // list of at most 5 give one body with 101 characters and one with 6 items. Where no limit is
  // declared, a size just above a million is tried, so that its absence shows.
  const { type, items, properties = {}, anyOf } = shape;
  if (anyOf) yield* oversized(anyOf[0], member);
  else if (shape.enum || "const" in shape) return;
  else if (type === "string") yield { member, sent: "x".repeat((shape.maxLength ?? 1_000_000) + 1) };
  else if (type === "array" && items) {
    const item = valueFor(items, member, idCalled, false);
    yield { member, sent: Array.from({ length: (shape.maxItems ?? 1_000_000) + 1 }, () => item) };
    for (const { member: name, sent } of oversized(items, member)) yield { member: name, sent: [sent] };
  }
  for (const [name, below] of Object.entries(properties))
    for (const { member: at, sent } of oversized(below, name))
      yield { member: at, sent: { ...Object(valueFor(shape, "", idCalled, false)), [name]: sent } };
}

/** Requests for a route with ids of the examples. Where a parameter doesn't name its kind, every kind is tried. */
function attemptsAt(route: ListedRoute): { path: string; body: unknown; hasId: boolean }[] {
  const parameters = Array.from(route.path.matchAll(/:(\w+)/g), ([, name]) => name);
  // If the samples have an id for every parameter, the fallback isn't needed and one round is
  // enough. Otherwise a round is made for each sample, and all unknown parameters of a path get
  // the same id.
  const fallbacks = parameters.every(idCalled) ? [""] : samples.map(({ id }) => id);
  return fallbacks.flatMap((fallback) =>
    [true, false].map((withIds) => {
      const path = route.path.replace(/:(\w+)/g, (_, name) => encodeURIComponent(idCalled(name) ?? fallback));
      const query = new URLSearchParams(Object(valueFor(route.query ?? {}, "", idCalled, withIds)));
      const body = route.body && valueFor(route.body, "", idCalled, withIds);
      return { path: `${path}?${query}`, body, hasId: parameters.length > 0 };
    }),
  );
}

function idCalled(name: string): string | undefined {
  // Turns the empty text into undefined, which the fallback in attemptsAt depends on.
  return firstIdCalled(name) || undefined;
}

/** A company that has nothing to do with the examples, with its administrator signed in. */
async function newCompany(): Promise<TestClient> {
  const email = "admin@stranger.example";
  const client = await TestClient.signedIn(server.address, "service@vexo.example");
  await client.post("admin/client/", {
    name: "Stranger",
    users: [{ email, name: "Stranger", roles: ["Admin"] }],
  });
  const outbox = join(server.dataFolder, "outbox");
  const mails = await Promise.all(
    (await readdir(outbox)).map((name) => readFile(join(outbox, name), "utf8")),
  );
  // If no mail went to the address, the link is empty and the URL constructor throws, so the setup
  // fails here.
  const [link] = /http\S+/.exec(mails.find((mail) => mail.includes(email)) ?? "") ?? [""];
  const reset = Object.fromEntries(new URL(link).searchParams);
  await client.post("account/setpassword/", { ...reset, password: DEMO_PASSWORD, agreeTCs: "on" });
  // The client was signed in with the service account until now. If that session went on, the walk
  // would test the wrong rights.
  expect((await client.signIn(email)).json.tenantName).toBe("Stranger");
  return client;
}
