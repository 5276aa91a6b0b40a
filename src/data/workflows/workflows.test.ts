/*
 * Creates tasks of eight types on a server, loads them back through a fresh collection and
 * compares the two. A second test reads only the errors that the field checks report. The tasks
 * share one target, and the connection opened before the tests is closed after them.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { Collection } from "../../base/records/Collection";
import { connectToServer } from "../testing/connectToServer";
import { EmailTask } from "./EmailTask";
import { FileHook } from "./FileHook";
import { NotificationTask } from "./NotificationTask";
import { TagTask } from "./TagTask";
import { TaskManagementTask } from "./TaskManagementTask";
import { TranslationTask } from "./TranslationTask";
import { WatchlistTask } from "./WatchlistTask";
import { Webhook } from "./Webhook";

const target = { targetType: "client", targetId: "T1" };
const trigger = { ...target, triggers: [1], restrictor: "order:1" };

let server: Awaited<ReturnType<typeof connectToServer>>;
beforeAll(async () => {
  server = await connectToServer();
});
afterAll(() => server.end());

test.each([
  new EmailTask({ ...trigger, subject: "{title}" }),
  new NotificationTask(trigger),
  new WatchlistTask(trigger),
  new TagTask({ ...trigger, tagIds: ["1"] }),
  new TaskManagementTask({ ...trigger, taskEventTypeId: "1" }),
  new FileHook({ ...trigger, server: "files.example", username: "a", password: "b" }),
  new Webhook({ ...trigger, url: "https://hook.example" }),
  new TranslationTask({ ...target, from: "a", to: "b", target: "de" }),
])("the server keeps a task %#, and gives it back as it was", async (task) => {
  expect(task.errors).toEqual({});
  // The cast is for the type checker only; at run time this is the task's own class, so its own
  // storage path is used.
  const Class = task.constructor as typeof EmailTask;
  task.setByName({ environments: [2] });
  await Class.storage().create(task as EmailTask);
  const tasks = new Collection(Class, { storage: Class.storage() });
  await tasks.load();
  // The time of change may differ after storing, so it is not compared. The lookup below relies on
  // create having put an id into the task, which was built without one.
  const { lastChange, ...kept } = task.getData();
  expect(tasks.find(task.taskId)?.getData()).toMatchObject(kept);
});

test("an export that the company arranges needs its arrangement", () => {
  const errorsOf = (exportType: string) =>
    Object.keys(new Webhook({ ...trigger, url: "x", exportType }).errors);
  // Without an exportMappingId, "mapping" fails the check in FormExport, while "list" passes it.
  expect([errorsOf("mapping"), errorsOf("list")]).toEqual([["exportMappingId"], []]);
  expect(Object.keys(new TagTask({ ...target, triggers: [], tagIds: [] }).errors)).toEqual([
    "triggers",
    "tagIds",
  ]);
});
