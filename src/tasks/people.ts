import { computed } from "mobx";
import type { Profile } from "../embedded/records/directory";
import { selectCurrentUser, selectProfiles } from "../embedded/store/selectors";
import { store } from "../embedded/store/store";

const byName = new Intl.Collator().compare;

const sorted = computed(() => [...selectProfiles(store)].sort((a, b) => byName(a.name, b.name)));

const own = computed(() => {
  const { tenantId } = selectCurrentUser(store) ?? {};
  return sorted.get().filter((profile) => profile.userId && profile.tenantId === tenantId);
});

/** Those whom the pickers of people offer: the users of the own company, by name. */
export function ownUsers(): readonly Profile[] {
  return own.get();
}

export function partners(): readonly Profile[] {
  return sorted.get().filter(({ userId }) => !userId);
}
