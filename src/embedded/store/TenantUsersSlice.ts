/*
 * Holds the profiles twice: as the list that came, and by member key for quick lookups. Both are
 * replaced in one update, so they can't drift apart.
 */
import { computed } from "mobx";
import { memberKey, type Profile } from "../records/directory";
import { type Dictionary, keyedBy } from "./dictionaries";
import { Slice } from "./Slice";

interface TenantUsersState {
  profiles: readonly Profile[];
  /** By member key. */
  profilesDict: Dictionary<Profile>;
  isProfilesCollectionLoaded: boolean;
}

export class TenantUsersSlice extends Slice<TenantUsersState> {
  constructor() {
    super({ profiles: [], profilesDict: {}, isProfilesCollectionLoaded: false });
  }

  @computed get list(): readonly Profile[] {
    return this.state.profiles;
  }

  setProfiles(profiles: readonly Profile[]): void {
    // Where two profiles share a key, the list keeps both, but the dictionary only the later one.
    this.update({ profiles, profilesDict: keyedBy(profiles, memberKey), isProfilesCollectionLoaded: true });
  }

  setIsProfilesCollectionLoaded(isProfilesCollectionLoaded: boolean): void {
    this.update({ isProfilesCollectionLoaded });
  }
}
