import { deviceOwner } from "../base/page/deviceOwner";
import { text } from "../base/records/fields";

/** The field that says for which account the device holds a document, template or list. */
export const heldFor = text(() => deviceOwner.current);

/** What is held for another account stays in the storage, unseen, until that account signs in again. */
export function isHeldForOwner(row: Readonly<Record<string, unknown>>): boolean {
  return !row.heldFor || row.heldFor === deviceOwner.current;
}

/** The device's id for its copy of what the server calls `serverId`: one for all tabs, another for each account. */
export function idOfCopy(serverId: string): string {
  return deviceOwner.current ? `${serverId},${deviceOwner.current}` : serverId;
}
