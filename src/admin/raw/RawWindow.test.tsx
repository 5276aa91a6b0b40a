/*
 * Drives the raw settings window in a browser against a stubbed server, and checks the requests as
 * well as the text shown. Some tests let `serveLists` answer and compare the log of writes it
 * returns; others stub `fetch` themselves, to lose, echo or remember a body. `lists` is rebuilt
 * before each test, so a test may change what the server holds halfway through.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Template } from "../../data/templates/Template";
import { button } from "../../ui/testing/button";
import { drawScreen } from "../../ui/testing/draw";
import { UI } from "../../ui/UI";
import { serveLists } from "../testing";
import RawWindow from "./RawWindow";

const tags = { name: "Tags", path: "tag/{id}", idProperty: "tagId" };
const area = page.getByLabelText("JSON", { exact: true });
const text = () => (area.element() as HTMLTextAreaElement).value;

let lists: Record<string, Record<string, unknown>[]>;
beforeEach(() => {
  lists = { "tag/": ["1", "2", "3"].map((tagId) => ({ tagId })) };
});

async function open(endpoint: { name: string; path: string }, failing?: string[]) {
  // The server has to be in place before the window is drawn: a single endpoint is loaded without
  // being chosen, and the text area is enabled once its text is there.
  const writes = serveLists(lists, failing);
  drawScreen(RawWindow, { endpoints: [endpoint] });
  await expect.element(area).toBeEnabled();
  return writes;
}

async function save(edited: string) {
  await area.fill(edited);
  await button("Save").click();
}

test("a save that fails in part keeps the text, and the next one sends only the rest", async () => {
  const failing = ["PUT tag/3"];
  const writes = await open(tags, failing);
  // Item 1 is missing and gets deleted, the first item has no id and gets created, 2 and 3 are
  // changed. The braces inside the name must not be taken for the bounds of an item, and the
  // uneven spaces show whether the other items stay as typed.
  await save('[{"name":" {New} "}, {"name":"B","tagId":"2"},   {"tagId":"3","a":1}]');
  await expect
    .poll(text)
    .toMatch(/"name": " \{New\} ",\s+"tagId": "new"\s+\}, \{"name":"B","tagId":"2"\}, {3}\{/);
  // `splice(0)` also empties the log, so the comparison after the second save sees that save's
  // requests alone.
  expect(writes.splice(0)).toEqual([
    'DELETE tag/1 {"tagId":"1"}',
    'POST tag/ {"name":"{New}"}',
    'PUT tag/2 {"name":"B","tagId":"2","changedFrom":{"name":null}}',
    'PUT tag/3 {"tagId":"3","a":1,"changedFrom":{"a":null}}',
  ]);
  failing.pop();
  lists["tag/"] = [{ tagId: "2" }, { tagId: "3" }, { tagId: "new" }, { tagId: "a colleague's" }];
  await button("Save").click();
  await expect.element(page.getByText("Saved.")).toBeVisible();
  // Item 3 goes out again because its failed write never reached the baseline. Item 2 and the new
  // one are skipped, as their JSON equals what was last sent; this compares texts, so the new
  // `tagId` must come last in both.
  expect(writes).toEqual(['PUT tag/3 {"tagId":"3","a":1,"changedFrom":{"a":null}}']);
  expect(JSON.parse(text())).toEqual(lists["tag/"]);
  await expect.element(button("Save")).toBeDisabled();
});

test("a typed text is given up only after a question, also for other settings", async () => {
  serveLists(lists);
  const general = { name: "General", path: "settings" };
  drawScreen(RawWindow, { endpoints: [tags, general] });
  const choice = page.getByRole("combobox", { name: "Settings" });
  const choose = async (name: string) => {
    await choice.click();
    await page.getByRole("option", { name }).click();
  };
  await choose("Tags");
  // `dispatchEvent` returns false once a listener has called `preventDefault`, so false means that
  // the browser would ask before leaving.
  const leavesPage = () => dispatchEvent(new Event("beforeunload", { cancelable: true }));
  expect(leavesPage()).toBe(true);
  await area.fill("mine");
  expect(leavesPage()).toBe(false);
  const leave = [() => userEvent.keyboard("{Escape}"), () => button("Get").click(), () => choose("General")];
  for (const way of leave) {
    await way();
    await button("No").click();
    await expect.element(choice).toHaveValue("Tags");
    expect(text()).toBe("mine");
  }
  await button("Get").click();
  await button("Yes").click();
  await expect.poll(text).toContain("tagId");
});

test("a new item that is changed after a lost answer is sent under its first key", async () => {
  const keys: (string | null)[] = [];
  vi.stubGlobal("fetch", async (_: string, { method, body, headers }: RequestInit) => {
    if (method !== "POST") return Response.json([]);
    keys.push(new Headers(headers).get("idempotency-key"));
    // The key is noted before the connection breaks, as if the server had received the item and
    // only its answer was lost.
    if (keys.length === 1) throw new TypeError("cut");
    return Response.json({ ...JSON.parse(String(body)), tagId: "new" });
  });
  drawScreen(RawWindow, { endpoints: [tags] });
  await expect.element(area).toBeEnabled();
  await save('[{ "name": "Frist" }]');
  await expect.element(button("Save")).toBeEnabled();
  await save('[{ "name": "First" }]');
  await expect.poll(() => keys.length).toBe(2);
  expect(keys).toEqual([expect.any(String), keys[0]]);
});

test("a list takes nothing but a list of distinct items", async () => {
  const writes = await open(tags);
  // In turn: no JSON, no list, broken JSON, an item that is no object, null, and a known id used
  // twice.
  for (const edited of ["", "{}", "[", "[1]", "null", '[{"tagId":"1"},{"tagId":"1","a":1}]'])
    await save(edited);
  await expect.element(page.getByText("Invalid JSON.")).toBeVisible();
  await save('[{"tagId":"1","codes":["9007199254740993",0.1,9007199254740993]}]'); // would end with 2
  await expect.element(page.getByText("9007199254740993 has too many digits")).toBeVisible();
  expect(writes).toEqual([]);
});

test("a single value keeps its form, and a web page is no answer", async () => {
  await open({ name: "Mode", path: "mode" });
  vi.stubGlobal("fetch", async (_: string, { body }: RequestInit) => new Response(body));
  for (const edited of ["2", "bare text", "null"]) {
    await save(edited);
    await expect.element(button("Save")).toBeDisabled();
    await expect.poll(text).toBe(edited);
  }
  const answerPage = vi.fn(async () => new Response("<html>Sign in to the hotel's network"));
  vi.stubGlobal("fetch", answerPage);
  await save("mine");
  await expect.poll(() => answerPage).toHaveBeenCalled();
  await expect.element(button("Save")).toBeEnabled();
  expect(text()).toBe("mine");
});

test("what others have set in the same settings meanwhile stays", async () => {
  let stored: object = { mode: 1, hosts: ["a", "b"] };
  // The stub stores a body just as it comes, so the merging must happen before sending. From
  // `["a", "b"]`, others dropped "a" and added "theirs" while the user added "mine": both changes
  // survive, and `mode` stays 2 because the user left it at 1.
  vi.stubGlobal("fetch", async (_: string, { body }: RequestInit) => {
    if (body) stored = JSON.parse(String(body));
    return Response.json(stored);
  });
  drawScreen(RawWindow, { endpoints: [{ name: "General", path: "settings" }] });
  await expect.element(area).toBeEnabled();
  stored = { mode: 2, hosts: ["b", "theirs"] };
  await save('{"mode": 1, "hosts": ["a", "b", "mine"], "theme": "dark"}');
  await expect
    .poll(() => JSON.parse(text()))
    .toEqual({ mode: 2, hosts: ["b", "mine", "theirs"], theme: "dark" });
});

test("what is taken back after a lost answer is taken back on the server, too", async () => {
  let stored = { tagId: "1", mode: 1 };
  let isCut = true;
  vi.stubGlobal("fetch", async (_: string, { body }: RequestInit) => {
    // The value is stored before the connection breaks. The window still knows `mode` 1, so the
    // restored text equals its baseline; only the remembered unanswered item makes it send again,
    // with 2 as the value changed from.
    if (body) stored = JSON.parse(String(body));
    if (body && isCut) throw new TypeError("cut");
    return Response.json(body ? stored : [stored]);
  });
  drawScreen(RawWindow, { endpoints: [tags] });
  await expect.element(area).toBeEnabled();
  const before = text();
  await save('[{ "tagId": "1", "mode": 2 }]');
  await expect.poll(() => stored.mode).toBe(2);
  // The first save must have ended before the second starts.
  await expect.element(button("Save")).toBeEnabled();
  isCut = false;
  await save(before);
  await expect.poll(() => stored).toMatchObject({ mode: 1, changedFrom: { mode: 2 } });
});

test("a template that was never uploaded has no settings yet", async () => {
  const ghost = vi.spyOn(UI, "ghostMsg");
  await drawScreen(RawWindow, { entity: new Template({ phantom: true }), endpoints: [tags] }).closed;
  expect(ghost).toHaveBeenCalledWith("Upload first.");
});
