/*
 * Serves the task types and task statuses of the caller's tenant; writing them takes the TaskAdmin
 * role. A type lists statuses by their ids, so saving a type checks that these exist, and deleting
 * a status takes it out of the tenant's types. A sent type is put in order by inOrder, merged with
 * the stored one by onTopOf, and then completed, numbered and stored by save.
 */
import { type Static, Type } from "typebox";
import { Refusal } from "../base/Refusal.ts";
import { count, flag, list, object, takes, text, texts } from "../base/schemas.ts";
import { mustExist } from "../forms/taskFrom.ts";
import type { Api, ApiRequest } from "../http/Api.ts";
import { onTopOf } from "../http/onTopOf.ts";
import { idForNew, ownItem, withoutTenant } from "../http/ownItems.ts";
import type { Server } from "../http/Server.ts";
import { sendEach } from "../http/sendLong.ts";
import { withoutLocalFlags } from "../http/withoutLocalFlags.ts";
import type { TaskType } from "../records/Task.ts";
import type { Caller } from "../session/Caller.ts";
import { mustKnowIds } from "../templates/mustKnowIds.ts";

const sentType = object(
  { name: Type.String({ pattern: "\\S" }) },
  {
    icon: text,
    titleTpl: text,
    inputTemplateIds: texts,
    outputTemplateIds: texts,
    taskEventStatuses: list(object({ taskEventStatusId: text }, { isCompleted: flag, index: count })),
  },
);
type SentType = Static<typeof sentType>;
/**
 * At most 40 characters, of which at least one isn't whitespace.
 */
const statusName = Type.String({ maxLength: 40, pattern: "\\S" });

/** The kinds of tasks. One that tasks still have can't be deleted. */
export function taskTypeRoutes(app: Api, { store }: Server): void {
  const { taskEventTypes: types } = store;

  app.get("/taskeventtype", async ({ caller }, reply) => {
    const own = types.where((type) => type.tenantId === caller.tenantId);
    return sendEach(reply, store, own, shown);
  });

  app.post("/taskeventtype", takes(sentType), async (request) => {
    request.caller.mustHave("TaskAdmin");
    const id = idForNew(request);
    // If a type is already stored under this id, the request is merged with it as in a put.
    const earlier = types.get(id);
    return save(request.caller, id, onTopOf(earlier, inOrder(request.body)), earlier);
  });

  app.put("/taskeventtype/:id", takes(sentType), async (request) => {
    const stored = findToChange(request);
    return save(request.caller, stored.id, onTopOf(stored, inOrder(request.body)), stored);
  });

  app.delete("/taskeventtype/:id", async (request, reply) => {
    const { id } = findToChange(request);
    if (store.tasks.count("type", id)) throw new Refusal(409, "There are still tasks of this type.");
    types.remove(id);
    return reply.code(204).send();
  });

  // The role is asked for before the id is looked up, so a caller without it gets the same refusal
  // whether or not the type exists.
  function findToChange({ caller, params }: ApiRequest): TaskType {
    caller.mustHave("TaskAdmin");
    return ownItem(types, caller, params.id, "task type");
  }

  /** Members that the sender doesn't know stay. */
  function save(caller: Caller, id: string, sent: SentType, stored?: TaskType) {
    const { name, icon, titleTpl, inputTemplateIds = [], outputTemplateIds = [] } = sent;
    // Left out, the list of statuses falls back to the stored one, while the template lists above
    // become empty.
    const listed = sent.taskEventStatuses ?? stored?.taskEventStatuses ?? [];
    const taskEventStatusId = listed.map((status) => status.taskEventStatusId);
    mustKnowIds(store, caller, { inputTemplateIds, outputTemplateIds, taskEventStatusId }, stored);
    mustExist(store.taskStatuses, taskEventStatusId);
    // The first entry of each status stays, and the numbers follow the places that remain: a, b,
    // a, c becomes a 0, b 1, c 2.
    const taskEventStatuses = listed
      .filter((status, place) => taskEventStatusId.indexOf(status.taskEventStatusId) === place)
      .map((status, index) => ({ ...status, isCompleted: status.isCompleted ?? false, index }));
    // These members are named even when undefined and are spread after the stored ones, so leaving
    // out the icon clears it.
    const known = { name, icon, titleTpl, inputTemplateIds, outputTemplateIds, taskEventStatuses };
    // The later spread wins: stored members that nobody sent survive, and the id and tenant come
    // last, so a request can't set them.
    return shown(
      types.put({ ...stored, ...withoutLocalFlags(sent), ...known, id, tenantId: caller.tenantId }),
    );
  }

  function shown(type: TaskType) {
    // The names are looked up on each reading, so a renamed status shows at once. They line up
    // with the statuses by place.
    const statusNames = type.taskEventStatuses.map(
      (status) => store.taskStatuses.get(status.taskEventStatusId)?.name,
    );
    return { ...withoutTenant(type), statusNames };
  }
}

/** Clients may list the statuses in any order, and number them. From here on, their order in the list counts. */
function inOrder(type: SentType): SentType {
  // An entry without an index takes its place in the list. With x at 2, y at 0 and z without one
  // in third place, the numbers are 2, 0 and 2; the sort is stable, so y, x, z comes out.
  const numbered = type.taskEventStatuses?.map((status, place) => ({
    ...status,
    index: status.index ?? place,
  }));
  return { ...type, taskEventStatuses: numbered?.sort((a, b) => a.index - b.index) };
}

/** The states that tasks can be in. One that tasks are in can't be deleted; any other leaves the types that list it. */
export function taskStatusRoutes(app: Api, { store }: Server): void {
  const { taskStatuses: statuses, taskEventTypes: types } = store;
  const find = (caller: Caller, id: string) => ownItem(statuses, caller, id, "task status");

  app.get("/taskeventstatus", async ({ caller }, reply) => {
    const own = statuses.where((status) => status.tenantId === caller.tenantId);
    return sendEach(reply, store, own, withoutTenant);
  });

  app.get("/taskeventstatus/:id", async ({ caller, params }) => withoutTenant(find(caller, params.id)));

  app.post("/taskeventstatus", takes(object({ name: statusName }, { color: text })), async (request) => {
    const { caller, body } = request;
    caller.mustHave("TaskAdmin");
    const id = idForNew(request);
    const { name, color } = onTopOf(statuses.get(id), body);
    // Only these members are stored; anything else in the body is left behind.
    return withoutTenant(statuses.put({ id, tenantId: caller.tenantId, name, color }));
  });

  app.put(
    "/taskeventstatus",
    takes(object({ id: text, name: statusName }, { color: text })),
    async ({ caller, body }) => {
      caller.mustHave("TaskAdmin");
      // This route takes the id from the body, not from the path.
      const stored = find(caller, body.id);
      const { name, color } = onTopOf(stored, body);
      return withoutTenant(statuses.change(stored, { name, color }));
    },
  );

  app.delete("/taskeventstatus/:id", async ({ caller, params }, reply) => {
    caller.mustHave("TaskAdmin");
    const { id } = find(caller, params.id);
    if (store.tasks.count("status", id)) throw new Refusal(409, "There are still tasks with this status.");
    statuses.remove(id);
    // A type that kept the id would fail in save, where mustExist checks the stored list too. The
    // other entries keep their numbers, so 0, 1, 2 can become 0, 2 until the type is next saved;
    // their order stays right.
    for (const type of types.where((each) => each.tenantId === caller.tenantId))
      types.change(type, {
        taskEventStatuses: type.taskEventStatuses.filter((each) => each.taskEventStatusId !== id),
      });
    return reply.code(204).send();
  });
}
