import { compareStructural, computed } from "mobx";
import { memberKey, type Profile } from "./records/directory";
import type { StoredTask } from "./records/Task";
import {
  selectAssignedTasks,
  selectCurrentUser,
  selectProfiles,
  selectProfilesByMemberKey,
} from "./store/selectors";
import { store } from "./store/store";
import { translate } from "./translations/useTranslate";

const byName = new Intl.Collator().compare;

const sorted = computed(() => [...selectProfiles(store)].sort((a, b) => byName(a.name, b.name)));

const own = computed(() => {
  const { tenantId } = selectCurrentUser(store) ?? {};
  return sorted.get().filter((profile) => profile.userId && profile.tenantId === tenantId);
});

const unknownAssignees = computed(
  () => {
    const known = selectProfilesByMemberKey(store);
    const assignees = selectAssignedTasks(store).flatMap(({ assignee }) => assignee ?? []);
    const unknown = assignees.filter((assignee) => !known[memberKey(assignee)]);
    return [...new Map(unknown.map((assignee) => [memberKey(assignee), assignee])).values()];
  },
  { equals: compareStructural },
);

/** Those whom the pickers of people offer: the users of the own company, by name. */
export function ownUsers(): readonly Profile[] {
  return own.get();
}

/** Those who have tasks on the timeline, or can get some: also people who have left since. */
export function plannedPeople(): readonly Profile[] {
  return [...own.get(), ...sorted.get().filter(({ userId }) => !userId), ...unknownAssignees.get()];
}

/** Who works on a task. Somebody whom nobody knows, or not any more, stands there without a name. */
export function assigneeOf(
  task: Pick<StoredTask, "assigneeUserId" | "assigneePartnerId">,
): Profile | undefined {
  if (task.assigneeUserId) return colleague(task.assigneeUserId);
  return task.assigneePartnerId ? profileOf({ tenantId: task.assigneePartnerId }) : undefined;
}

/** A user of the own company. */
export function colleague(userId: string): Profile {
  return profileOf({ tenantId: selectCurrentUser(store)?.tenantId ?? "", userId });
}

function profileOf(person: Omit<Profile, "name">): Profile {
  return (
    selectProfilesByMemberKey(store)[memberKey(person)] ?? { ...person, name: translate("people.unknown") }
  );
}
