/*
 * Checks how the server's times and memory grow with the number of documents, by running the same
 * requests against one server with 100 documents and another with 10,000. Both are set up once and
 * stay running, and compareSizes sets them side by side, the smaller one first as the baseline.
 * The order of the tests matters: memory is read after the requests have run, and the restarts
 * come last because they replace the servers that the clients have signed in to.
 */
import { execFileSync } from "node:child_process";
import { rm } from "node:fs/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { spawnServer } from "../../server/testing/spawnServer.ts";
import { TestClient } from "../../server/testing/TestClient.ts";
import { compare } from "../compare.ts";
import { entriesOf, folderWith } from "./folderWith.ts";

/**
 * The searches ask for numbers such as PO-000077, so the smaller size must stay above 77 for both
 * servers to have a match.
 */
const sizes = [100, 10_000];
const ENTRIES = 500;

interface Company {
  title: string;
  folder: string;
  server: Awaited<ReturnType<typeof spawnServer>>;
  client: TestClient;
}

const companies: Company[] = [];

beforeAll(async () => {
  for (const size of sizes) {
    const folder = await folderWith(size, ENTRIES);
    const server = await spawnServer(folder);
    const client = await TestClient.signedIn(server.address, "inspector@vexo.example");
    companies.push({ title: `${size} documents`, folder, server, client });
  }
});

afterAll(async () => {
  for (const { server, folder } of companies) {
    await server.end();
    await rm(folder, { recursive: true });
  }
});

test("one PUT with the request after it", async () => {
  // Holds the latest answer for each company, so that each PUT builds on the document as the
  // server last returned it.
  const documents = new Map<Company, { formId: string }>();
  for (const company of companies)
    documents.set(company, (await company.client.get("form/?search=PO-000042")).json.forms[0]);
  // Counts downward, so each PUT stores new values. The order becomes PO-0000-1, PO-0000-2 and so
  // on, which cannot be mistaken for the number of another document in the searches below.
  let round = 0;
  await compareSizes("One PUT with the request after it (below 3)", async (company) => {
    const document = documents.get(company);
    const answer = await company.client.put(`form/${document?.formId}`, {
      ...document,
      data: entriesOf(--round, ENTRIES),
    });
    expect(answer.status).toBe(200);
    documents.set(company, answer.json);
    // Work that the server does right after answering the PUT would delay this request, so it
    // counts as well.
    await company.client.get("account/xsrf");
  });
});

test.each([
  ["The latest 100 (below 3)", ""],
  ["A search that finds one (below 3)", "search=PO-000077"],
  ["A search that finds all (below 3)", "search=zipper"],
  ["A search with a star (below 3)", "search=PO*000077"],
  ["A search for a field's value (below 3)", "fieldValues=order:PO-000077"],
  ["A search for two letters (below 3)", "search=zq"],
  ["A search with many stars (below 3)", "search=a*a*a*a*a*a*a*a*!"],
])("%s", (title, query) =>
  compareSizes(title, async ({ client }) => expect((await client.get(`form/?${query}`)).status).toBe(200)),
);

// A remark from entriesOf has just three words, so these four can never meet in one of them, and
// no value ends the search early.
test("a search whose parts stand in every document, but never in one value", () =>
  compareSizes(
    "A search that has to read every value",
    async ({ client }) => void (await client.get("form/?search=seam*zipper*lining*hem")),
    3,
  ));

test("a request during a search that has to read every value", async () => {
  // Started but not awaited, so that the small requests meet servers that are still searching.
  // They are awaited at the end, which keeps them out of the next test.
  const searches = companies.map(({ client }) => client.get("form/?search=seam*zipper*lining*hem"));
  await compareSizes("A request during the slowest search (below 3)", async ({ client }) => {
    await client.get("tag/");
  });
  await Promise.all(searches);
});

test("memory, after all of that", () => {
  // ps gives the resident memory in kilobytes: 204,800 becomes 200 MB.
  const megabytes = companies.map(
    ({ server }) => Number(execFileSync("ps", ["-o", "rss=", "-p", `${server.pid}`])) / 1024,
  );
  const lines = megabytes.map(
    (size, index) =>
      `  ${companies[index].title}: ${size.toFixed(0)} MB, ${(size / megabytes[0]).toFixed(1)} times the baseline`,
  );
  console.log(["Memory (below 2)", ...lines].join("\n"));
});

test("the start", async () => {
  const restart = async (company: Company) => {
    await company.server.end();
    // Stored in the company, so that the next round and afterAll end the server that is running
    // now.
    company.server = await spawnServer(company.folder);
  };
  await compareSizes("The start (below 3)", restart, 5);
});

function compareSizes(
  title: string,
  work: (company: Company) => Promise<void>,
  rounds?: number,
): Promise<void> {
  // Each company becomes one entry under its title, and compare does the timing. Without rounds it
  // gets undefined.
  return compare(
    title,
    Object.fromEntries(companies.map((company) => [company.title, () => work(company)])),
    rounds,
  );
}
