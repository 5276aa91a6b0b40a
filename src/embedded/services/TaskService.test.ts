/*
 * Checks the task services together with the store, against a test server. Services are called as
 * a page would call them, and the outcome is mostly read back through the selectors.
 * `layer.server.client` acts as another user who changes records behind the store's back, and its
 * `order` prepares a special answer for a coming request: a delay, a status, a body or a lost
 * answer. `layer.server.requests` lists what was asked, and `layer.reported` the failures that
 * were reported instead of thrown.
 */
import { expect, test } from "vitest";
import { ownUsers } from "../people";
import type { StoredTask } from "../records/Task";
import { service } from "../services";
import { selectProfiles, selectTasks, selectTaskTypes, selectUnassignedTasks } from "../store/selectors";
import { resetStore, store } from "../store/store";
import { connectLayer } from "../testing/connectLayer";

const layer = connectLayer();
const tasks = service("ITaskService");
const titles = () => selectTasks(store).map(({ title }) => title);
/**
 * Finds the first match among the tasks in the store, so it depends on the query of the last load,
 * and gives undefined if there is none.
 */
const taskCalled = (title: string) => selectTasks(store).filter((task) => task.title.includes(title))[0];

/**
 * The copy keeps the id of the Nordvik task: `updateTask` with it renames that task, and
 * `removeTask` with its id removes that one.
 */
async function newTask(title: string): Promise<StoredTask> {
  await tasks.loadTasks();
  return { ...taskCalled("Visit Nordvik"), title };
}

test("tasks come with their people and types, and follow them without a request", async () => {
  await tasks.loadTasks();
  expect(taskCalled("Rework")).toMatchObject({
    assignee: { name: "Lotus Garment Works" },
    taskTypeInfo: { name: "Corrective Action" },
    taskMembers: [{ name: "Ingrid Solberg" }, { name: "Minh Tran" }],
  });
  expect(selectUnassignedTasks(store).map(({ title }) => title.slice(0, 5))).toEqual(["Catch", "First"]);

  layer.server.requests.length = 0;
  // Replacing the profiles sets off the service's subscription, which formats the loaded tasks
  // again. A member without a profile is dropped from `taskMembers`, so two become one.
  store.tenantUsers.setProfiles(selectProfiles(store).filter(({ name }) => name !== "Minh Tran"));
  expect(taskCalled("Rework").taskMembers).toMatchObject([{ name: "Ingrid Solberg" }]);
  expect(layer.server.requests).toEqual([]);
});

test("a colleague who came after the page was opened keeps the task, and is known when the list is loaded again", async () => {
  await tasks.loadTasks();
  const { client } = layer.server;
  const email = "new@vexo.example";
  const { userId } = (await client.post("users", { email, name: "New Colleague" })).json;
  const task = taskCalled("needle");
  // Changes the server only; the store still has the former assignee.
  await client.put(`taskevent/${task.id}`, { ...task, assigneeUserId: userId });
  // The refresh after the write loads the profiles anew and fails here, so the list has just the
  // answer of the write to go by.
  await layer.server.client.order({ path: "users/profile", status: 500 });
  // Only the description differs from `task`, so the assignee set meanwhile survives on the server
  // and comes back in the answer, with an id that no loaded profile has.
  await tasks.updateTask({ ...task, description: "Mine" }, task);
  expect(taskCalled("needle").assignee).toMatchObject({ userId, name: "Unknown" });
  expect(selectUnassignedTasks(store).map(({ title }) => title)).not.toContain(task.title);
  await tasks.refreshTasks();
  expect(taskCalled("needle").assignee?.name).toBe("New Colleague");
  await client.post("users", { email: "newer@vexo.example", name: "New Colleague" });
  // Loads no tasks: the new name reaches the list through the change of the profiles alone.
  await tasks.loadRelatedData(true);
  expect(taskCalled("needle").assignee?.name, "has a namesake").toBe(`New Colleague <${email}>`);
});

test("tasks keep the names of deleted users, who are offered for no other", async () => {
  const { client } = layer.server;
  await tasks.loadTasks();
  const task = taskCalled("needle");
  // The lengths of the two texts, 17 and 16, give the two users different email addresses.
  for (const deletion of ["marked as deleted", "deleted for good"]) {
    const { userId, ...user } = (
      await client.post("users", { email: `${deletion.length}@vexo.example`, name: deletion })
    ).json;
    await client.put(`taskevent/${task.id}`, { ...task, assigneeUserId: userId, memberIds: [userId] });
    if (deletion === "deleted for good") await client.delete(`users/${userId}`);
    else await client.put(`users/${userId}`, { ...user, userId, del: true });
    await tasks.refreshTasks();
    const { assignee, taskMembers } = taskCalled("needle");
    expect([assignee, ...taskMembers].map((person) => person?.name)).toEqual([deletion, deletion]);
    // The name stays readable on the task, but the list of people to choose from must leave it
    // out.
    expect(ownUsers().map(({ name }) => name)).not.toContain(deletion);
  }
});

test("a due date that is filtered for finds the tasks shown with it", async () => {
  await tasks.loadTasks();
  const day = taskCalled("needle").endAt?.slice(0, 10);
  // The filter holds a day, the request a moment: for `endAt` the service sends the midnight after
  // that day.
  await tasks.loadTasks({ query: { "endAt.eq": day } });
  expect(titles()).toEqual(["Inspect the next order of Lotus", "Check the needle records"]);
});

test("only the newest answer counts, and none from before a reset", async () => {
  await layer.server.client.order({ path: "taskevent", delay: 300 });
  const slow = tasks.loadTasks({ query: { search: "Nordvik" } });
  // The slow request must have reached the server before the second one starts, or the delay could
  // fall on the wrong one.
  await expect.poll(() => layer.server.requests).toContain("GET taskevent");
  // The answer for "needle" comes first; the one for "Nordvik", 300 ms late, must not replace it.
  await Promise.all([slow, tasks.loadTasks({ query: { search: "needle" } })]);
  expect(titles()).toEqual(["Check the needle records"]);

  // The types are loaded already, so without `true` there would be no request whose answer the
  // reset could outrun.
  const former = [tasks.loadTasks(), service("ITaskTypeService").loadTaskTypes(true)];
  resetStore();
  await Promise.all(former);
  expect([titles(), selectTaskTypes(store)]).toEqual([[], []]);
});

test("the reload after a write joins no read from before it", async () => {
  const task = await newTask("Visit Nordvik again");
  // Task lists may share a request under way. If the reload after the write joined this one, it
  // would get the empty list and the new title would be missing.
  await layer.server.client.order({ path: "taskevent", method: "GET", delay: 400, status: 200, body: [] });
  const earlier = tasks.reloadTasks();
  await Promise.all([earlier, tasks.updateTask(task, taskCalled("Visit Nordvik"))]);
  expect(titles()).toContain("Visit Nordvik again");
});

test("a task that is stored counts as saved, also when the reload fails", async () => {
  const task = await newTask("Stored");
  // Meets the refresh that follows the write, not the write itself.
  await layer.server.client.order({ path: "taskevent", method: "GET", status: 500 });
  expect(await tasks.createTask(task, "editor")).toMatchObject({
    title: "Stored",
    assignee: { name: "Ingrid Solberg" },
  });
  // The failed refresh is reported, while `createTask` resolves with the stored task.
  expect(layer.reported).toMatchObject([{ response: { status: 500 } }]);
});

test("a task that is changed and sent again after a lost answer is there once, with what others made of it", async () => {
  const task = await newTask("Only once");
  // The server stores the task, but its answer never arrives, so the editor sees a failure.
  await layer.server.client.order({ path: "taskevent", method: "POST", drop: "answer" });
  await expect(tasks.createTask(task, "editor")).rejects.toMatchObject({ name: "RequestError" });
  const { client } = layer.server;
  const [{ id }] = (await client.get("taskevent?search=Only once")).json;
  await client.put(`taskevent/${id}`, { ...task, description: "Theirs" });
  // The same key "editor" leads back to the task that is stored: the changed title is taken over,
  // and the description written by someone else stays.
  await tasks.createTask({ ...task, title: "Only once, and changed" }, "editor");
  expect(taskCalled("Only once")).toMatchObject({ id, description: "Theirs" });
  expect(titles().filter((title) => title.startsWith("Only once"))).toEqual(["Only once, and changed"]);
  // Another key makes another task, even from the same content: now "Only once" stands beside
  // "Only once, and changed".
  await tasks.createTask(task, "another editor");
  expect(titles().filter((title) => title.startsWith("Only once"))).toHaveLength(2);
});

test("a deleted task leaves the list, also when its answer was lost and the reload fails", async () => {
  await tasks.createTask(await newTask("Short-lived"), "editor");
  const { id } = taskCalled("Short-lived");
  await layer.server.client.order({ path: "taskevent/*", method: "DELETE", drop: "answer" });
  // The record is gone from the server although the call fails, so the second removal finds
  // nothing to delete and must still succeed.
  await expect(tasks.removeTask(id)).rejects.toMatchObject({ name: "RequestError" });
  // With this reload failing, the second call can't count on it to clear the list; `removeTask`
  // filters the store itself.
  await layer.server.client.order({ path: "taskevent", method: "GET", status: 500 });
  await tasks.removeTask(id);
  expect(titles()).not.toContain("Short-lived");
});

// The second body is an object but has no `id`, so it passes neither as a list nor as a stored
// record.
test.each(["<html>Welcome to the hotel's network</html>", { success: true }])(
  "an answer of status 200 that isn't the server's is a failure: %j",
  async (body) => {
    const task = await newTask("Not stored");
    const attempts = {
      GET: () => tasks.loadTasks(),
      POST: () => tasks.createTask(task, "editor"),
      PUT: () => tasks.updateTask(task, task),
    };
    for (const [method, attempt] of Object.entries(attempts)) {
      // The star covers both the path of the list, for GET and POST, and that of a single task,
      // for PUT.
      await layer.server.client.order({ path: "taskevent*", method, status: 200, body });
      await expect(attempt()).rejects.toMatchObject({ name: "RequestError" });
    }
    // A removal expects no data and has no `accepts` check of its own, yet a web page must not
    // count as a deletion.
    await layer.server.client.order({ path: "taskevent/*", status: 200, body: "<html></html>" });
    await expect(tasks.removeTask(task.id)).rejects.toMatchObject({ name: "RequestError" });
  },
);

test("signed out, loads do nothing; writes wait for the sign-in, which they ask for, and are done", async () => {
  const task = await newTask("In time");
  const [type] = selectTaskTypes(store);
  const { requests, client } = layer.server;
  requests.length = 0;
  // With a timeout of 0 the guard takes the user for signed out.
  store.currentUser.setUser({ tenantId: "any", timeout: 0 });
  expect(await tasks.fetchTaskById(task.id)).toBeUndefined();
  expect(requests).toEqual([]);

  // Each key is the request that gets refused and also the label of a failed expectation.
  const writes = {
    "POST taskevent": () => tasks.createTask(task, "signed out"),
    "PUT taskevent/*": () => tasks.updateTask(task, task),
    "DELETE taskevent/*": () => tasks.removeTask(task.id),
    "PUT taskeventtype/*": () => service("ITaskTypeService").updateTaskType(type, type),
    "POST taskeventstatus": () =>
      service("ITaskStatusService").createTaskStatus({ name: "On Hold" }, "signed out"),
  };
  for (const [request, write] of Object.entries(writes)) {
    const [method, path] = request.split(" ");
    // The first attempt is refused with 401; the write must resolve all the same, with that one
    // failure reported.
    await client.order({ method, path, status: 401 });
    layer.reported.length = 0;
    await write();
    expect(layer.reported, request).toMatchObject([{ response: { status: 401 } }]);
  }
  // One task, so the refused creation was made up for and not doubled. The update and the removal
  // concern the Nordvik task, whose id the copy carries.
  expect((await client.get("taskevent?search=In time")).json).toHaveLength(1);
});
