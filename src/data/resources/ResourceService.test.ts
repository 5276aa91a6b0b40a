/*
 * Runs ResourceService against a test server that can be told to fail or drop a request on a given
 * path. The tests share that server and the global collections, and build on each other: the
 * templates and tags loaded by the first are what the later ones change, outdate or reload. Most
 * results are read from the server's log of requests or from Templates.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { Account } from "../../core/session/Account";
import { Lists } from "../lists/Lists";
import { TagService } from "../tags/TagService";
import { Tags } from "../tags/Tags";
import { Templates } from "../templates/Templates";
import { connectToServer } from "../testing/connectToServer";
import { ResourceService } from "./ResourceService";

let server: Awaited<ReturnType<typeof connectToServer>>;

beforeAll(async () => {
  server = await connectToServer();
});
afterAll(() => server.end());

test("a new device gets templates and the lists that they use; what was never loaded stays so", async () => {
  // Only a collection that is loaded gets reloaded, so of the four shared ones just the tags are
  // asked for below.
  await Tags.load();
  server.requests.length = 0;
  await ResourceService.sync();
  const { requests } = server;
  const lastTemplate = requests.findLastIndex((request) => request.startsWith("GET template/"));
  // Lists must wait for the templates, which say which lists the device needs.
  expect(requests.indexOf("POST list/sync/")).toBeGreaterThan(lastTemplate);
  expect(requests.filter((request) => !/template|list|file/.test(request))).toEqual(["GET tag/"]);
  const used = new Set(Templates.records.flatMap(({ lists }) => lists.map(({ listId }) => listId)));
  expect(Lists.records.length).toBeGreaterThan(0);
  expect(Lists.records.every(({ listId = "" }) => used.has(listId))).toBe(true);

  const tags = await TagService.getAuthorizedTags(Templates.records[0].templateId ?? "");
  expect(tags[0]?.name).toBeTruthy();
});

test("a synchronisation that was cut off is taken up, one that was finished isn't", async () => {
  vi.spyOn(Account, "isLoggedIn").mockReturnValue(true);
  vi.spyOn(Account, "renew").mockResolvedValue();
  // The templates arrive but the lists don't, so the session isn't marked as synchronised.
  await server.client.order({ path: "list/sync", drop: "request" });
  await expect(ResourceService.sync()).rejects.toThrow();
  const sync = vi.spyOn(ResourceService, "sync");
  // The first call synchronises and marks the session; the second finds the mark and returns.
  await ResourceService.finishSync();
  await ResourceService.finishSync();
  expect(sync).toHaveBeenCalledOnce();

  // With no template in the answer nothing fails, yet the session stays unmarked. The spy thus
  // counts three calls: one from finishSync above, the direct one, and one more from finishSync.
  await server.client.order({ path: "template/status", status: 200, body: [] });
  await ResourceService.sync();
  await ResourceService.finishSync(); // the company's first template may have been published meanwhile
  expect(sync).toHaveBeenCalledTimes(3);
  expect(Templates.records).not.toEqual([]);

  // An empty list of documents lacks no template, so only the check that the device has one at all
  // can start this synchronisation.
  Templates.loadData([]);
  await ResourceService.syncFor([]); // a list of no documents was loaded
  expect(Templates.records).not.toEqual([]);
});

test("a document whose template was changed since brings the new one", async () => {
  const [template] = Templates.records;
  const { templateId, lastChange, titleTpl } = template;
  template.set({ titleTpl: "Old", lastChange: "2020-01-01T00:00:00.000Z" });
  // A template with changes of its own is never taken for outdated, so the change is committed
  // first.
  template.commit();
  await server.client.order({ path: "template/status", status: 500 });
  // A failure is only reported here, because an older template is at hand. Without one, syncFor
  // would reject.
  await ResourceService.syncFor([{ templateId, templateChange: lastChange }]); // can be read all the same
  expect(template.titleTpl).toBe("Old");
  await ResourceService.syncFor([{ templateId, templateChange: lastChange }]);
  expect(template).toMatchObject({ titleTpl, lastChange });

  server.requests.length = 0;
  // The template is now as new as the document says, so nothing is asked.
  await ResourceService.syncFor([{ templateId, templateChange: lastChange }]);
  expect(server.requests).toEqual([]);
});

test("what is newer comes while somebody chooses; where nothing answers, the present templates stay", async () => {
  const [{ templateId }] = Templates.records;
  await server.client.delete(`template/publish/${templateId}`);
  const isHidden = () => Templates.findBy("templateId", templateId)?.hidden;
  // This request goes ahead of the synchronisation. Once it is dropped, the templates aren't asked
  // for and the withdrawn one stays visible.
  await server.client.order({ path: "account/xsrf", drop: "request" });
  await ResourceService.fetchNews();
  expect(isHidden()).toBe(false);
  await ResourceService.fetchNews();
  expect(isHidden()).toBe(true);

  const changed = vi.fn();
  Templates.events.on("update", changed);
  await ResourceService.fetchNews();
  expect(changed).not.toHaveBeenCalled(); // each change would be written, and drawn
});

test("a collection that can't be reloaded fails the whole, and the rest goes on", async () => {
  // The tags are loaded by now, so they are reloaded beside the templates, and their failure
  // rejects the whole call.
  await server.client.order({ path: "tag", status: 500 });
  await expect(ResourceService.sync()).rejects.toMatchObject({ response: { status: 500 } });
});
