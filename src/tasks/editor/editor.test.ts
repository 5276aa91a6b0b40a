/*
 * Checks the rules behind the task editor without rendering it: which values are accepted, what is
 * sent to be saved, how the due date follows the start, how a form joins other people's changes
 * with the user's own, and which types suit a set of templates. The functions of taskValues are
 * called directly, while the form and the type choice are driven through their methods in the
 * order in which a user and incoming updates would call them.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { resetStore, store } from "../../embedded/store/store";
import { INVALID_DATE } from "../controls/DateField";
import { TaskForm } from "./TaskForm";
import { TaskTypeChoice } from "./TaskTypeChoice";
import { checkTask, taskToSave, valuesOf, withStart } from "./taskValues";

/**
 * With a title, a type and no dates this passes the check as long as dates aren't required, so a
 * test needs to override only the values it is about.
 */
const task = { title: "Visit", taskEventTypeId: "visit" };
/**
 * Takes days of two digits, as it doesn't pad them: may(12) is 2024-05-12T00:00:00Z. An earlier
 * day has to be written out in full.
 */
const may = (day: number, time = "00:00") => `2024-05-${day}T${time}:00Z`;

// The store is shared: one test switches the active tab, which makes dates required, and another
// sets the task types. Neither may reach the next test.
beforeEach(resetStore);

// The faults stand in the order in which checkTask lists its fields: type, title, start, end. A
// start at 14:00 on the due day passes because a due date at midnight lasts until the end of its
// day. An invalid date yields its own fault only, as it can't be compared with the other date.
test.each([
  [{ title: "x".repeat(200), startAt: may(12), endAt: may(12) }, []],
  [{ startAt: may(12, "14:00"), endAt: may(12) }, []],
  [{ title: "x".repeat(201) }, ["Title cannot be longer than 200 characters"]],
  [{ title: " ", taskEventTypeId: "" }, ["Type is required", "Title cannot be blank"]],
  [
    { startAt: INVALID_DATE, endAt: "2009-12-31T00:00:00Z" },
    ["Invalid date", "Minimum end date is 01/01/2010"],
  ],
  [{ startAt: may(12), endAt: INVALID_DATE }, ["Invalid date"]],
  [
    { startAt: may(13), endAt: may(12) },
    ["Start date must be before or same as end date", "End date must be after or same as start date"],
  ],
])("the form judges %j", (values, faults) => {
  // checkTask returns undefined for a field without a fault; once those are filtered out, an empty
  // array means valid values.
  expect(Object.values(checkTask(valuesOf({ ...task, ...values }))).filter(Boolean)).toEqual(faults);
});

test("dates are required beside the timeline; a due date is sent as the midnight after it", () => {
  store.taskManagement.setActiveTabKey("Scheduler");
  expect(checkTask(valuesOf(task)).endAt).toBe("Due Date is required");
  // The form shows the last day, 12 May, and the midnight that ends it, 13 May, is sent.
  // inputFormIds isn't a form value, so it has to come through from the stored task, while the
  // priority of 2 is the default.
  const saved = taskToSave({ inputFormIds: ["kept"] }, valuesOf({ ...task, endAt: may(12) }));
  expect(saved).toMatchObject({ endAt: may(13), startAt: undefined, priority: 2, inputFormIds: ["kept"] });
});

// The columns are the old start, the due date, the new start and the expected due date. In the
// second row the start moves by 8 days, from 12 to 20 May, so 14 May 15:00 becomes 22 May 15:00.
// Without an old start there is no length to keep, and the due date becomes the new start.
test.each([
  ["a start before the due date leaves it", may(12), may(14), may(13), may(14)],
  ["a later one takes it along", may(12), may(14, "15:00"), may(20), may(22, "15:00")],
  ["a first start after it, too", "", may(14), may(20), may(20)],
  ["no date moves nothing", may(12), may(14), INVALID_DATE, may(14)],
])("%s", (_, before, due, startAt, endAt) => {
  expect(withStart({ startAt: before, endAt: due }, startAt)).toEqual({ startAt, endAt });
});

test("a start typed over another keeps the task's length, whatever the text was on its way", () => {
  const form = new TaskForm({ ...task, startAt: may(12), endAt: may(14) });
  const dates = () => [form.values.startAt, form.values.endAt];
  form.enterStart();
  // Each text counts from the dates at enterStart: 12 to 14 May is two days, so 20 May leads to 22
  // May. Counted from the text before it, the due date would have stayed in December.
  for (const typed of ["2024-05-02T00:00:00Z", INVALID_DATE, "2024-12-20T00:00:00Z", may(20)])
    form.changeStart(typed);
  expect(dates()).toEqual([may(20), may(22)]);
  form.enterStart(); // left, and come back to
  form.changeStart(may(12));
  // Returning to 12 May also returns the due date to 14 May, although 22 May would be a valid one,
  // so the form equals the task it began with.
  expect([dates(), form.isDirty]).toEqual([[may(12), may(14)], false]);
});

test("a start typed while a colleague moves the due date leaves that as it is now", () => {
  const form = new TaskForm({ ...task, startAt: may(12), endAt: may(14) });
  form.enterStart();
  form.changeStart(INVALID_DATE);
  form.follow(valuesOf({ ...task, startAt: may(12), endAt: may(20) }));
  // 13 May lies before the colleague's 20 May, so nothing has to move. Going back to the due date
  // from enterStart would wrongly bring 14 May again.
  form.changeStart(may(13));
  expect(form.values).toMatchObject({ startAt: may(13), endAt: may(20) });
});

test("a colleague's due date stays where it is the day of the start that is typed", () => {
  const form = new TaskForm({ ...task, startAt: may(12), endAt: may(15) });
  form.changeStart(may(14));
  // Start and due date on the same day are in order, so the due date isn't pushed on to keep the
  // former length.
  form.follow(valuesOf({ ...task, startAt: may(12), endAt: may(14) }));
  expect(form.values).toMatchObject({ startAt: may(14), endAt: may(14) });
});

test("a date that is still being typed stays while a colleague changes something else", () => {
  const form = new TaskForm({ ...task, startAt: may(12), endAt: may(15) });
  form.change({ endAt: INVALID_DATE });
  form.follow(valuesOf({ ...task, startAt: may(12), endAt: may(15), title: "Theirs" }));
  expect(form.values).toMatchObject({ endAt: INVALID_DATE, title: "Theirs" });
});

// After the rejected submit nobody knows whether "Audit" was stored. Going back to "Visit" must
// therefore still be saved, and the save function gets the values of the lost attempt as its
// second argument.
test("what is taken back after a lost answer is a change, too", async () => {
  const form = new TaskForm(task);
  form.change({ title: "Audit" });
  await expect(form.submit(() => Promise.reject(new TypeError("cut")))).rejects.toThrow("cut");
  form.change({ title: "Visit" });
  const save = vi.fn(async () => {});
  await form.submit(save);
  const title = (text: string) => expect.objectContaining({ title: text });
  expect(save).toHaveBeenCalledWith(title("Visit"), title("Audit"));
  expect(form.isDirty).toBe(false);
});

test("what a colleague decides while the user changes the same stays off the form, which says what it is now", () => {
  const form = new TaskForm({ ...task, startAt: may(20), endAt: may(24) });
  const theirs = { startAt: may(13), endAt: may(17), assigneePartnerId: "lotus", priority: 4 };
  const stored = valuesOf({ ...task, ...theirs, title: "Theirs" });
  form.change({ endAt: may(25), assigneeUserId: "minh", priority: 4 });
  form.follow(stored);
  // The dates are kept as a pair, and so are the two assignee ids: the user changed only the due
  // date, yet the start stays at 20 May as well. The priority isn't reported because both chose 4,
  // and the title, which the user left alone, is taken over.
  const own = { startAt: may(20), endAt: may(25), assigneeUserId: "minh", assigneePartnerId: "" };
  expect(form.values).toMatchObject({ ...own, title: "Theirs" });
  expect(form.others).toEqual({ assignee: stored, days: stored });
});

// A type without input templates suits no documents or documents of one template, however often it
// occurs. Two different templates leave nothing to offer, not even "Any".
test.each([
  [[], ["Any"]],
  [
    ["audit", "audit"],
    ["Any", "Audits"],
  ],
  [["other"], ["Any"]],
  [["audit", "other"], []],
])("documents of the templates %j are offered %j", (templateIds, names) => {
  const type = (name: string, ...inputTemplateIds: string[]) => ({
    id: name,
    name,
    inputTemplateIds,
    outputTemplateIds: [],
    taskEventStatuses: [],
  });
  store.taskTypes.setTaskTypesDict([type("Any"), type("Audits", "audit")]);
  const choice = new TaskTypeChoice(
    templateIds.map((templateId, place) => ({ formId: `${place}`, templateId })),
  );
  expect(choice.shown.map(({ name }) => name)).toEqual(names);

  choice.select("Any");
  // This search doesn't match "Any", which ends its selection; clearing the search must not bring
  // the selection back.
  choice.setSearch("aud");
  choice.setSearch("");
  expect(choice.selected).toBeUndefined();
});
