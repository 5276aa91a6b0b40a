import { LocalStorage } from "../../base/records/LocalStorage";
import { loaded } from "../../base/records/records";
import { memoize } from "../../base/values/memoize";
import { CurrentUser } from "./CurrentUser";

const storage = new LocalStorage<CurrentUser>("User");
const ID = 1;

/** Reading it takes its time, and each request asks several times who the user is. */
const userOf = memoize((_text) => {
  const data = storage.find(String(ID));
  return data ? loaded(CurrentUser, data) : null;
}, 1);

/** The one user that the device remembers, also after signing out. */
export const storedUser = {
  /** Looked up each time: another tab may have signed in or out. Nobody may change what is returned. */
  get(): CurrentUser | undefined {
    return userOf(storage.textFor(String(ID))) ?? undefined;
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
