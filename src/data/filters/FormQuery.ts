import { derived, flag, int, list, number, text, value } from "../../base/records/fields";
import { type RecordClass, record } from "../../base/records/record";
import { records } from "../../base/records/records";
import { Request } from "../../core/requests/Request";

/** A query that the user saved under a name. Members that are not declared here are kept and sent back. */
export class FormQuery extends record(
  {
    queryId: text(undefined, { readOnly: true }),
    type: value<unknown>(),
    /** Position among the user's filters, from 0. */
    index: int(),
    /** The icon's code point as four hexadecimal digits. */
    icon: text(),
    name: text(),
    /** How many documents match; nothing when that isn't known. */
    count: value<number | null>(undefined, { readOnly: true }),
    years: value<unknown>(),
    months: value<unknown>(),
    days: value<unknown>(),
    start: value<string | null>(),
    end: value<string | null>(),
    /** Where `start` and `end` are midnight. */
    timeZone: text(),
    search: text(),
    fieldValues: list<string>(),
    form: list<string>(),
    template: list<string>(),
    owner: list<string>(),
    sync: list<string>(),
    tag: list<string>(),
    ntag: list<string>(),
    formgroup: list<string>(),
    skip: number(),
    limit: value<number | null>(),
    locked: flag(),
    key: list(),
    nkey: list(),
    /** Filters below this one. */
    children: records((): RecordClass => FormQuery),
    leaf: derived(({ children }: { children: unknown[] }) => !children.length),
  },
  { id: "queryId", undeclared: "keep", update: "all" },
) {
  /** Moves a saved filter to another position; the server counts the others anew. */
  static async reorder(queryId: string, newIndex: number): Promise<void> {
    await Request.send("GET", {
      url: `userfilter/${encodeURIComponent(queryId)}/move/`,
      params: { newIndex },
    });
  }
}
