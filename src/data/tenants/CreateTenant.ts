import { present } from "../../base/records/checks";
import { flag, list, number, text } from "../../base/records/fields";
import { record } from "../../base/records/record";

const required = { checks: [present()] };
const trimmed = { write: (typed: string | undefined) => typed?.trim() ?? "" };

/** A user that the new company starts with. */
interface FirstUser {
  email: string;
  name: string;
  /** What the user may administrate. */
  roles: string[];
  /** Roles that come with the shared templates. */
  originTemplatesRoleIds: string[];
}

/** Asks for a new company, or for the collaboration with one that exists. */
export class CreateTenant extends record(
  {
    /** The company that exists. */
    existingTenantId: text(),
    existingTenantName: text(),
    name: text(undefined, { ...required, ...trimmed }),
    shortName: text(undefined, { ...required, ...trimmed }),
    /** The number that it has in the user's own systems. */
    codeName: text(undefined, trimmed),
    address: text(undefined, trimmed),
    country: text(undefined, required),
    phone: text(undefined, trimmed),
    category: text(undefined, required),
    tier: number(),
    users: list<FirstUser>(),
    /** The templates that the company gets. */
    originTemplateIds: list<string>(),
    /** The document that the invitation came from. */
    originFormId: text(),
    /** Go on, although similar companies exist. */
    ignoreSimilarTenants: flag(),
  },
  { undeclared: "keep" },
) {}
