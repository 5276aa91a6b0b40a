import { beginWith } from "../store/inPortions.ts";
import { copyWith } from "../store/LongMembers.ts";
import type { Store } from "../store/openStore.ts";
import { standingOf } from "./tieToOrigins.ts";

/** The talks about a document go on about another one, whose readers can read them from now on. */
export function handTalksOn({ channels }: Store, formId: string, successorId: string): void {
  for (const channel of channels.by("topic", formId)) {
    const others = channel.topics.filter(({ topicId }) => topicId !== formId && topicId !== successorId);
    channels.change(channel, { topics: [...others, { topicId: successorId, topicType: "form" }] });
  }
}

/** How a successor takes the place of a document. */
interface Place {
  /** It has got its history: also the states that others have followed so far, and those that it follows itself. */
  hasHistory: boolean;
  /** It takes the place of others, too. */
  isShared: boolean;
}

/**
 * What names a replaced document names its successor from now on: tasks, and what was made from it. Where that holds several
 * documents, what was made from one of them stays as it is.
 */
export function handOn(
  store: Store,
  formId: string,
  successorId: string,
  { hasHistory, isShared }: Place,
): void {
  const { descents, tasks } = store;
  const renamed = (ids: readonly string[]) => renamedIn(ids, formId, successorId);
  for (const task of tasks.by("form", formId)) {
    const { inputFormIds, outputFormIds, createdFromFormId } = task;
    tasks.change(task, {
      inputFormIds: renamed(inputFormIds),
      outputFormIds: renamed(outputFormIds),
      createdFromFormId: createdFromFormId === formId ? successorId : createdFromFormId,
    });
  }
  for (const descent of descents.by("origin", formId)) {
    if (isShared) {
      descents.change(descent, { originIds: [] });
      continue;
    }
    const originIds = renamed(descent.originIds);
    const present = hasHistory ? descent.present : standingOf(store, originIds, descent.present);
    descents.change(descent, { originIds, present });
  }
  if (hasHistory)
    for (const descent of descents.by("form", formId)) descents.change(descent, { formId: successorId });
  handChildrenOn(store, formId, successorId);
}

/** Goes on where a stop of the server has kept documents from getting the successor of their parent. */
export function resumeHandingOn(store: Store): void {
  for (const { formId, successorId } of store.deletedForms.each("replaced", ""))
    if (successorId) handChildrenOn(store, formId, successorId);
}

/** The latest document in the place of one that was replaced. */
export function successorOf({ deletedForms }: Store, formId: string): string {
  let latest = formId;
  for (let next: string | undefined = formId; next; next = deletedForms.get(next)?.successorId) latest = next;
  return latest;
}

function handChildrenOn(store: Store, formId: string, successorId: string): void {
  beginWith(store, store.forms.each("parent", formId), (child) => {
    const parentIds = renamedIn(child.content.parentIds, formId, successorId);
    store.forms.change(child, { content: copyWith(child.content, { parentIds }) });
  });
}

function renamedIn(ids: readonly string[], formId: string, successorId: string): string[] {
  return [...new Set(ids.map((id) => (id === formId ? successorId : id)))];
}
