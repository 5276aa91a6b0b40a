/*
 * Runs the page model with its editor, the scheduler, the store and the services against a test
 * server. A test opens a page, acts as the user through the models, and acts as a colleague by
 * writing straight to the server's client. It then waits with `when` until the store shows the
 * outcome. Orders given to the server make a chosen request fail or lose its answer. Tasks are
 * found by parts of their titles, so the tests depend on the titles in the sample data.
 */
import { when } from "mobx";
import { expect, onTestFinished, test, vi } from "vitest";
import { clock, ManualClock, setClock } from "../../base/dates/clock";
import { withChanges } from "../../base/values/applyChange";
import { Request } from "../../core/requests/Request";
import { Account } from "../../core/session/Account";
import { onPageEvent } from "../../embedded/EventName";
import { ownUsers } from "../../embedded/people";
import { memberKey } from "../../embedded/records/directory";
import { service } from "../../embedded/services";
import {
  selectIsTasksCollectionLoaded,
  selectPendingTaskEditorState,
  selectProfiles,
  selectTasks,
  selectTasksLoadState,
  selectTasksQuery,
} from "../../embedded/store/selectors";
import { resetStore, store } from "../../embedded/store/store";
import { connectLayer } from "../../embedded/testing/connectLayer";
import { UI } from "../../ui/UI";
import type { TaskEditorModel } from "../editor/TaskEditorModel";
import { dayOf, startOf } from "../scheduler/days";
import { SchedulerModel } from "../scheduler/SchedulerModel";
import { TaskPageModel } from "./TaskPageModel";

const layer = connectLayer();
/**
 * Resolves at once if the list counts as loaded, so it is useful only after a step that has
 * already cleared that state.
 */
const loaded = () => when(() => selectIsTasksCollectionLoaded(store));
/**
 * Sees only the tasks that the present query has loaded. Without a match it gives undefined,
 * although the type does not say so; that is why waiting code wraps it in `Boolean` or negates it.
 */
const taskCalled = (title: string) => selectTasks(store).filter((task) => task.title.includes(title))[0];
/**
 * Answers each message box without showing it. Clearing the mock lets a second use in the same
 * test count its calls from zero.
 */
const answer = (button: "yes" | "no") =>
  vi.spyOn(UI, "messageBox").mockClear().mockResolvedValue({ button, text: "" });

/**
 * The stop function is both registered for the end of the test and returned, so it can run twice.
 * Without a title no task is opened here, and the `editor` in the result is then not to be relied
 * on, whatever its type says.
 */
async function openPage(title?: string) {
  const page = new TaskPageModel(() => {});
  const stop = page.start();
  onTestFinished(stop);
  await loaded();
  if (title) await page.openTask(taskCalled(title).id);
  return { page, stop, editor: page.editor as TaskEditorModel };
}

test("each view asks with its own search, the grid with its filters, and both stay with the document", async () => {
  const { page } = await openPage();
  const [formId] = taskCalled("Rework").inputFormIds;
  const minh = selectProfiles(store).filter(({ name }) => name === "Minh Tran")[0];
  store.tasks.setTasksFormQuery({ id: formId });
  page.setSearch("seams");
  // The unknown member "gone" is dropped from its filter, and the title filter has no value and
  // adds no condition. Three of the four filters therefore reach the query, next to the search and
  // the document.
  page.grid.setFilters([
    { id: 1, field: "priority", operator: "contains", value: ["high", "highest"] },
    { id: 2, field: "taskMembers", operator: "contains", value: [memberKey(minh), "gone"] },
    { id: 3, field: "startAt", operator: "after", value: "2024-05-03" },
    { id: 4, field: "title", operator: "contains" },
  ]);
  expect(selectTasksQuery(store)).toEqual({
    priority: ["high", "highest"],
    memberId: [minh.userId],
    "startAt.gte": "2024-05-03",
    search: "seams",
    formId: [formId],
  });
  await loaded();
  expect(selectTasks(store)).toHaveLength(1);

  // The timeline starts with an empty search and without the grid's filters. Only the document
  // still narrows its list, which is why two tasks are found instead of one.
  service("ITaskManagementService").setActiveTabKey("Scheduler");
  await service("ITaskService").reloadTasks();
  expect([page.search, selectTasks(store).length]).toEqual(["", 2]);
});

test("what is typed outlasts a search, a moved bar and the end of the session, and is saved with the bar's days", async () => {
  const { page, editor } = await openPage("Inspect the next");
  editor.form.change({ title: "Inspect the last order" });
  const scheduler = new SchedulerModel(page);
  const bar = scheduler.timeline.source.bars().filter(({ id }) => id === page.selectedId)[0];
  // Bars count in whole days, so this moves the task by a week while the new title is still
  // unsaved in the form.
  await scheduler.saveEvent({ ...bar, start: bar.start + 7, end: bar.end + 7 });
  page.setSearch("nothing like it");
  await loaded();

  // Imitates the end of a session: the store is emptied, the next save is answered with 401, and
  // the renewed login fails. The drawer and the typed title must survive all three.
  resetStore();
  await layer.server.client.order({ path: "taskevent/*", method: "PUT", status: 401 });
  vi.mocked(Account.ensureLogin).mockRejectedValueOnce(undefined);
  await expect(editor.submit()).rejects.toMatchObject({ status: 401 });
  expect([page.isDrawerOpen, editor.form.values.title]).toEqual([true, "Inspect the last order"]);

  layer.signIn();
  const messages = vi.fn();
  onTestFinished(onPageEvent("triggerGhostMessage", messages));
  await editor.submit();
  const { json: stored } = await layer.server.client.get(`taskevent/${bar.id}`);
  // The title comes from the form and the end from the moved bar, so neither save may overwrite
  // the other.
  expect([stored.title, dayOf(stored.endAt)]).toEqual(["Inspect the last order", bar.end + 7]);
  // The message names the task by the title it had before this save.
  expect(messages).toHaveBeenCalledWith({
    message: "Task 'Inspect the next order of Lotus' updated successfully",
  });
  expect(page.isDrawerOpen).toBe(false);
});

test("what colleagues change meanwhile is there after an outage or a look at the other view, and joins what is typed", async () => {
  const { editor } = await openPage("First visit");
  const task = taskCalled("First visit");
  const people = ownUsers().map(({ userId }) => userId ?? "");
  editor.form.change({ memberIds: [people[0]] });
  // Both saves start from the task as it was first read. The second one must still leave the
  // description of the first in place, as the end of the test checks.
  const save = (changes: object) =>
    layer.server.client.put(`taskevent/${task.id}`, withChanges(task, { ...task, ...changes }));
  await save({ memberIds: [people[1]], description: "Theirs" });
  // The lost request fails with status 0, as in an outage, and the next one gets through. After
  // that the list has to catch up without being asked.
  await layer.server.client.order({ path: "tag", drop: "request" });
  await expect(Request.get("tag")).rejects.toMatchObject({ status: 0 });
  await Request.get("tag");
  await when(() => taskCalled("First visit").description === "Theirs");
  // The form added the first person and the colleague set the second. The merged list holds both.
  expect(editor.form.values.memberIds).toEqual([people[0], people[1]]);

  await save({ title: "First visit to the dye house, later" });
  service("ITaskManagementService").setActiveTabKey("Scheduler");
  await when(() => Boolean(taskCalled("First visit to the dye house, later")));
  // The title was not touched in this form, so submitting must keep the colleague's title.
  await editor.submit();
  const { json: stored } = await layer.server.client.get(`taskevent/${task.id}`);
  expect(stored).toMatchObject({
    title: "First visit to the dye house, later",
    description: "Theirs",
    memberIds: people.slice(0, 2),
  });
});

test("whoever moves a bar that a colleague has moved gets the present plan, and nothing is stored", async () => {
  const { page } = await openPage();
  const scheduler = new SchedulerModel(page);
  // Looked up anew at each call, because the bar is expected to change after the conflict.
  const barNow = () =>
    scheduler.timeline.source.bars().filter(({ name }) => name.includes("Yearly review"))[0];
  const { task, start, end } = barNow();
  const moved = { ...task, startAt: startOf(start + 2), endAt: startOf(end + 2) };
  // The colleague moves the task by two days on the server only. The page still holds the old
  // dates, so its own change is refused with 409.
  await layer.server.client.put(`taskevent/${task.id}`, withChanges(task, moved));
  await expect(scheduler.saveEvent({ ...barNow(), end: end + 1 })).rejects.toMatchObject({ status: 409 });
  // The refusal itself must bring in the present plan. `start` and `end` were read before the
  // move, hence the added 2.
  await when(() => barNow().start === start + 2);
  expect(barNow().end).toBe(end + 2);
});

test("a page that stays in view shows by itself what colleagues have changed", async () => {
  const { page } = await openPage();
  const time = new ManualClock(Date.now());
  // The manual clock has to be in place before `keepCurrent` begins to measure time with it.
  setClock(time);
  onTestFinished(() => setClock());
  onTestFinished(page.keepCurrent());
  await service("ITaskService").refreshTasks();
  const task = taskCalled("Yearly review");
  const renamed = { ...task, title: "Half-yearly review" };
  await layer.server.client.put(`taskevent/${task.id}`, withChanges(task, renamed));
  // Five minutes pass at once, which must be enough for the page to ask the server again by
  // itself.
  await time.advance(300_000);
  await when(() => Boolean(taskCalled("Half-yearly review")));
});

test("a status that is gone is refused, loaded away, and not sent again", async () => {
  const { editor } = await openPage("Catch up");
  const { json: status } = await layer.server.client.post("taskeventstatus", { name: "Brief" });
  await layer.server.client.delete(`taskeventstatus/${status.id}`);
  // The status is already deleted on the server. Adding it to the store alone makes the page
  // believe that it can still be chosen.
  store.taskStatuses.addTaskStatus(status);
  editor.form.change({ taskEventStatusId: status.id, description: "Kept" });
  await expect(editor.submit()).rejects.toMatchObject({ status: 404 });
  // The refusal must lead to the status leaving the store. The second submit then goes through,
  // and the description typed along with it is not lost.
  await when(() => !store.taskStatuses.state.taskStatuses[status.id]);
  await editor.submit();
  expect(taskCalled("Catch up")).toMatchObject({ description: "Kept" });
});

test("a failed load is over, not under way, until the list is asked for again", async () => {
  const { page } = await openPage();
  await layer.server.client.order({ path: "taskevent", status: 500 });
  await expect(service("ITaskService").reloadTasks()).rejects.toMatchObject({ status: 500 });
  expect(selectTasksLoadState(store)).toBe("failed");
  // Not awaited: the state has to change to "loading" within the call itself.
  page.loadIfMissing();
  expect(selectTasksLoadState(store)).toBe("loading");
  await loaded();
});

test("a user chosen in the form wins over a partner to whom the bar was dragged since", async () => {
  const { page, editor } = await openPage("needle");
  const { userId } = selectProfiles(store).filter(({ name }) => name === "Clara Nyberg")[0];
  editor.form.change({ assigneeUserId: userId });
  const scheduler = new SchedulerModel(page);
  const bar = scheduler.timeline.source.bars().filter(({ id }) => id === page.selectedId)[0];
  // Dragging the bar to a partner's row stores that partner as assignee, while the form still
  // holds the user chosen earlier. Submitting the form afterwards must put the user back.
  await scheduler.saveEvent({ ...bar, resourceId: taskCalled("Rework").assigneePartnerId ?? "" });
  await editor.submit();
  expect(taskCalled("needle").assignee?.name).toBe("Clara Nyberg");
});

test("another view has a row for a colleague who was added meanwhile", async () => {
  await openPage();
  await layer.server.client.post("users", { name: "Nina Berg", email: "nina@vexo.example" });
  // Nothing else tells the page about the new colleague, so the change of view has to load the
  // people. The timeout makes the wait fail after five seconds instead of hanging.
  store.taskManagement.setActiveTabKey("Scheduler");
  await when(() => ownUsers().some(({ name }) => name === "Nina Berg"), { timeout: 5000 });
});

test("the bars of people whom nobody knows any more lie in one row, and stay theirs when they are moved", async () => {
  const { page } = await openPage();
  const { id, assigneeUserId } = taskCalled("needle");
  const known = selectProfiles(store);
  const scheduler = new SchedulerModel(page);
  const { source } = scheduler.timeline;
  const bar = () => source.bars().filter((each) => each.id === id)[0];
  // Takes the assignee's profile out of the store while the task keeps the id.
  store.tenantUsers.setProfiles(known.filter(({ userId }) => userId !== assigneeUserId));
  expect(source.groups()[0].resources.at(-1)).toMatchObject({ id: bar().resourceId, name: "Unknown" });
  // The row "Unknown" stands for no particular person. Stretching a bar in it must therefore leave
  // the stored assignee alone and not write the id of the row.
  await scheduler.saveEvent({ ...bar(), end: bar().end + 1 });
  expect((await layer.server.client.get(`taskevent/${id}`)).json).toMatchObject({ assigneeUserId });
});

// In May, Auckland is 12 hours ahead of UTC, so 20:00 on the 2nd is already 08:00 on the 3rd
// there. Los Angeles is 7 hours behind, so 02:00 on the 3rd is still 19:00 on the 2nd. The new
// task starts at UTC midnight of that local day.
test.each([
  ["Pacific/Auckland", "2026-05-02T20:00:00Z", "2026-05-03"],
  ["America/Los_Angeles", "2026-05-03T02:00:00Z", "2026-05-02"],
])("on the timeline, a new task in %s is one for the user's own day", async (timeZone, now, day) => {
  const { page } = await openPage();
  const { TZ } = process.env;
  process.env.TZ = timeZone;
  const clockNow = vi.spyOn(clock, "now").mockReturnValue(Date.parse(now));
  onTestFinished(() => {
    clockNow.mockRestore();
    process.env.TZ = TZ;
    // Assigning undefined to a variable in `process.env` stores the text "undefined", so a zone
    // that was not set before has to be deleted.
    if (TZ === undefined) Reflect.deleteProperty(process.env, "TZ");
  });
  store.taskManagement.setActiveTabKey("Scheduler");
  await page.createTask();
  const midnight = `${day}T00:00:00Z`;
  expect(page.editor?.task).toEqual({ startAt: midnight, endAt: midnight });
});

test("every way out of changes asks first, and keeping them keeps the task", async () => {
  const { page, editor } = await openPage("needle");
  editor.form.change({ description: "Unsaved" });
  const asked = answer("no");
  await page.openTask(taskCalled("Rework").id);
  await page.createTask();
  page.grid.settings.onDeselect?.();
  expect(await page.mayLeave()).toBe(false);
  // Opening another task, creating one and deselecting ask the same question, hence three equal
  // titles. Leaving the page has a title of its own and comes last.
  expect(asked.mock.calls.map(([{ title }]) => title)).toEqual([
    ...Array(3).fill("Cancel Task Update?"),
    "Leave Task Manager?",
  ]);
  expect(page.selectedId).toBe(taskCalled("needle").id);

  // Agreeing gives up the changes, so the page may be left and the drawer closes.
  answer("yes");
  expect([await page.mayLeave(), page.isDrawerOpen]).toEqual([true, false]);
});

test("a pending task opens once, whatever hid it, and an open one comes back with the page, for the same user", async () => {
  const { page, stop } = await openPage();
  const { id } = taskCalled("dye house");
  // The document and the search together hide the pending task, so opening it has to lift them.
  store.tasks.setTasksFormQuery({ id: taskCalled("Rework").inputFormIds[0] });
  page.setSearch("seams");
  store.tasks.setPendingTaskEditorState({ selectedTaskId: id });
  await when(() => page.selectedId === id);
  // The same search is typed again after the task has opened. It must stay this time, which shows
  // that the pending task is dealt with once, and the document is gone from the query for good.
  page.setSearch("seams");
  expect(selectTasksQuery(store)).toEqual({ search: "seams" });

  // Stopping the page remembers its open task, and the next page picks it up.
  stop();
  const { page: next, stop: stopNext } = await openPage();
  await when(() => next.selectedId === id);

  // With another user signed in by the time the page stops, the open task must not be remembered.
  store.currentUser.setUser({ userId: "another" });
  stopNext();
  expect(selectPendingTaskEditorState(store).selectedTaskId).toBe("");
});

test("a bar covers every day of its task; after a failed save it is back, after a saved one at its partner", async () => {
  const { page } = await openPage();
  const scheduler = new SchedulerModel(page);
  const { id, startAt = "" } = taskCalled("Visit Nordvik"); // from 09:00 to 15:00 two days later
  const barNow = () => scheduler.timeline.source.bars().filter((bar) => bar.id === id)[0];
  const bar = barNow();
  // The end of a bar is exclusive: a task that touches three days runs from day n to n + 3.
  expect(bar).toMatchObject({ start: dayOf(startAt), end: dayOf(startAt) + 3 });

  const partnerId = taskCalled("Rework").assigneePartnerId ?? "";
  const moved = { ...bar, resourceId: partnerId, start: bar.start + 1, end: bar.end + 1 };
  await layer.server.client.order({ path: "taskevent/*", method: "PUT", status: 500 });
  // Deliberately not awaited yet. The bar must already lie at its new place, and be locked, while
  // the request is under way. After the failure it must equal the old bar again.
  const failing = scheduler.saveEvent(moved);
  expect(barNow()).toEqual({ ...moved, readOnly: true });
  await expect(failing).rejects.toMatchObject({ status: 500 });
  expect(barNow()).toEqual(bar);

  await scheduler.saveEvent(moved);
  expect(barNow()).toEqual({ ...moved, task: taskCalled("Visit Nordvik") });
  // A task given to a partner no longer has a user as assignee.
  expect(taskCalled("Visit Nordvik").assigneeUserId).toBeUndefined();
});

test("a bar that is stretched while a colleague gives the task to somebody else stays with them", async () => {
  const { page } = await openPage();
  const scheduler = new SchedulerModel(page);
  const task = taskCalled("needle");
  const bar = scheduler.timeline.source.bars().filter(({ id }) => id === task.id)[0];
  const { userId } = selectProfiles(store).filter(({ name }) => name === "Clara Nyberg")[0];
  await layer.server.client.put(
    `taskevent/${task.id}`,
    withChanges(task, { ...task, assigneeUserId: userId }),
  );
  await service("ITaskService").refreshTasks();
  // This bar was read before the colleague's change and still names the old assignee's row. Since
  // only its end differs from what was read, only the end may be saved.
  await scheduler.saveEvent({ ...bar, end: bar.end + 1 });
  expect(taskCalled("needle")).toMatchObject({ assigneeUserId: userId, endAt: startOf(bar.end + 1) });
});

test("after a lost answer, what was changed is shown, and a new task that is given up is deleted", async () => {
  const { page, editor } = await openPage("needle");
  // The server carries out the change but its answer is lost, so the page cannot tell whether the
  // save worked.
  await layer.server.client.order({ path: "taskevent*", method: "PUT", drop: "answer" });
  editor.form.change({ title: "Needles" });
  await expect(editor.submit()).rejects.toMatchObject({ name: "RequestError" });
  await when(() => Boolean(taskCalled("Needles")));
  // The reloaded task already has the typed title, so nothing is left to save.
  expect(editor.form.isDirty).toBe(false);

  await page.createTask({ taskEventTypeId: taskCalled("Needles").taskEventTypeId });
  // Again the server stores the task, this time a new one, and the page never receives the answer
  // that would confirm it.
  await layer.server.client.order({ path: "taskevent", method: "POST", drop: "answer" });
  page.editor?.form.change({ title: "Given up" });
  await expect(page.editor?.submit()).rejects.toMatchObject({ name: "RequestError" });
  await when(() => Boolean(taskCalled("Given up")));
  answer("yes");
  // Giving up the form must also remove the task that the server has created meanwhile.
  await page.editor?.askToClose();
  await when(() => !taskCalled("Given up"));
});
