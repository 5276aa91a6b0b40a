import { computed } from "mobx";
import { memberKey, type Profile } from "./records/directory";
import type { StoredTask } from "./records/Task";
import { selectCurrentUser, selectProfiles, selectProfilesByMemberKey } from "./store/selectors";
import { store } from "./store/store";
import { translate } from "./translations/useTranslate";

const byName = new Intl.Collator().compare;

const sorted = computed(() => [...selectProfiles(store)].sort((a, b) => byName(a.name, b.name)));

const own = computed(() => {
  const { tenantId } = selectCurrentUser(store) ?? {};
  return sorted.get().filter((user) => user.userId && !user.del && user.tenantId === tenantId);
});

/** Those whom the pickers of people offer: the users of the own company, by name. */
export function ownUsers(): readonly Profile[] {
  return own.get();
}

export function partners(): readonly Profile[] {
  return sorted.get().filter(({ userId }) => !userId);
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
