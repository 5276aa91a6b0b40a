import { removeKeyIndices } from "../../base/strings";

/** Knows which formulas, rules or texts a changed data key touches, without looking through them. */
export class NameIndex<User> {
  readonly #users = new Map<string, Set<User>>();

  /** Notes that the user reads the name. */
  add(name: string, user: User): void {
    for (const key of keysThatTouch(name)) {
      const users = this.#users.get(key);
      if (users) users.add(user);
      else this.#users.set(key, new Set([user]));
    }
  }

  /** Who reads something of the key. A key that ends with a dot stands for all that lies under it. */
  touchedBy(changedKey: string): Set<User> {
    const users = new Set(this.#users.get(changedKey));
    for (const user of this.#users.get(removeKeyIndices(changedKey)) ?? []) users.add(user);
    return users;
  }
}

/** The name itself, the keys that it is a sub-key of, and the rows that it lies in. */
function* keysThatTouch(name: string): Generator<string> {
  yield name;
  for (let end = 0; end < name.length; end += 1) {
    if (name[end] === "-") yield name.slice(0, end);
    if (name[end] === ".") yield name.slice(0, end + 1);
  }
}
