import { Data } from "../../base/reference/Data";
import type { DataViewColumn, DataViewFilter } from "../../data/dataViews/DataViewInfo";
import { Lists } from "../../data/lists/Lists";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import type { FilterKind, FilterOperator } from "../../ui/grid/filters/FilterKind";
import { filterKinds, numberFilter } from "../../ui/grid/filters/filterKinds";

const standardKinds = ["string", "number", "date", "boolean"] as const;

/** The filter that a column asks for, or else the one of its field's type. */
export function columnFilter(
  column: DataViewColumn,
  fieldType: string,
  isTql: boolean,
): ColumnSettings["filter"] {
  const filter: DataViewFilter =
    typeof column.filter === "string" ? { type: column.filter } : { ...column.filter };
  const { type = fieldType } = filter;
  if (type !== "list") {
    const kind = standardKinds.find((each) => each === type);
    if (!kind || isTql) return kind ?? false;
    return forAnyValue(kind === "number" ? numberFilter(column.format) : filterKinds[kind]);
  }

  const among = filterKinds.list.in;
  const options = optionsOf(filter)?.map((v) => ({ v, t: String(v) }));
  if (options) return { in: { ...among, settings: () => among.settings?.(() => options) ?? {} } };
  // The values of the rows are offered then, and a single page doesn't know them all.
  return !isTql && { in: among };
}

export function filtersByUserList({ filter }: DataViewColumn): boolean {
  return typeof filter === "object" && filter?.list?.type === "user";
}

/** A cell of several values passes when one of them does, as on the server. */
function forAnyValue(kind: FilterKind): FilterKind {
  const widen = (operator: FilterOperator): FilterOperator => ({
    ...operator,
    accepts: (held, ...rest) =>
      Array.isArray(held)
        ? held.some((value) => operator.accepts(value, ...rest))
        : operator.accepts(held, ...rest),
  });
  return Object.fromEntries(Object.entries(kind).map(([name, operator]) => [name, widen(operator)]));
}

function optionsOf({ list, options }: DataViewFilter): readonly unknown[] | undefined {
  if (!list) return Array.isArray(options) ? options : undefined;
  const { type, id = "", valueField = "t" } = list;
  if (type === "user") return Lists.findBy("listId", id)?.items.flatMap((item) => item[valueField] ?? []);
  const table: unknown = type === "default" && Reflect.get(Data, id);
  return Array.isArray(table) ? table.map(({ t }) => t) : undefined;
}
