import type { Database } from "./Database.ts";
import { FilteredRows } from "./FilteredRows.ts";
import { readStore } from "./openStore.ts";
import type { Sql, SqlValue } from "./sql.ts";

let rows: FilteredRows | undefined;

/** A reader's thread has one database, and one memory of it. */
export function filteredRowsOf(database: Database): FilteredRows {
  rows ??= new FilteredRows(database);
  return rows;
}

/** Runs in a reader's thread: the one value of a query that depends on the conditions of roles. */
export function answer(database: Database, query: Pick<Sql, "text" | "values">): SqlValue | undefined {
  return database.first(filteredRowsOf(database).settle(query, readStore(database)));
}
