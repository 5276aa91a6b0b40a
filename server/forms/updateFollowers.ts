import { setImmediate } from "node:timers/promises";
import type { OriginChange } from "../records/Descent.ts";
import type { Form } from "../records/Form.ts";
import { transactAnew } from "../store/findAside.ts";
import { copyWith } from "../store/LongMembers.ts";
import { newId } from "../store/newId.ts";
import type { Store } from "../store/openStore.ts";
import { askThread, MOST_HERE } from "./askThread.ts";
import type { FormWriter } from "./FormWriter.ts";
import { type ChangesFromOrigins, changedDescents, changesFromOrigins } from "./followOrigins.ts";
import { attachmentsIn } from "./sentAttachments.ts";
import { standingOf } from "./tieToOrigins.ts";

/** So many short ones follow before the answer: whoever has sent the change sees them changed. */
const MOST_AT_ONCE = 5;

/**
 * Takes a changed document's values over into those that were made from it, as far as their relation says so, and from
 * these on into others.
 */
export function updateFollowers(writer: FormWriter, { formId }: Form): void {
  follow(writer, noteChange(writer, formId), MOST_AT_ONCE);
}

/** @param mostAtOnce so many short documents follow before the answer */
export function follow(writer: FormWriter, changes: OriginChange[], mostAtOnce: number): void {
  const { store } = writer.access;
  const waiting = followersOf(store, changes);
  const update = (followerId: string) => {
    const follower = store.forms.get(followerId);
    if (follower && takeOver(writer, follower) !== follower) changes.push(...noteChange(writer, followerId));
  };
  let next = waiting.next();
  for (let count = 0; count < mostAtOnce && !next.done && !isLong(store, next.value); count++) {
    update(next.value);
    next = waiting.next(true);
  }
  if (next.done) return;
  const updateAside = async (followerId: string) => {
    try {
      await transactAnew(store, () => update(followerId));
      return true;
    } catch (error) {
      console.error(`${followerId} couldn't follow its origins:`, error);
      return false;
    }
  };
  store.afterCommit(async () => {
    while (!next.done) {
      const hasFollowed = await updateAside(next.value);
      await setImmediate(); // others have their turn
      next = await store.transaction(() => waiting.next(hasFollowed));
    }
  });
}

/**
 * The documents that follow the changed ones, and those that are added to these meanwhile. Expects to be told whether each has
 * followed: a change that one couldn't take over stays noted for the next start.
 */
function* followersOf(store: Store, changes: readonly OriginChange[]): Generator<string, void, boolean> {
  const seen = new Set<string>(); // documents can follow in a circle
  for (const { changeId, formId } of changes) {
    let haveFollowed = true;
    for (const descent of store.descents.each("origin", formId)) {
      if (descent.formId && !seen.has(descent.relationshipId))
        haveFollowed = (yield descent.formId) && haveFollowed;
      seen.add(descent.relationshipId);
    }
    if (haveFollowed) store.originChanges.remove(changeId);
  }
}

function noteChange({ access: { store, caller } }: FormWriter, formId: string): OriginChange[] {
  if (!store.descents.hasAny("origin", formId)) return [];
  const { userId, tenantId } = caller;
  return [store.originChanges.put({ changeId: newId(), formId, userId, tenantId })];
}

/**
 * Takes over what has changed in a document's origins, and from there into those that were made from it. One that a tag
 * locks, or that a partner has to edit, waits until it is free. Whoever else has it open loses nothing: `withFollowed` tells
 * their changes from what they got. A long document follows after the answer.
 */
export function catchUp(writer: FormWriter, form: Form): Form {
  const { store } = writer.access;
  if (!isLong(store, form.formId)) {
    const latest = takeOver(writer, form);
    if (latest !== form) updateFollowers(writer, latest);
    return latest;
  }
  const originIds = new Set(changedDescents(store, form.formId).flatMap((descent) => descent.originIds));
  follow(
    writer,
    [...originIds].flatMap((originId) => noteChange(writer, originId)),
    0,
  );
  return form;
}

/** Whether a document, with those that it was made from, is put together by a thread. */
function isLong({ forms, descents }: Store, formId: string): boolean {
  const originIds = descents.by("form", formId).flatMap((descent) => descent.originIds);
  return originIds.length > 0 && forms.lengthOf([formId, ...originIds]) > MOST_HERE;
}

function takeOver(writer: FormWriter, form: Form): Form {
  const { access } = writer;
  const { store } = access;
  const { formId } = form;
  const changed = changedDescents(store, formId);
  if (!changed.length || isAtPartner(form) || access.isLockedByTag(form)) return form;
  const readIds = [formId, ...changed.flatMap(({ originIds }) => originIds)];
  const json = isLong(store, formId)
    ? askThread(access, changesFromOrigins, formId, readIds)
    : access.caller.byOwnClock(() => changesFromOrigins(access, formId));
  const { followed, news }: ChangesFromOrigins = JSON.parse(json);
  for (const descent of changed) {
    const { relationshipId, originIds } = descent;
    const change = followed[relationshipId];
    if (!change) continue;
    store.descents.change(descent, { present: standingOf(store, originIds, change.standing) });
    store.given.put({ relationshipId, packed: change.given });
  }
  if (!news) return form;
  const content = copyWith(form.content, news.values);
  return writer.follow(form, content, attachmentsIn(content, form, store), news.editorId);
}

function isAtPartner({ tenantId, link }: Form): boolean {
  return link !== undefined && link.holderId !== tenantId;
}
