import type { MarkKind } from "../store/FormTable.ts";
import { beginWith } from "../store/inPortions.ts";
import { copyWith } from "../store/LongMembers.ts";
import type { Store } from "../store/openStore.ts";
import type { Sql } from "../store/sql.ts";
import { givenBack } from "../templates/timeOfChange.ts";
import type { FormWriter } from "./FormWriter.ts";

/**
 * Takes a tag, a group, an owner or an editor off the documents that have it and meet the conditions.
 * @param forms what changes them: a writer, where that can free them
 */
export function removeMark(
  store: Store,
  kind: MarkKind,
  id: string,
  where: Sql[] = [],
  forms: Pick<FormWriter, "change"> = store.forms,
): void {
  const others = (ids: string[]) => ids.filter((each) => each !== id);
  beginWith(store, store.forms.each(kind, id, { where, descending: true }), (form) => {
    const { content, groupIds, ownerId, lockedBy } = form;
    forms.change(form, {
      content: copyWith(content, { tags: others(content.tags) }),
      groupIds: others(groupIds),
      ownerId: ownerId === id ? undefined : ownerId,
      lockedBy: lockedBy === id ? undefined : lockedBy,
    });
  });
}

/** Unlocks what a user has open who can't give it back any more. */
export function unlockAllOf(store: Store, userId: string): void {
  for (const template of store.templates.where(({ lockedBy }) => lockedBy === userId))
    store.templates.change(template, givenBack(template));
  removeMark(store, "editor", userId);
}

/** Goes on where a stop of the server has kept documents from losing what was deleted. */
export function removeLostMarks(store: Store): void {
  const present = { tag: store.tags, group: store.formGroups, owner: store.users, editor: store.users };
  for (const kind of ["tag", "group", "owner", "editor"] as const)
    for (const id of store.forms.marksOf(kind)) if (id && !present[kind].get(id)) removeMark(store, kind, id);
  for (const { lockedBy } of store.templates.all())
    if (lockedBy && !store.users.get(lockedBy)) unlockAllOf(store, lockedBy);
}
