/*
 * Drives the routes for tasks, task types, statuses, categories and navigation filters through
 * clients that are signed in with different rights. All tests share one server, so what one of
 * them deletes, reorders or completes stays that way for those after it, and their order matters.
 * The seeded tasks are read once at the start and show the state before any test.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { withChanges } from "../../src/base/values/applyChange.ts";
import type { Task } from "../records/Task.ts";
import { type Examples, signInExamples } from "../testing/signInExamples.ts";

let examples: Examples;
/**
 * A snapshot that isn't read again. Tests take ids and contents from it, but must ask the server
 * for the present state.
 */
let seeded: Task[];

/**
 * The first seeded task whose title contains the text, in exactly this case. Without a match it is
 * undefined, and the tests that destructure it would throw.
 */
const called = (title: string) => seeded.filter((task) => task.title.includes(title))[0];

beforeAll(async () => {
  examples = await signInExamples();
  seeded = (await examples.admin.get("taskevent")).json;
});
afterAll(() => examples.server.end());

test("tasks are found by every condition together, and by days as users see them", async () => {
  // Reduces each task found to the first word of its title. The lists are compared with toEqual,
  // so the order of the answer is tested as well.
  const found = async (query: string) =>
    (await examples.inspector.get(`taskevent/?${query}`)).json.map(({ title }: Task) => title.split(" ")[0]);
  const { endAt: midnight, assigneeUserId, inputFormIds } = called("Inspect the next");
  expect(await found("search=REWORKED")).toEqual(["Rework"]);
  // Values of one repeated parameter are alternatives, while different parameters must all hold.
  expect(await found("title=visit&title=needle&priority=low&priority=2")).toEqual([
    "Visit",
    "Check",
    "First",
  ]);
  expect(await found(`formId=${inputFormIds[0]}&assigneeId=${assigneeUserId}`)).toEqual(["Final", "Inspect"]);
  expect(await found(`memberId=${assigneeUserId}`)).toEqual(["Rework"]);
  expect(await found(`endAt.eq=${midnight}`)).toEqual(["Inspect", "Check"]);
  // The slice keeps the first ten characters of the timestamp, which are the bare day, so a day
  // without a time is accepted as a bound.
  expect(await found(`endAt.lte=${midnight}&startAt.gte=${called("needle").startAt?.slice(0, 10)}`)).toEqual([
    "Check",
  ]);
});

test("a task is replaced as a whole, ends with its status, and keeps the documents that were made for it", async () => {
  const { admin } = examples;
  const task = called("Inspect the next");
  const { json: audit } = await admin.get(`form/${task.inputFormIds[0]}`);
  // Naming the task while creating a form is what links the two. Nothing is written to the task
  // itself here.
  const { json: form } = await admin.post("form", {
    templateId: audit.templateId,
    title: "Made",
    taskEventId: task.id,
  });
  expect(form.hasTaskEvents).toBe(true);

  // The status of this task counts as completed, so taking it over has to complete the other task
  // too.
  const { taskEventStatusId } = called("Final");
  // JSON leaves out undefined members, so the assignee is missing from the request and has to be
  // gone from the stored task. The rest comes from the snapshot, which was taken before the form
  // was made.
  const sent = {
    ...task,
    taskEventStatusId,
    assigneeUserId: undefined,
    startAt: "2020-05-03T10:00:00.123+02:00",
  };
  const { json: stored } = await admin.put(`taskevent/${task.id}`, sent);
  // 10:00:00.123 at two hours ahead of UTC becomes 08:00:00Z, with the fraction dropped. The new
  // form is listed although the request didn't know of it.
  expect(stored).toMatchObject({
    isCompleted: true,
    startAt: "2020-05-03T08:00:00Z",
    outputFormIds: [form.formId],
  });
  expect(stored).not.toHaveProperty("assigneeUserId");
  expect((await admin.get(`taskevent/${task.id}/form`)).json.outputForms).toMatchObject([{ title: "Made" }]);
  expect((await admin.get(`taskevent/summary?formId=${form.formId}`)).json).toMatchObject([{ id: task.id }]);

  // Now the task goes and its document stays: the form must lose the link and no longer claim to
  // have tasks.
  const { json: lost } = await admin.post("taskevent", { ...sent, title: "Lost" });
  const { json: left } = await admin.post("form", { templateId: audit.templateId, taskEventId: lost.id });
  await admin.delete(`taskevent/${lost.id}`);
  const { taskEventId, hasTaskEvents } = (await admin.get(`form/${left.formId}`)).json;
  expect([taskEventId, hasTaskEvents]).toEqual([undefined, false]);

  // The other way round, a deleted form leaves the task's list.
  await admin.delete(`form/${form.formId}`);
  expect((await admin.get(`taskevent/${task.id}`)).json.outputFormIds).toEqual([]);
  // The earlier answer still names the deleted form, and sending it back must not bring that id in
  // again.
  expect((await admin.put(`taskevent/${task.id}`, stored)).json.outputFormIds).toEqual([]);
  expect((await admin.delete(`taskevent/${task.id}`)).text).toBe("");
  expect((await admin.get(`taskevent/${task.id}`)).status).toBe(404);
});

test("another company reaches no task, and puts none of this one's ids into its own", async () => {
  const { admin, partner } = examples;
  const task = called("Final");
  // The partner needs a type of its own, so that the task below is valid until a foreign id is
  // mixed in.
  const { json: type } = await partner.post("taskeventtype", { name: "Own" });
  const own = { title: "Own", taskEventTypeId: type.id };
  // Each entry adds or replaces a single member, so a refusal can be traced to that one id.
  const foreign = [
    { taskEventTypeId: task.taskEventTypeId },
    { taskEventStatusId: task.taskEventStatusId },
    { assigneeUserId: task.assigneeUserId },
    { memberIds: [task.assigneeUserId] },
    { assigneePartnerId: called("Rework").assigneePartnerId },
    { inputFormIds: task.inputFormIds },
  ];
  // Either status will do, as long as the task isn't created.
  for (const ids of foreign)
    expect([403, 404]).toContain((await partner.post("taskevent", { ...own, ...ids })).status);
  // A date in this notation is refused as malformed rather than interpreted.
  expect((await partner.post("taskevent", { ...own, endAt: "3/4/2026" })).status).toBe(400);
  expect((await partner.put(`taskevent/${task.id}`, own)).status).toBe(404);
  // A foreign form gives an empty list here, not an error.
  expect((await partner.get(`taskevent/summary?formId=${task.inputFormIds[0]}`)).json).toEqual([]);

  const { json: created } = await partner.post("taskevent", own);
  const { json: audit } = await admin.get(`form/${task.inputFormIds[0]}`);
  // The admin names the partner's task in a form of their own company. The partner's task must
  // still equal what was created, so no foreign form id has got into it.
  await admin.post("form", { templateId: audit.templateId, taskEventId: created.id });
  expect((await partner.get("taskevent")).json).toEqual([created]);
});

test("types and statuses take their role, keep what others know of them, and stay while tasks have them", async () => {
  const { admin, inspector } = examples;
  // Both icon and color are taken out of what will be sent. The route knows the icon and clears it
  // when it is missing; it doesn't know the color, which must therefore stay as stored.
  const [{ icon: _cleared, color, ...type }] = (await inspector.get("taskeventtype")).json;
  expect((await inspector.put(`taskeventtype/${type.id}`, type)).status).toBe(403);
  expect((await inspector.post("taskeventstatus", { name: "Mine" })).status).toBe(403);

  const { json: status } = await admin.post("taskeventstatus", { name: "Hold" });
  await admin.put("taskeventstatus", { ...status, name: "On Hold" });
  // Neither index nor isCompleted is sent; the route fills them in.
  const taskEventStatuses = [{ taskEventStatusId: status.id }];
  const { json: saved } = await admin.put(`taskeventtype/${type.id}`, { ...type, taskEventStatuses });
  // The status was renamed before the type was saved, so the new name is expected.
  expect([saved.icon, saved.color, saved.statusNames]).toEqual([undefined, color, ["On Hold"]]);

  // No task has this status, so it can go, and the type that listed it is left with an empty list.
  await admin.delete(`taskeventstatus/${status.id}`);
  expect((await admin.get("taskeventtype")).json[0].taskEventStatuses).toEqual([]);
  // Tasks still have this status and this type, which is what blocks both deletions.
  expect((await admin.delete(`taskeventstatus/${called("Final").taskEventStatusId}`)).status).toBe(409);
  expect((await admin.delete(`taskeventtype/${type.id}`)).status).toBe(409);
});

test("two planners change one task: both changes stay, but nobody undoes a decision that they haven't seen", async () => {
  const { admin } = examples;
  // The partner is taken out, so that the tasks made from the rest start without one and assigning
  // it is a real change.
  const { assigneePartnerId, ...before } = called("Rework");
  const { assigneeUserId, taskEventStatusId } = called("Final");
  // The day isn't padded, so it needs two digits: 20 gives 2026-05-20T00:00:00Z.
  const may = (day: number) => `2026-05-${day}T00:00:00Z`;
  // Creates a fresh task and sends the changes one after the other, each based on the task as it
  // was created, like planners who opened it at the same time. Returns the status of the last
  // request and the task as it then is.
  const outcome = async (...changes: object[]) => {
    const { json } = await admin.post("taskevent", { ...before, startAt: may(20), endAt: may(24) });
    const path = `taskevent/${json.id}`;
    let status = 0;
    // Both the loaded and the changed task go into withChanges, so the server can tell what a
    // planner changed from what they merely sent along.
    for (const change of changes)
      ({ status } = await admin.put(path, withChanges(json, { ...json, ...change })));
    return [status, (await admin.get(path)).json];
  };
  const aWeekEarlier = { startAt: may(13), endAt: may(17) };
  const toPartner = { assigneePartnerId };
  const [theirs, mine] = [{ title: "Theirs" }, { title: "Mine" }];
  const done = { taskEventStatusId };
  // Members can clash without being the same. A start on the 23rd and an end on the 22nd each fit
  // the loaded 20th to 24th, but together the task would end before it starts. A partner and a
  // user are two answers to who does the work.
  const clashing = [
    [aWeekEarlier, { endAt: may(25) }],
    [{ endAt: may(26) }, { endAt: may(25) }],
    [{ startAt: may(23) }, { endAt: may(22) }],
    [toPartner, { assigneeUserId }],
    [done, { taskEventStatusId: called("Visit").taskEventStatusId }],
    [theirs, mine],
  ];
  // The second change is refused as a whole, and the first is still in place.
  for (const [first, second] of clashing)
    expect(await outcome(first, second)).toEqual([409, expect.objectContaining(first)]);
  // Equal changes don't clash, and neither do a start on the 19th and an end on the 25th, which
  // fit together.
  const joined = [
    [aWeekEarlier, aWeekEarlier],
    [aWeekEarlier, mine],
    [{ startAt: may(19) }, { endAt: may(25) }],
    [toPartner, done],
  ];
  for (const [first, second] of joined)
    expect(await outcome(first, second)).toEqual([200, expect.objectContaining({ ...first, ...second })]);
});

test("tasks are completed as their type says now", async () => {
  const { admin } = examples;
  const done = called("Final");
  // Collects the flag of one task from the full listing and from the summary of its form, hence
  // two values. Both routes have to agree.
  const isCompleted = async () => {
    const { json: summary } = await admin.get(`taskevent/summary?formId=${done.inputFormIds[0]}`);
    const listed = [...(await admin.get("taskevent")).json, ...summary];
    return listed.filter(({ id }) => id === done.id).map((task) => task.isCompleted);
  };
  expect(await isCompleted()).toEqual([true, true]);
  const type = (await admin.get("taskeventtype")).json.find(
    ({ id }: { id: string }) => id === done.taskEventTypeId,
  );
  // Only the type is changed. The task isn't written, yet both routes must now report it as open.
  const taskEventStatuses = [{ taskEventStatusId: done.taskEventStatusId, isCompleted: false }];
  await admin.put(`taskeventtype/${type.id}`, { ...type, taskEventStatuses });
  expect(await isCompleted()).toEqual([false, false]);
});

test("two administrators change one type: its statuses keep both changes, and are numbered in their order", async () => {
  const { admin } = examples;
  const ids: string[] = [];
  // Going through the string gives four names of one letter, created one by one so that the ids
  // come in this order.
  for (const name of "abcd") ids.push((await admin.post("taskeventstatus", { name })).json.id);
  const [a, b, c, d] = ids;
  // Builds entries as the server stores them, numbered by their place among the arguments.
  const entries = (...listed: string[]) =>
    listed.map((taskEventStatusId, index) => ({ taskEventStatusId, isCompleted: false, index }));
  const { json: type } = await admin.post("taskeventtype", {
    name: "Both",
    taskEventStatuses: entries(a, b, c),
  });
  // Every save is based on the type as first created, with a, b and c, whatever has been stored
  // since.
  const save = (taskEventStatuses: object[]) =>
    admin.put(`taskeventtype/${type.id}`, withChanges(type, { ...type, taskEventStatuses }));
  const [first, second, third] = entries(a, b, c);
  // The first administrator completes c and adds d. Slicing the list of four leaves only d's
  // entry, with index 3 instead of 0.
  await save([first, second, { ...third, isCompleted: true }, ...entries(a, b, c, d).slice(3)]);
  // The second one has seen neither change and just removes a, sending b as 0 and c as 1.
  const { json: saved } = await save(entries(b, c));
  // The removal, the completed c and the added d all hold, and the remaining three are numbered
  // from 0 again.
  expect(saved.taskEventStatuses).toEqual([
    { taskEventStatusId: b, isCompleted: false, index: 0 },
    { taskEventStatusId: c, isCompleted: true, index: 1 },
    { taskEventStatusId: d, isCompleted: false, index: 2 },
  ]);
});

test("what has been deleted meanwhile can't be chosen", async () => {
  const { admin } = examples;
  const { json: status } = await admin.post("taskeventstatus", { name: "Gone" });
  const { json: type } = await admin.post("taskeventtype", { name: "Gone" });
  const { json: category } = await admin.post("businessCategories", { name: "Gone" });
  for (const path of [
    `taskeventstatus/${status.id}`,
    `taskeventtype/${type.id}`,
    `businessCategories/${category.id}`,
  ])
    await admin.delete(path);
  // This type still exists, so in the first request below only the deleted status can be the
  // reason for the refusal.
  const { taskEventTypeId } = called("Final");
  const [other] = (await admin.get("taskeventtype")).json;
  const taskEventStatuses = [{ taskEventStatusId: status.id }];
  // The deleted ids are used both as references and as the records to change.
  const refused = [
    admin.post("taskevent", { title: "Late", taskEventTypeId, taskEventStatusId: status.id }),
    admin.post("taskevent", { title: "Late", taskEventTypeId: type.id }),
    admin.put(`taskeventtype/${other.id}`, { ...other, taskEventStatuses }),
    admin.put("taskeventstatus", { ...status, name: "Renamed" }),
    admin.put("businessCategories", { ...category, name: "Renamed" }),
    admin.post("navigation/filter", { businessCategoryId: category.id }),
  ];
  // This status is that of the response and hides the task status above. The matcher accepts
  // neither null nor undefined, so each refusal must have a body.
  for (const { status, json } of await Promise.all(refused))
    expect([status, json]).toEqual([404, expect.anything()]);
});

test("categories keep their order; everybody reads them and the filters, administrators write", async () => {
  const { admin, inspector } = examples;
  const [first, second, third] = (await inspector.get("businessCategories")).json;
  expect((await inspector.put("businessCategories/reorder", { ids: [] })).status).toBe(403);
  // The second category isn't named and therefore ends up behind the two that are.
  await admin.put("businessCategories/reorder", { ids: [third.id, first.id] });
  expect((await admin.get("businessCategories/")).json).toEqual([third, first, second]);
  // This is the order as first read, no longer the stored one. Compared with it, the request only
  // moves the second category to the front. Applied to third, first, second, that gives second,
  // third, first.
  const before = [first.id, second.id, third.id];
  const moved = { ids: [second.id, first.id, third.id], changedFrom: { ids: before } };
  await admin.put("businessCategories/reorder", moved);
  expect((await admin.get("businessCategories/")).json).toEqual([second, third, first]);

  expect((await inspector.post("navigation/filter", {})).status).toBe(403);
  const { json: filter } = await admin.post("navigation/filter/", {
    businessCategoryId: first.id,
    name: "Late",
  });
  // Deleting a category takes it out of the filter that refers to it, but the filter itself stays.
  await admin.delete(`businessCategories/${first.id}`);
  const { businessCategoryId: _gone, ...left } = filter;
  expect((await inspector.get(`navigation/filter/${filter.filterId}`)).json).toEqual({
    ...left,
    id: filter.filterId,
  });
});
