import { setImmediate } from "node:timers/promises";
import type { Store } from "../store/openStore.ts";
import type { Sql } from "../store/sql.ts";
import type { MarkKind } from "./FormTable.ts";

const PORTION = 20;

/**
 * Takes a tag, a group or an owner off the documents that have it and meet the conditions. Thousands would take
 * seconds, so all but the first portion follow after the answer, taking turns with other requests.
 */
export function removeMark(store: Store, kind: MarkKind, id: string, where: Sql[] = []): void {
  const others = (ids: string[]) => ids.filter((each) => each !== id);
  const forms = store.forms.by(kind, id, { where, descending: true, limit: PORTION });
  for (const form of forms) {
    const content = { ...form.content, tags: others(form.content.tags) };
    const ownerId = form.ownerId === id ? undefined : form.ownerId;
    store.forms.change(form, { content, groupIds: others(form.groupIds), ownerId });
  }
  if (forms.length < PORTION) return;
  store.afterCommit(async () => {
    await setImmediate();
    await store.transaction(() => removeMark(store, kind, id, where));
  });
}

/** Goes on where a stop of the server has kept documents from losing what was deleted. */
export function removeLostMarks(store: Store): void {
  const present = { tag: store.tags, group: store.formGroups, owner: store.users };
  for (const kind of ["tag", "group", "owner"] as const)
    for (const id of store.forms.marksOf(kind)) if (id && !present[kind].get(id)) removeMark(store, kind, id);
}
