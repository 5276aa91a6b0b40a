/*
 * Feeds tab-separated text through the real table reader into the import check, and compares the
 * resulting organizations or the message. Each test starts from one valid row and changes only the
 * cells it is about. The last test also sends a result through the reader of invitation links,
 * which ties the two formats together.
 */
import { expect, test } from "vitest";
import { readTabSeparated } from "../../base/text/readTabSeparated";
import { readInvitation } from "./invitationLink";
import { type ImportSettings, validateTenantList } from "./validateTenantList";

/**
 * The order of these members is the order of the table's columns, because row joins the values as
 * they stand. The optional thirteenth column, the template matches, is appended by the tests that
 * need it.
 */
const good = {
  name: "Acme",
  shortName: "ACME",
  code: "",
  address: "Main Street",
  country: "germany",
  phone: "",
  category: "SUPPLIER",
  tier: "2nd",
  templates: "a",
  email: "ann@acme.example",
  user: "Ann",
  roles: "Admin, Checker,",
};
/**
 * An overridden cell keeps its place, since spreading over an existing key doesn't move it.
 */
const row = (cells: Partial<typeof good> = {}) => Object.values({ ...good, ...cells }).join("\t");

/**
 * Template "a" is for suppliers only and "b" for factories too, while the role "Private" isn't
 * shared with partners. The existing partner has markup in its name, to show that messages escape
 * it.
 */
function validate(rows: string[], settings: Partial<ImportSettings> = {}) {
  return validateTenantList({
    values: readTabSeparated(rows.join("\r\n")),
    requireComplete: true,
    tenantData: [{ name: "Lotus <b>" }],
    templateData: [
      { templateId: "a", syncSettings: [{ categories: ["supplier"] }] },
      { templateId: "b", syncSettings: [{ categories: ["supplier", "factory"] }] },
    ],
    roleData: [
      { roleId: "r1", name: "Checker", templateIds: ["a"], syncInject: true },
      { roleId: "r2", name: "Private", templateIds: ["a"], syncInject: false },
    ],
    originTenantId: "own",
    ...settings,
  });
}

test("further rows add users, roles come by name or id, and a quoted cell may hold a line break", () => {
  const first = `${row({ address: '"Main Street\n1"' })}\tX,Y`;
  // The spaces around the short name are trimmed before it is compared with the first row's, so
  // this row counts as the same organization.
  const second = row({ shortName: " ACME ", email: "bo@acme.example", user: "Bo", roles: "r1" });
  expect(validate([first, second]).validatedTenants).toEqual([
    {
      name: "Acme",
      shortName: "ACME",
      address: "Main Street\n1",
      country: "GERMANY",
      category: "supplier",
      tier: 2,
      originTemplateIds: ["a"],
      users: [
        { email: "ann@acme.example", name: "Ann", roles: ["Admin"], originTemplatesRoleIds: ["r1"] },
        { email: "bo@acme.example", name: "Bo", roles: [], originTemplatesRoleIds: ["r1"] },
      ],
      defaultTemplateMatches: ["X", "Y"],
      originTenantId: "own",
    },
  ]);
});

/**
 * With all three user cells blank, the organization is read as having no users, and later rows of
 * the same name are passed over, even one of two cells.
 */
const nobody = { email: "", user: "", roles: "" };

// Records are numbered by pasted row, from 1. With "B" in row 1 and Acme in rows 2 and 3, the
// missing name of Acme's second user is reported as #3, but an unknown role as #2, where Acme
// begins.
test.each([
  [[row({ name: "", country: "" })], "#1 </b> : Organization name is required.<br>"],
  [[row({ name: "Lotus <b>", shortName: "" })], 'Partner "Lotus &lt;b&gt;" exists already.<br>'],
  [[row({ address: "", country: "" })], "Address is required"],
  [[row({ tier: "", country: "Atlantis" })], "Tier is required"],
  [[row({ country: "aland islands" })], "Country doesnt exist"],
  [[row({ category: "Suppliers" })], "Category doesnt exist"],
  [[row({ tier: "first" })], "Tier doesnt exist"],
  [[row({ templates: "" })], "Template Ids required"],
  [
    [row({ category: "service provider" })],
    'No templates found for tenant "Acme" and partner category "service"',
  ],
  [[row({ templates: "a, b" })], "Not all templates found"],
  [[row(nobody), "Acme\tACME", row()], "At least one user required"],
  [[row({ roles: "" })], "At least one admin required"],
  [[row({ email: "ann" })], "Please input a valid email address"],
  [[row({ name: "B" }), row(), row({ user: "" })], "#3 </b> : User Name is required"],
  [[row({ name: "B" }), row(), row({ roles: "Private" })], "#2 </b> : User role not found"],
  [
    [row({ name: "B", tier: "6" }), row({ shortName: "" })],
    "valid Tier. <br>  <b> Record #2 </b> : Short name",
  ],
  [[row(), row({ shortName: "Acme" })], 'different shortnames - "ACME", "Acme"'],
  [[row(), "", row()], "<br><br>Error while creating users for excel record # 2.<br>"],
])("%j is refused: %s", (rows, message) => {
  expect(validate(rows)).toEqual({
    isSuccess: false,
    errorMsg: expect.stringContaining(message),
    validatedTenants: [],
  });
});

test("locked templates are left out with their roles, and locked users aren't checked", () => {
  // Without templates only the fixed role "Admin" is left, so "Checker" can't be found.
  expect(validate([row()], { lockTemplates: true }).errorMsg).toContain("User role not found");
  const [tenant] = validate([row({ email: "ann" })], {
    lockTemplates: true,
    lockUsers: true,
  }).validatedTenants;
  // The roles stay as they were typed: with locked users they are neither looked up nor split.
  expect(tenant).toMatchObject({
    originTemplateIds: [],
    users: [{ email: "ann", roles: ["Admin", "Checker"] }],
  });
});

test("a link gives back what the import wrote, and nothing else", () => {
  // The thirteenth cell is needed for equality: without it the import leaves the matches
  // undefined, while the link reader returns an empty list.
  const [tenant] = validate([`${row()}\tX`]).validatedTenants;
  expect(readInvitation({ ...tenant, ignoreSimilarTenants: true, existingTenantId: "x" })).toEqual(tenant);
  // Members of the wrong type come back undefined, which toEqual takes for missing. The null user
  // becomes an object without members, hence the empty texts.
  expect(readInvitation({ name: 1, phone: {}, users: [null], originTemplateIds: 1 })).toEqual({
    originTemplateIds: [],
    defaultTemplateMatches: [],
    users: [{ email: "", name: "", roles: [], originTemplatesRoleIds: [] }],
  });
});
