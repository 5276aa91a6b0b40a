/*
 * Serves the tasks of the caller's tenant: a filtered listing, a summary for one form, and
 * reading, creating, changing and deleting single tasks. Ids in the path go through find, which
 * admits only the tenant's own tasks. What is written passes through taskFrom first, and whole
 * tasks are answered through shown. A put shares its path with a post whose id is already taken,
 * and there clashing edits are refused.
 */
import { clashesBetween } from "../../src/base/transfer/taskProtocol.ts";
import { Refusal } from "../base/Refusal.ts";
import { asks, takes, text } from "../base/schemas.ts";
import { FormAccess } from "../forms/FormAccess.ts";
import { isCompleted, type SentTask, sentTask, taskFrom } from "../forms/taskFrom.ts";
import type { Api, ApiRequest } from "../http/Api.ts";
import { loadedBy, onTopOf } from "../http/onTopOf.ts";
import { idForNew, ownItem, withoutTenant } from "../http/ownItems.ts";
import type { Server } from "../http/Server.ts";
import { sendLong } from "../http/sendLong.ts";
import type { Task } from "../records/Task.ts";
import { inPortions } from "../store/inPortions.ts";
import { taskFilter, taskQuery } from "../tasks/taskFilter.ts";
import { tasksOfForm } from "../tasks/taskLinks.ts";

const listing = { ...asks(taskQuery.properties), config: { slow: true } };

/** Planned work. Everybody in a company sees and changes its tasks, and of their documents those that they may see. */
export function taskRoutes(app: Api, { store }: Server): void {
  app.get("/taskevent", listing, async ({ caller, query }, reply) => {
    const isWanted = taskFilter(query);
    // A form id already narrows the search in the store; the other conditions are tested task by
    // task.
    const where = query.formId ? [store.tasks.has("form", query.formId)] : [];
    // Each task becomes JSON on its own as the portions are read, and an empty array leaves it
    // out.
    const found = inPortions(store, store.tasks.each("tenant", caller.tenantId, { where }), (task) =>
      isWanted(task) ? [JSON.stringify(shown(task))] : [],
    );
    return sendLong(reply, "[", found, "]");
  });

  app.get("/taskevent/summary", asks({ formId: text }), async ({ caller, query }) =>
    tasksOfForm(store, caller.tenantId, query.formId ?? "").map((task) => {
      const { id, title, taskEventStatusId } = task;
      return { id, title, taskEventStatusId, isCompleted: isCompleted(store, task) };
    }),
  );

  app.get("/taskevent/:id", async (request) => shown(find(request)));

  app.get("/taskevent/:id/form", async (request) => {
    const { inputFormIds, outputFormIds } = find(request);
    const access = new FormAccess(store, request.caller);
    // The empty array makes flatMap drop a document that is gone or that the caller may not view,
    // so the lists can be shorter than the task's ids.
    const described = (id: string) => {
      const form = store.forms.get(id);
      if (!form || !access.may("view", form)) return [];
      const { title, templateId } = access.forDevice(form);
      return { id, title, templateId };
    };
    return { inputForms: inputFormIds.flatMap(described), outputForms: outputFormIds.flatMap(described) };
  });

  app.post("/taskevent", takes(sentTask), async (request) => {
    const id = idForNew(request);
    const earlier = store.tasks.get(id);
    // A post that is repeated with the same id changes the task that the first one stored, instead
    // of replacing it unchecked.
    if (earlier) return change(request, earlier);
    const access = new FormAccess(store, request.caller);
    return shown(store.tasks.put(taskFrom(access, id, request.body)));
  });

  app.put("/taskevent/:id", takes(sentTask), async (request) => change(request, find(request)));

  app.delete("/taskevent/:id", async (request, reply) => {
    store.tasks.remove(find(request).id);
    return reply.code(204).send();
  });

  function change({ caller, body }: ApiRequest & { body: SentTask }, stored: Task) {
    // Compares the task as stored, as the sender loaded it and as sent. Two clashes x and y read
    // as "the x and the y of this task"; without any, the change goes on.
    const clashes = clashesBetween(stored, loadedBy(body), body).join(" and the ");
    if (clashes)
      throw new Refusal(
        409,
        `Others have changed the ${clashes} of this task meanwhile. Look at it as it is now, then change it again.`,
      );
    // Merged with the task as stored now, so changes by others that don't clash survive.
    const task = onTopOf(stored, body);
    return shown(store.tasks.put(taskFrom(new FormAccess(store, caller), stored.id, task, stored)));
  }

  /** Whether a task is completed follows from its type as that is now. */
  function shown(task: Task) {
    // The computed flag comes last and overrides one that the record may hold.
    return { ...withoutTenant(task), isCompleted: isCompleted(store, task) };
  }

  function find({ caller, params }: ApiRequest) {
    return ownItem(store.tasks, caller, params.id, "task");
  }
}
