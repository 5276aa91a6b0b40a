/*
 * Fills the task calendar with examples placed around the present day, so that there are finished,
 * running and coming tasks whenever the seed runs. Statuses and types are stored first, because
 * each task carries their ids. Some tasks are written out in full to show special cases, and the
 * plainer ones come from a table whose day offsets also decide their status. The tasks link to an
 * audit and an inspection that must be in the store by then.
 */
import { clock } from "../../src/base/dates/clock.ts";
import { DAY_LENGTH, taskTime } from "../../src/base/transfer/taskProtocol.ts";
import type { User } from "../records/records.ts";
import type { Task, TaskStatus, TaskType } from "../records/Task.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import type { Companies } from "./seedCompanies.ts";
import type { Templates } from "./seedTemplates.ts";
import type { Users } from "./seedUsers.ts";

const HOUR = 3_600_000;

/** The quality team's plan for the days around the first start, and the categories of its filters. */
export function seedTasks(
  store: Store,
  { outfitter, maker }: Companies,
  users: Users,
  templates: Templates,
): void {
  const { tenantId } = outfitter;
  const { admin, analyst, inspector } = users;
  const { statuses, types } = seedSettings(store, tenantId, templates);
  // Takes the first document that the store gives for each template. With none stored, the
  // variable would be undefined and reading formId further down would throw, so the example
  // documents have to come before the tasks.
  const [audit] = store.forms.by("template", templates.audit.templateId);
  const [failedInspection] = store.forms.by("template", templates.inspection.templateId);
  // Completion follows from the status by comparing objects, so callers must pass the very object
  // out of statuses, not a copy of it. The members are spread last and can replace the defaults,
  // such as the priority of 2.
  const task = (type: TaskType, status: TaskStatus, title: string, members: Partial<Task>) =>
    store.tasks.put({
      id: newId(),
      tenantId,
      title,
      taskEventTypeId: type.id,
      taskEventStatusId: status.id,
      priority: 2,
      isCompleted: status === statuses.done,
      memberIds: [],
      partners: [],
      inputFormIds: [],
      outputFormIds: [],
      createdAt: at(-10),
      ...members,
    });

  // The links agree with the type: an inspection takes an audit as its input and yields an
  // inspection.
  task(types.inspection, statuses.done, "Final inspection FO-10231", {
    startAt: at(-21),
    endAt: at(-20),
    assigneeUserId: inspector.userId,
    inputFormIds: [audit.formId],
    outputFormIds: [failedInspection.formId],
  });
  task(types.inspection, statuses.open, "Inspect the next order of Lotus", {
    startAt: at(1),
    endAt: at(3),
    assigneeUserId: inspector.userId,
    priority: 3,
    memberIds: [admin.userId],
    inputFormIds: [audit.formId],
  });
  // Assigned to a whole partner tenant instead of a user, while people of the outfitter's own team
  // are its members.
  task(types.action, statuses.running, "Rework the open seams of FO-10231", {
    startAt: at(-2),
    endAt: at(5),
    assigneePartnerId: maker.tenantId,
    priority: 4,
    description: "Sort the whole lot, close the seams and report how many pieces were reworked.",
    memberIds: [admin.userId, inspector.userId],
    inputFormIds: [failedInspection.formId],
  });
  task(types.visit, statuses.open, "Visit Nordvik Ull in Bergen", {
    startAt: at(2, 9),
    endAt: at(4, 15),
    assigneeUserId: admin.userId,
    description: "Talk about tracing the wool back to the farms.",
  });
  // Lies within the first day of the visit above, from 10 to 12 o'clock, but belongs to somebody
  // else.
  task(types.visit, statuses.running, "Check the needle records", {
    startAt: at(2, 10),
    endAt: at(2, 12),
    assigneeUserId: inspector.userId,
    priority: 1,
  });
  // Has a time but no assignee, whereas the next one has neither.
  task(types.visit, statuses.open, "First visit to the dye house", { startAt: at(7), endAt: at(10) });
  task(types.action, statuses.open, "Catch up on the maintenance of line 3", {
    priority: 0,
    inputFormIds: [audit.formId],
  });

  // The first number is the start in days from today, negative for the past, and the second is the
  // length in days.
  const routine: [TaskType, title: string, assignee: User, firstDay: number, days: number][] = [
    [types.inspection, "Final inspection FO-10238", inspector, -9, 2],
    [types.inspection, "Inline inspection FO-10244", inspector, -3, 3],
    [types.visit, "Audit Mekong Zip & Trim", inspector, 5, 4],
    [types.inspection, "Final inspection of the ski trousers", inspector, 11, 4],
    [types.action, "Find the source of DEHP in the logo print", analyst, -3, 5],
    [types.visit, "Take wool samples at Arna Mill", analyst, 4, 4],
    [types.action, "Test the new logo print", analyst, 9, 5],
    [types.action, "Agree on the cost of the rework", admin, -4, 5],
    [types.visit, "Yearly review with Lotus", admin, 8, 4],
  ];
  for (const [type, title, { userId }, firstDay, days] of routine) {
    // A task ends at the start of day firstDay + days. With -3 and 3 that is 0, the start of
    // today, so it counts as done; with -3 and 5 it is 2, so it is still running. This holds only
    // for tasks that have begun, and the next line sets those with a positive firstDay to open.
    const begun = firstDay + days > 0 ? statuses.running : statuses.done;
    task(type, firstDay > 0 ? statuses.open : begun, title, {
      startAt: at(firstDay),
      endAt: at(firstDay + days),
      assigneeUserId: userId,
    });
  }

  for (const [index, name] of ["Inspections", "Audits", "Laboratory"].entries())
    store.businessCategories.put({ id: newId(), tenantId, name, index });
}

/** Types that take documents of no template, of one and of two. */
function seedSettings(store: Store, tenantId: string, { inspection, audit }: Templates) {
  // Returns the stored record, whose id is needed both by the tasks and by the list of statuses in
  // each type.
  const status = (name: string, color: string) =>
    store.taskStatuses.put({ id: newId(), tenantId, name, color });
  const statuses = {
    open: status("Open", "#365AE7"),
    running: status("In Progress", "#ED5238"),
    done: status("Done", "#009486"),
  };
  // The index follows the order of the keys above: open is 0, running 1 and done 2. All types get
  // this same list, in which done alone marks completion.
  const taskEventStatuses = Object.values(statuses).map(({ id }, index) => ({
    taskEventStatusId: id,
    isCompleted: id === statuses.done.id,
    index,
  }));
  // Turns templates into their ids. The inputs may be empty, as for a visit, but there is exactly
  // one output.
  const type = (
    name: string,
    inputs: Templates["audit"][],
    output: Templates["audit"],
    members: Partial<TaskType>,
  ) =>
    store.taskEventTypes.put({
      id: newId(),
      tenantId,
      name,
      inputTemplateIds: inputs.map(({ templateId }) => templateId),
      outputTemplateIds: [output.templateId],
      taskEventStatuses,
      ...members,
    });
  const types = {
    inspection: type("Inspection", [audit], inspection, {
      index: 0,
      color: "#1565C0",
      icon: "faRegularMagnifyingGlass",
      titleTpl: "Inspection {order}",
    }),
    visit: type("Supplier Visit", [], audit, { index: 1, color: "#00838F", icon: "faRegularIndustry" }),
    action: type("Corrective Action", [inspection, audit], inspection, {
      index: 2,
      color: "#EF6C00",
      icon: "faRegularRotate",
    }),
  };
  return { statuses, types };
}

/** So many days and hours after the start of the present UTC day. */
function at(days: number, hours = 0): string {
  // Rounding down to whole days removes the time of day, so at(2, 9) is 9:00 UTC on the day after
  // tomorrow at whatever hour the seed runs. Negative days count back from the same midnight.
  return taskTime((Math.floor(clock.now() / DAY_LENGTH) + days) * DAY_LENGTH + hours * HOUR);
}
