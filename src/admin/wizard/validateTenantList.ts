/*
 * Turns pasted rows into organizations ready for invitation links, or into one message in markup.
 * Rows are first grouped by name into entries, then each entry runs through ordered checks, and
 * only when no entry fails are categories and roles replaced by their stored values. Until that
 * last step the category is the lower-case text from the table, and look-ups by category expect it
 * so. The settings and the prepared look-ups travel together as the context.
 */
import { Data } from "../../base/reference/Data";
import { html } from "../../base/text/html";
import { regex } from "../../base/text/strings";
import { isOffered, type OfferedRole, type OfferedTemplate, rolesFor, splitRoles, tiers } from "./choices";
import type { InvitedUser, TenantData } from "./invitationLink";

export interface ImportSettings {
  /** The pasted rows. */
  values: readonly (readonly string[])[];
  /**
   * Without it, an organization may come without an address.
   */
  requireComplete?: boolean;
  /**
   * Skips the template checks, empties the template ids in the result and leaves only the fixed
   * roles to choose from.
   */
  lockTemplates?: boolean;
  /**
   * Skips the checks of users and their roles, and passes the users on as they were read.
   */
  lockUsers?: boolean;
  /** The organizations that exist already. */
  tenantData: readonly { name?: string }[];
  templateData: readonly OfferedTemplate[];
  /**
   * Only roles that are shared through one of the organization's own templates can be given to its
   * users.
   */
  roleData: readonly OfferedRole[];
  originTenantId?: string;
}

export interface ImportResult {
  isSuccess: boolean;
  /** Markup. */
  errorMsg: string;
  validatedTenants: TenantData[];
}

/** An organization, and the number of its first row. */
interface Entry {
  tenant: TenantData;
  /**
   * Counted from 1 over all pasted rows, not over organizations.
   */
  number: number;
}

interface Context extends ImportSettings {
  /**
   * Compared exactly, so a name in other letter case counts as new.
   */
  existingNames: ReadonlySet<string | undefined>;
  /**
   * Takes the lower-case text of a category, not its stored value. An unknown one gives an empty
   * set.
   */
  offeredIds(category: string | undefined): ReadonlySet<string | undefined>;
}

/** Returns what is wrong, as markup. */
type Check = (tenant: TenantData, context: Context) => string | false | undefined;

/**
 * The columns up to the roles must be there, though they may be empty; the thirteenth may be
 * missing. readUser relies on this when it splits the roles.
 */
const LEAST_CELLS = 12;
/**
 * The country cell is put in upper case before it is looked up here. Undefined is admitted to the
 * type so that a missing cell can be looked up too.
 */
const countryNames = new Set<string | undefined>(Data.countries.map(({ t }) => t));
const categoryValues = new Map<string | undefined, string | undefined>(
  Data.clientCategories.map(({ t, v }) => [t.toLowerCase(), v]),
);

/** Reads organizations and their users from a table, and checks them. Either all of them pass, or none. */
export function validateTenantList(settings: ImportSettings): ImportResult {
  const entries = readEntries(settings.values);
  // A text means that reading stopped at a row, so there are no complete entries to check.
  if (typeof entries === "string") return failure([entries]);
  const context = contextOf(settings);
  // Every organization is checked, even after one has failed, so the message lists one error for
  // each that needs correcting.
  const errors = entries.flatMap((entry) => errorOf(entry, context) ?? []);
  if (errors.length) return failure(errors);
  return {
    isSuccess: true,
    errorMsg: "",
    validatedTenants: entries.map(({ tenant }) => finish(tenant, context)),
  };
}

function failure(errors: readonly string[]): ImportResult {
  // The errors are markup already. Escaping them again here would show their tags as text.
  const list = errors.join(" <br> ");
  const errorMsg = `<b>Errors while validating records </b> <br><br>${list}<br><br> Please fix the validation errors and try again`;
  return { isSuccess: false, errorMsg, validatedTenants: [] };
}

/** A row that repeats a name adds a user to that organization. Returns a message where reading can't go on. */
function readEntries(rows: ImportSettings["values"]): Entry[] | string {
  const entries: Entry[] = [];
  // Rows without a name aren't kept here, so each becomes an entry of its own and fails the check
  // for the name.
  const byName = new Map<string, TenantData>();
  for (const [index, row] of rows.entries()) {
    const cells = row.map((cell) => cell.trim());
    const [name, shortName = ""] = cells;
    const known = byName.get(name);
    // The comparison heeds letter case: "ACME" and then "Acme" under one name stops the reading.
    // An empty short name matches only another empty one.
    if (known && (known.shortName ?? "") !== shortName)
      return html`Multiple Records found with the same tenant "${name}" but different shortnames - "${known.shortName}", "${shortName}"`;
    // An organization whose first row had no user takes none from later rows. This comes before
    // the count of cells, so such a row may be short.
    if (known && !known.users) continue;
    if (cells.length < LEAST_CELLS) return `Error while creating users for excel record # ${index + 1}.`;
    // Of a repeated row only the user is read; its address, category and other cells are ignored.
    if (known) known.users?.push(readUser(cells));
    else {
      const tenant = readTenant(cells);
      entries.push({ tenant, number: index + 1 });
      if (name) byName.set(name, tenant);
    }
  }
  return entries;
}

function readTenant(cells: readonly string[]): TenantData {
  // Columns count from 1. An empty cell and a missing one both become undefined, which is what the
  // checks for required values look for.
  const cell = (column: number) => cells[column - 1] || undefined;
  // The tier is read from leading digits: "2nd" gives 2, and "first" gives NaN, which matches no
  // tier later. Template ids are split at commas but not trimmed, so "a, b" looks for " b".
  return {
    name: cell(1),
    shortName: cell(2),
    codeName: cell(3),
    address: cell(4),
    country: cell(5)?.toUpperCase(),
    phone: cell(6),
    category: cell(7)?.toLowerCase(),
    tier: cell(8) ? Number.parseInt(cells[7], 10) : undefined,
    originTemplateIds: cell(9)?.split(","),
    users: cell(10) || cell(11) || cell(12) ? [readUser(cells)] : undefined,
    defaultTemplateMatches: cell(13)?.split(","),
  };
}

function readUser(cells: readonly string[]): InvitedUser {
  // Columns 10 to 12. Empty parts of the roles are dropped: "Admin, Checker," gives two roles.
  const [email, name, roles] = cells.slice(9);
  return {
    email,
    name,
    roles: roles
      .split(",")
      .map((role) => role.trim())
      .filter(Boolean),
  };
}

/** What is looked up for every organization is prepared once. */
function contextOf(settings: ImportSettings): Context {
  // Keyed by the text as the table has it, while isOffered is asked with the stored value. The
  // templates are filtered once for each category, however many rows there are.
  const offered = new Map(
    [...categoryValues].map(([text, value]) => {
      const templates = settings.templateData.filter((template) => isOffered(template, value));
      return [text, new Set(templates.map(({ templateId }) => templateId))];
    }),
  );
  return {
    ...settings,
    existingNames: new Set(settings.tenantData.map(({ name }) => name)),
    offeredIds: (category) => offered.get(category) ?? new Set(),
  };
}

/**
 * The html tag escapes what is put in, so a name with "<b>" in it shows as text in the message.
 */
const required = (what: string, name?: string) => html`${what} is required for tenant "${name}".`;
const unknown = (what: string, name: string | undefined, kind: string) =>
  html`${what} doesnt exist for tenant "${name}". Please input a valid ${kind}.`;
/**
 * Names the stored value: "service provider" in the table appears as "service".
 */
const withCategory = (what: string, { name, category }: TenantData) =>
  html`${what} for tenant "${name}" and partner category "${categoryValues.get(category)}".`;

/** In the order in which they run. */
const detailChecks: Check[] = [
  ({ name }) => !name && "Organization name is required.",
  ({ name }, { existingNames }) => existingNames.has(name) && html`Partner "${name}" exists already.`,
  ({ name, shortName }) => !shortName && required("Short name", name),
  ({ name, address }, { requireComplete }) => requireComplete && !address && required("Address", name),
  ({ name, country }) => !country && required("Country", name),
  ({ name, category }) => !category && required("Category", name),
  ({ name, tier }, { requireComplete }) => requireComplete && tier === undefined && required("Tier", name),
  ({ name, country }) => !countryNames.has(country) && unknown("Country", name, "country"),
  ({ name, category }) => !categoryValues.has(category) && unknown("Category", name, "category"),
  ({ name, tier }) => !tiers.some(({ v }) => v === tier) && unknown("Tier", name, "Tier"),
];

/**
 * These run after the detail checks, so the category is known to exist by then, and an empty set
 * means that no template is offered for it.
 */
const templateChecks: Check[] = [
  ({ name, originTemplateIds }) => !originTemplateIds && html`Template Ids required for tenant "${name}".`,
  (tenant, { offeredIds }) => !offeredIds(tenant.category).size && withCategory("No templates found", tenant),
  (tenant, { offeredIds }) =>
    tenant.originTemplateIds?.some((id) => !offeredIds(tenant.category).has(id)) &&
    withCategory("Not all templates found", tenant),
];

const usersChecks: Check[] = [
  ({ name, users }) => !users && html`At least one user required for tenant "${name}".`,
  ({ name, users }) =>
    !users?.some(({ roles }) => roles.length) && html`At least one admin required for tenant "${name}".`,
];

/**
 * The first problem found is reported, so an empty address is called missing and not malformed.
 */
const userChecks: [fails: (user: InvitedUser) => boolean, problem: string][] = [
  [({ email }) => !email, "User Email is required"],
  [({ email }) => !regex.email.test(email), "Please input a valid email address"],
  [({ name }) => !name, "User Name is required"],
  [({ roles }) => !roles.length, "User Role is required"],
];

/** The first failure of an organization is its only one. */
function errorOf({ tenant, number }: Entry, context: Context): string | undefined {
  const { lockTemplates, lockUsers } = context;
  // The order matters, because the first message ends the checks: a missing country is reported as
  // required and never reaches the look-up.
  for (const check of [
    ...detailChecks,
    ...(lockTemplates ? [] : templateChecks),
    ...(lockUsers ? [] : usersChecks),
  ]) {
    const message = check(tenant, context);
    if (message) return numbered(number, message);
  }
  if (lockUsers) return undefined;

  const roleIdOf = roleReader(tenant, context);
  // The place is added to the first row's number, which gives the user's own row when the
  // organization's rows follow one another.
  for (const [place, user] of (tenant.users ?? []).entries()) {
    const about = (problem: string) => html`${problem} for tenant "${tenant.name}" , user "${user.name}".`;
    // When no check fails, the empty list leaves the problem undefined.
    const [, problem] = userChecks.find(([fails]) => fails(user)) ?? [];
    if (problem) return numbered(number + place, about(problem));
    if (!user.roles.every(roleIdOf))
      return numbered(number, about("User role not found in the existing available roles"));
  }
}

function numbered(number: number, message: string): string {
  return ` <b> Record #${number} </b> : ${message}`;
}

/** Returns a function that finds the id of an allowed role by its name or its id. */
function roleReader({ originTemplateIds = [] }: TenantData, { lockTemplates, roleData }: Context) {
  // A fixed role has its name as its id, so "Admin" is found in the same way as the others.
  const allowed = rolesFor(lockTemplates ? [] : originTemplateIds, roleData);
  // All names are tried before any id: with a role "Checker" of id "r1", both "Checker" and "r1"
  // give "r1".
  return (entry: string) =>
    (allowed.find(({ name }) => name === entry) ?? allowed.find(({ value }) => value === entry))?.value;
}

/** A valid organization as its link carries it. */
function finish(tenant: TenantData, context: Context): TenantData {
  const { lockTemplates, lockUsers, originTenantId } = context;
  const roleIdOf = roleReader(tenant, context);
  // Roles have passed the check by now, unless users are locked, and then this isn't called.
  // "Admin" and "Checker" part into the roles ["Admin"] and the template role ids ["r1"].
  const withIds = (user: InvitedUser) => ({
    ...user,
    ...splitRoles(user.roles.flatMap((role) => roleIdOf(role) ?? [])),
  });
  return {
    ...tenant,
    category: categoryValues.get(tenant.category),
    originTemplateIds: lockTemplates ? [] : tenant.originTemplateIds,
    users: lockUsers ? tenant.users : tenant.users?.map(withIds),
    originTenantId,
  };
}
