import { type Static, Type } from "typebox";
import { clock } from "../../src/base/dates/clock.ts";
import { readTaskTime, taskTime } from "../../src/base/transfer/taskProtocol.ts";
import { Refusal } from "../base/Refusal.ts";
import { anything, flag, list, moment, object, prose, text, texts } from "../base/schemas.ts";
import type { Task } from "../records/Task.ts";
import { partnersOf } from "../session/profileOf.ts";
import type { Store } from "../store/openStore.ts";
import { mustKnowIds } from "../templates/mustKnowIds.ts";
import type { FormAccess } from "./FormAccess.ts";

/** Other ways to write a date would be read in the server's own time zone, or as another day than was meant. */
const isoMoment = Type.Refine(
  moment,
  (value) => /^(\d{4}-\d\d-\d\d(T.+)?)?$/.test(value),
  () => "must be a date like 2024-05-13T00:00:00Z",
);

export const sentTask = object(
  { title: Type.String({ maxLength: 200, pattern: "\\S" }), taskEventTypeId: text },
  {
    description: prose,
    taskEventStatusId: text,
    priority: Type.Integer({ minimum: 0, maximum: 4 }),
    isCompleted: flag,
    startAt: isoMoment,
    endAt: isoMoment,
    assigneeUserId: text,
    assigneePartnerId: text,
    memberIds: texts,
    partners: list(anything),
    inputFormIds: texts,
    outputFormIds: texts,
    createdFromFormId: text,
  },
);

export type SentTask = Static<typeof sentTask>;

/** The task that a client has sent, as a whole: what it leaves out is cleared. */
export function taskFrom(access: FormAccess, id: string, sent: SentTask, stored?: Task): Task {
  const { store, caller } = access;
  mustKnowIds(store, caller, sent, stored);
  mustFit(access, sent, stored);
  // Documents that were made for the task stay with it, also when the client doesn't know them yet.
  const madeForIt = stored?.outputFormIds.filter(
    (formId) => store.forms.get(formId)?.content.taskEventId === id,
  );
  return {
    id,
    tenantId: caller.tenantId,
    title: sent.title,
    description: sent.description || undefined,
    taskEventTypeId: sent.taskEventTypeId,
    taskEventStatusId: sent.taskEventStatusId || undefined,
    priority: sent.priority ?? 2,
    isCompleted: isCompleted(store, sent),
    startAt: timeOf(sent.startAt),
    endAt: timeOf(sent.endAt),
    assigneeUserId: sent.assigneeUserId || undefined,
    assigneePartnerId: sent.assigneePartnerId || undefined,
    memberIds: [...new Set(sent.memberIds)],
    partners: sent.partners ?? [],
    inputFormIds: linkable(access, sent.inputFormIds, stored?.inputFormIds),
    outputFormIds: linkable(
      access,
      [...(sent.outputFormIds ?? []), ...(madeForIt ?? [])],
      stored?.outputFormIds,
    ),
    createdFromFormId: linkable(access, [sent.createdFromFormId ?? ""], [stored?.createdFromFormId ?? ""])[0],
    createdAt: stored?.createdAt ?? taskTime(clock.now()),
    workflowId: stored?.workflowId,
  };
}

/** The task's type says which statuses end it. One that the type doesn't list leaves it as it was. */
export function isCompleted({ taskEventTypes }: Store, task: SentTask): boolean {
  const { taskEventStatuses = [] } = taskEventTypes.get(task.taskEventTypeId) ?? {};
  const status = taskEventStatuses.find((each) => each.taskEventStatusId === task.taskEventStatusId);
  return status?.isCompleted ?? task.isCompleted ?? false;
}

function mustFit({ store, caller }: FormAccess, sent: SentTask, stored?: Task): void {
  const { taskEventTypeId: typeId, taskEventStatusId: statusId } = sent;
  const { assigneeUserId, assigneePartnerId: partnerId, startAt = "", endAt = "" } = sent;
  if (typeId !== stored?.taskEventTypeId && !store.taskEventTypes.get(typeId))
    throw new Refusal(404, "This task type doesn't exist any more.");
  if (statusId && statusId !== stored?.taskEventStatusId) mustExist(store.taskStatuses, [statusId]);
  if (assigneeUserId && partnerId) throw new Refusal(400, "A task is assigned to a user or to a partner.");
  const isNewPartner = partnerId && partnerId !== stored?.assigneePartnerId;
  if (isNewPartner && !partnersOf(caller.tenantId, store).some(({ tenantId }) => tenantId === partnerId))
    throw new Refusal(403, "This company is no partner of yours.");
  if (readTaskTime(startAt) > readTaskTime(endAt))
    throw new Refusal(400, "A task can't end before it starts.");
}

/** Ends a request that chooses a status which somebody has deleted meanwhile. */
export function mustExist(statuses: Store["taskStatuses"], ids: readonly string[]): void {
  if (!ids.every((id) => statuses.get(id)))
    throw new Refusal(404, "This task status doesn't exist any more.");
}

/** Documents that are gone are left out. One that is new to the task must be visible to the caller. */
function linkable(access: FormAccess, formIds: string[] = [], before: string[] = []): string[] {
  const existing = [...new Set(formIds)].filter((formId) => access.store.forms.includes(formId));
  for (const formId of existing) if (!before.includes(formId)) access.get(formId);
  return existing;
}

function timeOf(text: string | undefined): string | undefined {
  return text ? taskTime(readTaskTime(text)) : undefined;
}
