import { clock } from "../../base/dates/clock";
import { type ChangedFrom, changesBetween } from "../../base/values/applyChange";
import type { FormAccessMember } from "../../data/sharing/FormAccessMember";

/** One user's access to one document, as the server exchanges it. */
export interface Grant {
  userId: string;
  view?: boolean;
  edit?: boolean;
  endDate?: string | null;
  /** Edits that are left: any number when null, and 0 when the one edit has been used. */
  endCount?: number | null;
}

/** What the server holds: by document, in the order of the selection, and then by user. */
export type Grants = ReadonlyMap<string, Map<string, Grant>>;

/** One request: without a grant, it takes the access away. */
export interface AccessChange {
  action: "create" | "update" | "delete";
  formId: string;
  userId: string;
  grant?: Grant;
  /** Given for access that the user has changed: what others have changed of it stays. */
  changedFrom?: ChangedFrom;
}

/** The states of "Apply". */
export const APPLIED = 1;
export const VARIES = 0;
export const REVOKED = -1;

/** One row for each user who has any access. Where the documents differ, it shows the least of it. */
export function mergeGrants(grants: Grants) {
  const byUser = new Map<string, Grant[]>();
  for (const ofDocument of grants.values())
    for (const [userId, grant] of ofDocument) {
      const own = byUser.get(userId) ?? [];
      byUser.set(userId, own);
      own.push(grant);
    }
  return Array.from(byUser, ([userId, own]) => ({ id: userId, userId, ...merge(own, grants.size) }));
}

/** What a tick does to a row. Whoever is let in may view, whatever the documents said before. */
export function withAccess(isGranted: boolean) {
  return isGranted
    ? { applyToAll: APPLIED, delete: false, view: true }
    : { applyToAll: REVOKED, delete: true };
}

export function isUnsaved(member: FormAccessMember): boolean {
  return Boolean(member.userId) && (member.isNew || member.isChanged);
}

/** The requests that make the documents agree with the changed rows, deletions first. */
export function changesFor(members: readonly FormAccessMember[], grants: Grants): AccessChange[] {
  const deletions: AccessChange[] = [];
  const others: AccessChange[] = [];
  for (const member of members.filter(isUnsaved)) {
    const { userId = "" } = member;
    const grant = { ...member.toGrant(), userId };
    // Where the documents differ, saving makes them alike.
    const changedFrom = member.savedValue("applyToAll") === VARIES ? undefined : member.storedBefore();
    for (const [formId, held] of grants) {
      if (!member.delete)
        others.push(
          held.has(userId)
            ? { action: "update", formId, userId, grant, changedFrom }
            : { action: "create", formId, userId, grant },
        );
      else if (held.has(userId)) deletions.push({ action: "delete", formId, userId });
    }
  }
  return [...deletions, ...others];
}

/** What undoes a change. What others have changed of the same access since stays. */
export function takenBack({ formId, userId, grant }: AccessChange, grants: Grants): AccessChange {
  const held = grants.get(formId)?.get(userId);
  if (!held) return { action: "delete", formId, userId };
  const changedFrom = grant && changesBetween(grant, held);
  return { action: "update", formId, userId, grant: held, changedFrom };
}

/** Those whose access to a document still lasts: the ones listed before keep their places. */
export function permittedUsers(before: readonly string[], held: ReadonlyMap<string, Grant>): string[] {
  return [...new Set([...before, ...held.keys()])].filter((userId) => {
    const grant = held.get(userId);
    return grant && endOf(grant) > clock.now() && countOf(grant) > 0;
  });
}

function merge(all: readonly Grant[], documents: number) {
  // Most documents grant the same, and reading a date takes long.
  const grants = all.filter((grant, index) => index === 0 || !hasSameTerms(grant, all[index - 1]));
  const isSame = (read: (grant: Grant) => unknown) => {
    const first = read(grants[0]);
    return grants.every((grant) => read(grant) === first);
  };
  const leastBy = (read: (grant: Grant) => number) =>
    grants.reduce((least, grant) => (read(grant) < read(least) ? grant : least));
  const view = isSame((grant) => Boolean(grant.view));
  const isAlike = view && isSame((grant) => Boolean(grant.edit)) && isSame(endOf) && isSame(countOf);
  return {
    view,
    edit: grants.every((grant) => grant.edit),
    endDate: leastBy(endOf).endDate ?? null,
    endCount: leastBy(countOf).endCount ?? null,
    applyToAll: isAlike && all.length === documents ? APPLIED : VARIES,
  };
}

function hasSameTerms(a: Grant, b: Grant): boolean {
  return a.view === b.view && a.edit === b.edit && a.endDate === b.endDate && a.endCount === b.endCount;
}

function endOf({ endDate }: Grant): number {
  return endDate ? Date.parse(endDate) : Number.POSITIVE_INFINITY;
}

function countOf({ endCount }: Grant): number {
  return endCount ?? Number.POSITIVE_INFINITY;
}
