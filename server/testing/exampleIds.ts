/*
 * Reads stored items straight from the database file and makes up values that fit a route's
 * schema. storedRows gives the rows in which idsCalled looks up the ids that a member's name
 * stands for. valueFor builds a value from a Shape recursively and asks its callback for ids, so
 * its caller decides where they come from.
 */
import { join } from "node:path";
import Sqlite from "libsql";

/** A row of the server's database. */
export interface StoredRow {
  table: string;
  id: string;
  /** JSON. */
  item: string;
}

/** All items, with their long members. */
export function storedRows(dataFolder: string): StoredRow[] {
  const database = new Sqlite(join(dataFolder, "vexo.db"));
  // Tables are recognised by the text that created them: one counts only if "item TEXT" occurs in
  // it.
  const tables = database.prepare("SELECT name FROM sqlite_schema WHERE sql LIKE '%item TEXT%'").all() as {
    name: string;
  }[];
  const rowsOf = (name: string) =>
    database.prepare(`SELECT '${name}' AS "table", id, item FROM "${name}"`).all() as StoredRow[];
  const rows = tables.flatMap(({ name }) => (name === "longMembers" ? [] : rowsOf(name)));
  // The id of such a row is a JSON array of table, owner's id and member name. The value goes back
  // into the owner's item, so the owner must be among the rows.
  for (const { id, item: value } of rowsOf("longMembers")) {
    const [table, owner, name] = JSON.parse(id);
    const row = rows.find((each) => each.table === table && each.id === owner)!;
    row.item = JSON.stringify({ ...JSON.parse(row.item), [name]: JSON.parse(value) });
  }
  database.close();
  return rows;
}

/** The ids among these rows that a name such as "formId", "formIds" or "existingTenantId" stands for. */
export function idsCalled(name: string, rows: readonly StoredRow[]): string[] {
  // "existingClientId" becomes "existingtenantid", which ends with "tenantid" and so matches a
  // member tenantId.
  const wanted = name
    .toLowerCase()
    .replace(/s$/, "")
    .replace(/(client|partner)id$/, "tenantid");
  // The member must hold the row's own id; a reference to another row doesn't count.
  const isMeant = ([member, value]: [string, unknown], id: string) =>
    value === id && member !== "id" && wanted.endsWith(member.toLowerCase());
  return rows
    .filter(
      ({ table, id, item }) =>
        wanted === `${table.toLowerCase().replace(/s$/, "")}id` ||
        Object.entries(JSON.parse(item)).some((member) => isMeant(member, id)),
    )
    .map(({ id }) => id);
}

/** What a route's schema says of a value. */
export interface Shape {
  type?: string;
  enum?: unknown[];
  const?: unknown;
  anyOf?: Shape[];
  items?: Shape;
  pattern?: string;
  maxLength?: number;
  maxItems?: number;
  required?: string[];
  properties?: Record<string, Shape>;
}

/** A value that fits a schema: what it must have, and if wanted every member that names an id. */
export function valueFor(
  shape: Shape,
  name: string,
  idCalled: (name: string) => string | undefined,
  withIds: boolean,
): unknown {
  const { type, items = {}, properties = {}, required = [], anyOf } = shape;
  const fitting = (each: Shape, member: string) => valueFor(each, member, idCalled, withIds);
  // Only the first alternative is tried, and likewise the first value of an enum below.
  if (anyOf) return fitting(anyOf[0], name);
  if (shape.enum || "const" in shape) return shape.enum?.[0] ?? shape.const;
  if (type === "array") return [fitting(items, name)];
  if (type === "boolean") return true;
  if (type === "number" || type === "integer") return 1;
  if (type === "string" && /^(to|b?cc)$/.test(name)) return "ann@vexo.example";
  if (type === "string") return idCalled(name) ?? "2026-01-01T00:00:00Z";
  // Looks into arrays and nested objects, so an optional member is kept when an id is named
  // anywhere beneath it.
  const namesId = (each: Shape, member: string): boolean =>
    each.items
      ? namesId(each.items, member)
      : Boolean(idCalled(member)) ||
        Object.entries(each.properties ?? {}).some(([below, one]) => namesId(one, below));
  const members = Object.entries(properties).filter(
    ([member, each]) => required.includes(member) || (withIds && namesId(each, member)),
  );
  return Object.fromEntries(members.map(([member, each]) => [member, fitting(each, member)]));
}
