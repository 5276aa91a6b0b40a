import { clock } from "../../base/dates/clock";
import { present } from "../../base/records/checks";
import { date, derived, flag, int, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import { autoId } from "../../base/values/ids";

/** What one user may do with the documents that are open in the access manager. */
export class FormAccessMember extends record({
  id: text(autoId, { readOnly: true }),
  userId: text(undefined, { checks: [present()] }),
  view: flag(true),
  edit: flag(false),
  /** The access is to be taken away. */
  delete: flag(false),
  /** When the access ends. */
  endDate: date(),
  /** How many more times the user may edit; any number when null. */
  endCount: value<number | null>(() => null),
  /** 1 the same for all documents, 0 they differ, -1 for none of them. */
  applyToAll: int(-1),
  notExpired: derived(
    ({ endDate, endCount }: { endDate: Date | null; endCount: number | null }) =>
      (!endDate || endDate.getTime() > clock.now()) && (endCount === null || endCount > 0),
  ),
}) {
  /** The documents differ, and saving makes them alike. */
  get isOverriding(): boolean {
    return this.applyToAll !== 0 && this.savedValue("applyToAll") === 0;
  }

  /** What the server gets for each document. */
  toGrant(): Record<string, unknown> {
    return this.toStored(["userId", "view", "edit", "delete", "endDate", "endCount"]);
  }
}
