import { afterAll, beforeAll, expect, test } from "vitest";
import { Restrictor } from "../../src/base/templates/restrictor.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import type { TestClient } from "../testing/TestClient.ts";

let examples: Examples;
beforeAll(async () => {
  examples = await signInExamples();
});
afterAll(() => examples.server.end());

const global = { targetType: "client", targetId: "ALL", triggers: ["edit"] };

/** Keeps a filter at a path, and returns how it reads later. */
async function keepFilter(client: TestClient, path: string, text: string) {
  const sent = { ...global, name: text, view: "All", restrictor: Restrictor.serializer(text) };
  const { json } = await client.post(path, sent);
  const id: string = json.roleId ?? json.taskId;
  const read = async () => {
    const all: (typeof json)[] = (await client.get(path)).json;
    return Restrictor.converter(all.find((each) => (each.roleId ?? each.taskId) === id).restrictor);
  };
  return { id, read };
}

test("filters go on meaning a tag that gets another name, also those of partners and those from an old window", async () => {
  const { admin, partner } = examples;
  const syncSettings = [{ categories: [], shared: true }];
  const { templateId } = (await admin.post("template/", { published: true, syncSettings })).json;
  const shared = { templateIds: [templateId], syncInject: true };
  const board = (await admin.post("tag/", { name: "Board", ...shared })).json;
  await partner.post("tag/", { name: "Board" });
  const roles = await Promise.all(
    ["not $tag:Board AND a:1", '$tag:"Board" AND a:1', "$tag:Boards"].map((text) =>
      keepFilter(admin, "account/role/", text),
    ),
  );
  const workflow = await keepFilter(admin, "task/notification/", "$tag:Board");
  const theirs = [
    await keepFilter(partner, "account/role/", "not $tag:Board"),
    await keepFilter(partner, "account/role/", "$tag:Board AND a:1"),
  ];
  const read = () => Promise.all([...roles, workflow, ...theirs].map((filter) => filter.read()));

  await admin.put(`tag/${board.tagId}`, { name: "Board Papers" });
  expect(await read()).toEqual([
    'not $tag:"Board Papers" AND a:1',
    '$tag:"Board Papers" AND a:1',
    '$tag:"Boards"',
    '$tag:"Board Papers"',
    'not $tag:"Board" AND not $tag:"Board Papers"',
    '$tag:"Board" AND a:1 OR\n$tag:"Board Papers" AND a:1',
  ]);

  const restrictor = Restrictor.serializer("not $tag:Board AND a:2");
  await admin.put(`account/role/${roles[0].id}`, { restrictor });
  expect(await roles[0].read()).toBe('not $tag:"Board Papers" AND a:2');
  await admin.put(`tag/${board.tagId}`, { name: 'Board 3"' });
  expect(await roles[0].read()).toBe(`not $tag:"${board.tagId}" AND a:2`);
});
