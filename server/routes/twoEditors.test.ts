import { afterAll, beforeAll, expect, test } from "vitest";
import { withChanges } from "../../src/base/values/applyChange.ts";
import { isSameData } from "../../src/base/values/isSameData.ts";
import { idsCalled, type Shape, storedRows } from "../testing/exampleIds.ts";
import { startTestServer, TestClient } from "../testing/TestClient.ts";
import type { ListedRoute } from "./helpTests.ts";

type Entry = Record<string, unknown>;

/** Every other route that changes a record is tried, also one that is added later. */
const untried = [
  // The later of two changes is refused as a conflict. Of a list, its device joins both.
  "form/:formId",
  "list/:listId",
  "template/:templateId",
  // A single value, mark or file: the later one counts.
  "businessCategories",
  "ebi/file",
  "ebi/workspace",
  "export",
  "form/:formId/sync",
  "form/:formId/sync/:tenantId",
  "form/:formId/tag/:tagId",
  "form/:formId/watch",
  "navigation/filter/:id",
  "template/:templateId/settings/chat",
  "template/:templateId/settings/syncmatchmode",
  "user/:userId/settings/photo",
  // An order: what its sender doesn't know stays behind the others.
  "businessCategories/reorder",
  "template/sort",
  // JSON of any form, without room for more: the window adds its changes to what is stored.
  "account/odbcexports",
  "template/:templateId/settings/accessrestrictions",
  "template/:templateId/settings/eventmappings",
  "template/:templateId/settings/foreignkeysettings",
  "template/:templateId/settings/location",
  "template/:templateId/settings/primarykeystringtemplates",
  "template/:templateId/sync/settings",
  "tenant/settings",
  // Its answer is empty: attachments.test.ts tries it.
  "attachments/:id",
];

const file = new TextEncoder().encode(
  '--x\r\nContent-Disposition: form-data; name="files"; filename="a.txt"\r\n\r\nabc\r\n--x--\r\n',
);

let server: Awaited<ReturnType<typeof startTestServer>>;
/** An administrator, and customer service, which alone may change some records. */
let clients: TestClient[];
let routes: ListedRoute[];
/** What names such as "userIds" stand for among the examples. */
const examples = new Map([["k", ["order", "lot", "supplier", "verdict"]]]); // filters name fields

beforeAll(async () => {
  server = await startTestServer();
  const users = ["admin@vexo.example", "service@vexo.example"];
  clients = await Promise.all(users.map((user) => TestClient.signedIn(server.address, user)));
  routes = (await clients[0].get("test/routes")).json;
});
afterAll(() => server.end());

test("two people change different fields of a record, and different entries of its lists: both changes are there", async () => {
  const faults: string[] = [];
  const changing = routes.filter(({ method }) => method === "PUT");
  expect(changing.map(({ path }) => path)).toEqual(expect.arrayContaining(untried));
  for (const route of changing.filter(({ path }) => !untried.includes(path))) {
    const record = (await openRecord(route, clients[0])) ?? (await openRecord(route, clients[1]));
    if (!record) faults.push(`${route.path} can't be tried`);
    else faults.push(...(await record.changeTwice()).map((name) => `${route.path} loses ${name}`));
  }
  expect(faults).toEqual([]);
}, 240_000);

test.each([
  ["what its user had sent", "Sent", undefined],
  ["a colleague's value", "Theirs", "Theirs"],
])(
  "a value that is taken back gives way to the former one, which was none: %s",
  async (_, group, expected) => {
    const { tagId } = (await clients[0].post("tag", { name: group, group })).json;
    const sent = {
      changedFrom: {},
      takenBack: { group: ["Other", "Sent"], tagId: [tagId], tenantId: [null] },
    };
    const { json } = await clients[0].put(`tag/${tagId}`, sent);
    expect([json.tagId, json.name, json.group]).toEqual([tagId, group, expected]);
    expect(json).not.toHaveProperty("takenBack");
  },
);

/** A record that two people have loaded. */
class EditedRecord {
  /** Members that the server stores as they are sent. */
  readonly #members: string[] = [];

  constructor(
    readonly client: TestClient,
    readonly path: string,
    readonly shapes: Record<string, Shape>,
    public loaded: Entry,
  ) {}

  /** Finds out what can be changed. Returns whether that is enough for two people. */
  async explore(): Promise<boolean> {
    for (const name of Object.keys(this.shapes).filter((each) => each !== "lastChange")) {
      const value = this.#otherValues(name)[0];
      const { status, json } = await this.#save({ [name]: value });
      if (status >= 400 || !isSameData(json?.[name], value)) continue;
      this.#members.push(name);
      this.loaded = { ...this.loaded, ...json };
    }
    return this.#members.length > 1 || this.#members.some((name) => Array.isArray(this.loaded[name]));
  }

  /** Returns the members in which a change was lost. */
  async changeTwice(): Promise<string[]> {
    const [one, other, expected]: Entry[] = [{}, {}, {}];
    for (const [place, name] of this.#members.entries()) {
      const value = this.loaded[name];
      const [mine, theirs] = this.#otherValues(name);
      if (Array.isArray(value)) {
        one[name] = [...value, mine].flat();
        other[name] = [...value.slice(1), theirs].flat();
        expected[name] = [...value.slice(1), mine, theirs].flat();
      } else (place % 2 ? one : other)[name] = expected[name] = mine;
    }
    await this.#save(one);
    const { json } = await this.#save(other);
    return Object.keys(expected).filter((name) => !isSameData(sorted(json?.[name]), sorted(expected[name])));
  }

  #save(changes: Entry) {
    return this.client.put(this.path, withChanges(this.loaded, { ...this.loaded, ...changes }));
  }

  /** Values that the record doesn't hold yet. */
  #otherValues(name: string): unknown[] {
    const held = [this.loaded[name]].flat();
    const isHeld = (entry: unknown) => held.some((other) => isSameData(entry, other));
    return [0, 1, 2, 3]
      .map((variant) => valueFor(this.shapes[name], name, variant))
      .filter((value) => ![value].flat().some(isHeld));
  }
}

/** Creates a record of the route's kind, or takes an example. */
async function openRecord(route: ListedRoute, client: TestClient): Promise<EditedRecord | undefined> {
  const { properties = {} } = (route.body ?? {}) as Shape;
  const created = await create(route.path.replace(/\/:\w+$/, ""), client);
  const ids = Object.values(created).filter((value) => typeof value === "string"); // one of these texts is its id
  const parameter = /.*:(\w+)/.exec(route.path)?.[1];
  const made = crypto.randomUUID(); // some ids are made by the devices
  for (const id of parameter ? [...ids, ...examplesOf(parameter), made] : [""]) {
    const path = filled(route.path.replace(`:${parameter}`, encodeURIComponent(id)));
    const { status, json } = await client.put(path, { ...requiredOf(route.body), ...created });
    const record = new EditedRecord(client, path, properties, { ...created, ...json });
    if (status < 400 && (await record.explore())) return record;
  }
  return undefined;
}

async function create(path: string, client: TestClient): Promise<Entry> {
  const route = routes.find((each) => each.method === "POST" && each.path === path);
  if (!route) return {};
  const bodies = route.body ? [valueFor(route.body, "", 0), requiredOf(route.body)] : [file];
  for (const body of bodies) {
    const headers = body === file ? { "content-type": "multipart/form-data; boundary=x" } : {};
    const { status, json } = await client.send("POST", filled(path), body, headers);
    if (status < 400) return [json].flat()[0] ?? {};
  }
  return {};
}

/** A path with ids of the examples in place of its parameters. */
function filled(path: string): string {
  return path.replace(/:(\w+)/g, (_, name) => examplesOf(name).at(-1) ?? "");
}

function requiredOf({ properties = {}, required = [] }: Shape = {}): Entry {
  return Object.fromEntries(required.map((name) => [name, valueFor(properties[name], name, 0)]));
}

/** One of several values that fit a schema. */
function valueFor(shape: Shape, name: string, variant: number): unknown {
  const { type, items = {}, properties = {}, anyOf, pattern } = shape;
  if (anyOf) return valueFor(anyOf[0], name, variant);
  if (shape.enum) return shape.enum[variant % shape.enum.length];
  if (type === "array") return [valueFor(items, name, variant)];
  if (type === "boolean") return name === "isValid" || variant % 2 === 0;
  if (type === "number" || type === "integer") return variant + 1;
  if (type === "object") {
    const members = Object.entries(properties).map(([key, each]) => [key, valueFor(each, key, variant)]);
    return members.length ? Object.fromEntries(members) : { key: `${variant}` };
  }
  if (name === "decimalSeparator") return ".,"[variant % 2];
  if (/email|userName/i.test(name)) return `editor${variant}@vexo.example`;
  if (pattern === "^\\D$") return "' _:"[variant];
  return examplesOf(name)[variant] ?? `2026-01-0${variant + 1}`;
}

function examplesOf(name: string): string[] {
  if (!examples.has(name)) examples.set(name, idsCalled(name, storedRows(server.dataFolder)));
  return examples.get(name) ?? [];
}

/** Where both have added to a list, any order will do. */
function sorted(value: unknown): unknown {
  return Array.isArray(value) ? value.map((entry) => JSON.stringify(entry)).sort() : value;
}
