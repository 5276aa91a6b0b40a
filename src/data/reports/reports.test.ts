/*
 * Takes report files and access records through a test server that is started once for all tests
 * here. One test follows a file from upload to download address, the other looks at what
 * AccessModel sends before and after its record has an id.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { Collection } from "../../base/records/Collection";
import { connectToServer } from "../testing/connectToServer";
import { AccessModel } from "./AccessModel";
import { FilesModel } from "./FilesModel";
import { Insights } from "./Insights";

let server: Awaited<ReturnType<typeof connectToServer>>;
beforeAll(async () => {
  server = await connectToServer();
});
afterAll(() => server.end());

function formWith(part: string, content: string): FormData {
  const form = new FormData();
  form.append(part, new File([content], "sales.pbix"));
  return form;
}

test("a report's file goes up, is replaced and fetched", async () => {
  const [{ fileName }] = await Insights.getUploadPbixFile(formWith("files", "old"));
  // The replacement is asked for by file name; the id to look for comes from its answer.
  const { fileId } = await Insights.getReplacePbixFile(fileName, formWith("file", "new"));
  const files = new Collection(FilesModel, { storage: FilesModel.storage() });
  await files.load();
  expect(files.find(fileId)?.fileName).toBe(fileName);
  expect((await Insights.getDownloadPbixFile(fileName, fileId)).url).toBeTruthy();
});

test("access to a report is sent whole, a new one under the device's name for it", async () => {
  const access = new AccessModel({ resourceId: "r1", userIds: ["a", "b"] });
  const { body } = AccessModel.storage().settings;
  // While the record is new, body adds its key as clientId.
  expect(body?.(access.toStored(), access)).toMatchObject({ clientId: access.key, userIds: ["a", "b"] });
  // Creating gives the record its id, so that body leaves clientId out below.
  await AccessModel.storage().create(access);
  expect(access.embeddedBiAccessId).toBeTruthy();
  // The same users in another order count as no change.
  access.set({ userIds: ["b", "a"] });
  expect(access.isChanged).toBe(false);
  expect(body?.(access.toStored(), access)).not.toHaveProperty("clientId");
});
