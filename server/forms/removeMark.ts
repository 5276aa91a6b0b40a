import { copyWith } from "../store/LongMembers.ts";
import type { Store } from "../store/openStore.ts";
import type { Sql } from "../store/sql.ts";
import { givenBack } from "../templates/timeOfChange.ts";
import { changeInPortions } from "./changeInPortions.ts";
import type { Form } from "./Form.ts";
import type { MarkKind } from "./FormTable.ts";

/** Takes a tag, a group or an owner off the documents that have it and meet the conditions. */
export function removeMark(
  store: Store,
  kind: MarkKind,
  id: string,
  where: Sql[] = [],
  follow?: (form: Form) => void,
): void {
  const others = (ids: string[]) => ids.filter((each) => each !== id);
  changeInPortions(
    store,
    (limit) => store.forms.by(kind, id, { where, descending: true, limit }),
    ({ content, groupIds, ownerId }) => ({
      content: copyWith(content, { tags: others(content.tags) }),
      groupIds: others(groupIds),
      ownerId: ownerId === id ? undefined : ownerId,
    }),
    follow,
  );
}

/** Unlocks what a user has open who can't give it back any more. */
export function unlockAllOf(store: Store, userId: string): void {
  for (const template of store.templates.where(({ lockedBy }) => lockedBy === userId))
    store.templates.change(template, givenBack(template));
  changeInPortions(
    store,
    (limit) => store.forms.by("state", "locked", { where: [store.forms.isLockedBy(userId)], limit }),
    () => ({ lockedBy: undefined }),
  );
}

/** Goes on where a stop of the server has kept documents from losing what was deleted. */
export function removeLostMarks(store: Store): void {
  const present = { tag: store.tags, group: store.formGroups, owner: store.users };
  for (const kind of ["tag", "group", "owner"] as const)
    for (const id of store.forms.marksOf(kind)) if (id && !present[kind].get(id)) removeMark(store, kind, id);
  const editors = [
    ...store.forms.editors(),
    ...store.templates.all().flatMap(({ lockedBy }) => lockedBy ?? []),
  ];
  for (const userId of new Set(editors)) if (!store.users.get(userId)) unlockAllOf(store, userId);
}
