import { LocalStorage } from "../../base/records/LocalStorage";
import { loaded } from "../../base/records/records";
import { CurrentUser } from "./CurrentUser";

const storage = new LocalStorage<CurrentUser>("User");
const ID = 1;

/** The one user that the device remembers, also after signing out. */
export const storedUser = {
  /** Read anew each time: another tab may have signed in or out. */
  get(): CurrentUser | undefined {
    const data = storage.find(String(ID));
    return data && loaded(CurrentUser, data);
  },

  /** Replaces the whole record: what the data lacks takes its default. */
  replace(data: Readonly<Record<string, unknown>>): void {
    storage.write(loaded(CurrentUser, { ...data, id: ID }));
  },

  change(changes: Readonly<Record<string, unknown>>): void {
    const user = storedUser.get();
    if (user) storedUser.replace({ ...user.toStored(), ...changes });
  },

  /** Calls back whenever another tab has written the user. */
  followOtherTabs(written: (now: CurrentUser, before: CurrentUser) => void): void {
    storage.followOtherTabs((now, before = {}) =>
      written(loaded(CurrentUser, now), loaded(CurrentUser, before)),
    );
  },
};
