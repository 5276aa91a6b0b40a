import { clock } from "../dates/clock";
import { formatDate } from "../dates/formatDate";
import { STORED_TIME } from "../dates/readTime";
import { clockTime } from "../dates/timeZone";
import { nanoId, simpleId } from "../values/ids";
import { controlType } from "./controlTypes";
import type { PageComponent } from "./PageComponent";
import { componentsByKey } from "./walkPages";

export interface UserDetails {
  userId?: string;
  name?: string;
  email?: string;
}

/** Who begins a document, and from what. */
export interface Beginning {
  user?: UserDetails;
  /** What the user's company calls the one whose template it is. */
  company?: { codeName?: unknown; shortName?: unknown } | null;
  parentIds: readonly string[];
}

/**
 * What a field of a new document is filled with by itself, as its template wants it.
 * @param type what the field stores, as the schema names it
 */
export function valueFilledIn(
  kind: unknown,
  type: string | undefined,
  { user, company, parentIds }: Beginning,
): unknown {
  switch (kind) {
    case "date":
      if (type === "date" || type === "time")
        return formatDate(clockTime(clock.now()), type === "date" ? "Y-m-d" : STORED_TIME);
      return new Date(clock.now()).toISOString();
    case "accountcodename":
      return company?.codeName;
    case "accountshortname":
      return company?.shortName;
    case "copyindex":
      return String(parentIds.length + 1);
    case "simpleid":
      return simpleId();
    case "nanoid":
      return nanoId();
    default:
      return user && detailOf(user, kind);
  }
}

/** Whether that says who fills a document in, or when. */
export function tellsWhoOrWhen(kind: unknown): boolean {
  return kind === "date" || detailOf({ userId: "", name: "", email: "" }, kind) !== undefined;
}

/** The data keys of the fields that fill themselves in: what is copied into a document leaves it its own. */
export function keysFilledIn({ pages = [] }: { readonly pages?: readonly PageComponent[] }): Set<string> {
  return new Set(componentsByKey(pages, fillsItselfIn).keys());
}

/** The columns of tables don't. */
export function fillsItselfIn({ xtype, autofill }: PageComponent): boolean {
  return Boolean(autofill && controlType(xtype).isFormField);
}

/** What templates fill in of a user by themselves; nothing for all else that they fill in. */
export function detailOf({ userId, name, email }: UserDetails, kind: unknown): string | undefined {
  switch (kind) {
    case "userid":
      return userId;
    case "user":
      return `${name} <${email}>`;
    case "email":
      return email;
    case "userrealname":
      return name;
    default:
      return undefined;
  }
}
