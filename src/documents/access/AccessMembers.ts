/*
 * Derives from the rows what the window needs: whether anything is unsaved, whether everybody has
 * access, and who can still be added. The rows are filled once from the grants; later edits change
 * only the rows, and steps that touch many of them run in one batch. The summaries go through
 * withUser, so the empty row doesn't count.
 */
import { computed } from "mobx";
import { Collection } from "../../base/records/Collection";
import type { FormIO } from "../../data/remoteForms/FormIO";
import { Roles } from "../../data/roles/Roles";
import { FormAccessMember } from "../../data/sharing/FormAccessMember";
import type { UserProfile } from "../../data/users/UserProfile";
import { UserProfiles } from "../../data/users/UserProfiles";
import { APPLIED, type Grants, isUnsaved, mergeGrants, REVOKED, withAccess } from "./grants";

/** The rows of the access manager: those with access, then those being added, and an empty one for the next. */
export class AccessMembers extends Collection<FormAccessMember> {
  constructor(readonly forms: readonly FormIO[]) {
    // False sorts before true: a stored row gives false, false, an added one false, true, and the
    // empty one starts with true.
    super(FormAccessMember, {
      sort: [{ by: ({ userId }) => !userId }, { by: ({ isNew }) => isNew }, { by: describeMember }],
    });
  }

  @computed get withUser(): readonly FormAccessMember[] {
    return this.records.filter(({ userId }) => userId);
  }

  @computed get isModified(): boolean {
    return this.withUser.some(isUnsaved);
  }

  /** Whether all are let in to all documents or nobody to any; nothing in between. */
  @computed get areAllGranted(): boolean | undefined {
    // With no users this is true as well, so an empty list reads as "nobody" and not as mixed.
    if (this.withUser.every(({ applyToAll }) => applyToAll === REVOKED)) return false;
    return this.withUser.every(({ applyToAll }) => applyToAll === APPLIED) || undefined;
  }

  show(grants: Grants): void {
    this.batch(() => {
      this.loadData(mergeGrants(grants));
      this.ensureNewRow();
    });
  }

  ensureNewRow(): void {
    // Repeated calls add no second empty row, and a list without rows gets its first.
    if (this.records.every(({ userId }) => userId)) this.add(new FormAccessMember());
  }

  /** Who can be chosen for a new row: those without one whose rights reach these documents. */
  eligibleFor(member: FormAccessMember): UserProfile[] {
    // The row's own user stays eligible, or its current choice would be missing from the list.
    const listed = new Set(this.withUser.filter((other) => other !== member).map(({ userId }) => userId));
    // A role limited to templates counts only if it covers each selected document: one for
    // template A is no use when A and B are selected.
    const roles = Roles.records.filter(
      ({ view, edit, templateIds }) =>
        (view || edit) &&
        (!templateIds.length || this.forms.every(({ templateId = "" }) => templateIds.includes(templateId))),
    );
    return UserProfiles.records.filter(
      ({ userId, canView, canEdit, userRoleIds }) =>
        !listed.has(userId) &&
        (canView || canEdit || roles.some(({ roleId = "" }) => userRoleIds.includes(roleId))),
    );
  }

  setAll(isGranted: boolean): void {
    this.batch(() => {
      // Added rows have nothing on the server to revoke, so they simply go. The empty row is not
      // in withUser and stays.
      if (!isGranted) this.remove(this.withUser.filter(({ isNew }) => isNew));
      for (const member of this.records) if (!member.isNew) member.set(withAccess(isGranted));
    });
  }

  revert(members = this.withUser): void {
    this.batch(() => {
      // Stored rows return to their saved values; added ones have none and are removed.
      for (const member of members) if (!member.isNew) member.reject();
      this.remove(members.filter(({ isNew }) => isNew));
    });
  }
}

export function describeMember({ userId }: { userId?: string }): string | undefined {
  // The bare id stands in when no profile is found.
  return UserProfiles.find(userId)?.description ?? userId;
}
