import { removeKeyIndices } from "../text/strings";
import { RowSet } from "./RowSet";
import { outerRow } from "./rowsOfKeys";

/** Knows which formulas, rules or texts a changed data key touches, without looking through them. */
export class NameIndex<User> {
  readonly #users = new Map<string, Set<User>>();

  /** @param movesWithRow whether a user's result stays right when its row gets another position */
  constructor(readonly movesWithRow: (user: User) => boolean = () => false) {}

  get isEmpty(): boolean {
    return this.#users.size === 0;
  }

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

  /** Adds who reads something of the key to those that are touched already, with the rows that it concerns. */
  touch(changedKey: string, touched: Map<User, RowSet>): void {
    const name = removeKeyIndices(changedKey);
    for (const user of this.#users.get(name) ?? []) this.#addRows(rowsFor(touched, user), user, changedKey);
    // A name with a row of its own is read in all rows.
    if (name !== changedKey)
      for (const user of this.#users.get(changedKey) ?? []) rowsFor(touched, user).addFrom(0);
  }

  #addRows(rows: RowSet, user: User, changedKey: string): void {
    const row = outerRow(changedKey);
    if (row !== undefined && isOuterRow(changedKey) && !this.movesWithRow(user)) rows.addFrom(row);
    else rows.add(row);
  }
}

/** The rows that are noted for somebody, to add others. */
export function rowsFor<User>(touched: Map<User, RowSet>, user: User): RowSet {
  const known = touched.get(user);
  if (known) return known;
  const rows = new RowSet();
  touched.set(user, rows);
  return rows;
}

/** Such a row has come, gone or moved, and those behind it have other places now. */
function isOuterRow(key: string): boolean {
  return key.endsWith(".") && key.split(".").length === 3;
}

/** The name itself, the keys that it is a sub-key of, and the rows that it lies in. */
export function* keysThatTouch(name: string): Generator<string> {
  yield name;
  for (let end = 0; end < name.length; end += 1) {
    if (name[end] === "-") yield name.slice(0, end);
    if (name[end] === ".") yield name.slice(0, end + 1);
  }
}
