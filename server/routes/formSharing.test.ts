import { afterAll, beforeAll, expect, test } from "vitest";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";
import type { TestClient } from "../testing/TestClient.ts";

let examples: Examples;
let formId: string;

beforeAll(async () => {
  examples = await signInExamples();
  const [{ templateId }] = (await examples.admin.get("form/?search=FO-10244")).json.forms;
  ({ formId } = (await examples.admin.post("form/", { templateId, title: "Handed on" })).json);
});
afterAll(() => examples.server.end());

async function toldTo(client: TestClient): Promise<string[]> {
  const all: { text: string; formIds: string[] }[] = (await client.get("notification/")).json;
  return all.filter(({ formIds }) => formIds.includes(formId)).map(({ text }) => text);
}

test("one-time editing allows one edit, and ends for all who had it", async () => {
  const { admin, inspector } = examples;
  const users: { userId: string; email: string }[] = (await admin.get("users/profile/")).json;
  const granted = users.filter(({ email }) => /^(inspector|analyst)@/.test(email));
  for (const { userId } of [...granted, ...granted])
    await admin.put(`form/${formId}/authorizations/${userId}`, { edit: false, endCount: 1 });
  expect(await toldTo(inspector)).toEqual(["Handed on<br>Ingrid Solberg gave you access"]);

  const taken = (await inspector.get(`form/${formId}?applyLock=true`)).json;
  expect(taken.permitted).toHaveLength(2);
  expect((await inspector.put(`form/${formId}`, taken)).json).toMatchObject({
    editable: false,
    permitted: [],
  });
});

test("a partner is told once of a document that is handed over twice", async () => {
  const { admin, partner } = examples;
  const [{ clientId }] = (await admin.get("account/link/")).json;
  await admin.put(`form/${formId}/sync/${clientId}`);
  expect((await admin.put(`form/${formId}/sync/${clientId}`)).json).toMatchObject({
    editable: false,
    sync: { clientId },
  });
  expect(await toldTo(partner)).toEqual(["Handed on<br>Shared by Ingrid Solberg, Fjellheim Outdoor"]);
});
