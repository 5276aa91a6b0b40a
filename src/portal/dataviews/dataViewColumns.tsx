/*
 * Builds the settings of grid columns from those of a data view, and readers that take typed
 * values from its records. For a column, the type of its values is settled first, by the field or
 * else by the column's own kind, and that type then decides how they are read, drawn, put into
 * words and sorted. The kind is made for a single value and then wrapped, so that a cell can hold
 * several. Where the device groups the rows, a formula can sum up a group, over values that come
 * through the same readers.
 */
import { Children } from "react";
import { AppMath } from "../../base/calculation/AppMath";
import { readDate } from "../../base/dates/dates";
import { shownText } from "../../base/numbers/numberFormat";
import { capitalized } from "../../base/text/strings";
import { isEmpty } from "../../base/values/isEmpty";
import { sideBySide, textOfType } from "../../base/values/textOfType";
import type { DataViewColumn, DataViewField, GridView } from "../../data/dataViews/DataViewInfo";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { checkColumn } from "../../ui/grid/columns/kinds/checkColumn";
import { dateColumn } from "../../ui/grid/columns/kinds/dateColumn";
import { infoColumn } from "../../ui/grid/columns/kinds/infoColumn";
import { numberColumn } from "../../ui/grid/columns/kinds/numberColumn";
import { timeColumn } from "../../ui/grid/columns/kinds/timeColumn";
import { triCheckColumn } from "../../ui/grid/columns/kinds/triCheckColumn";
import { listContains } from "../../ui/grid/filters/listContains";
import { type Badge, Badges, colorOf, Thumbnail } from "./cells";
import { columnFilter } from "./columnFilter";
import type { RowRecord } from "./RowRecord";

type Settings = ColumnSettings<RowRecord>;

/** What the columns of a data view are made from. */
export interface Layout {
  gridView: GridView;
  fields: readonly DataViewField[];
  /** The server pages, sorts and filters the rows. */
  isTql: boolean;
}

/**
 * Puts "Part 9" before "Part 10", and takes "a" and "A" for equal.
 */
const natural = new Intl.Collator("en", { numeric: true, sensitivity: "base" });

/** The types of values that a column's own kind stands for. All other kinds show texts. */
const typesByKind = new Map([
  ["checkcol", "boolean"],
  ["checkcolumn", "boolean"],
  ["booleancolumn", "boolean"],
  ["datecol", "date"],
  ["datecolumn", "date"],
  ["numbercol", "number"],
  ["numbercolumn", "number"],
  ["timecol", "time"],
  ["infocol", "info"],
  ["countercol", "counter"],
  ["vexo-tricheckcolumn", "tristate"],
]);
/**
 * These types of a field win over the column's xtype: a number field in a "datecol" stays a
 * number. A field of another type, such as "string", leaves the choice to the xtype.
 */
const typesWithColumn = ["boolean", "date", "number", "file"];

const renderers = new Map<string, (text: string) => string>([
  ["uppercase", (text) => text.toUpperCase()],
  ["lowercase", (text) => text.toLowerCase()],
  ["capitalize", capitalized],
  ["trim", (text) => text.trim()],
]);

/** The first fault of a data view's grid settings, if they have one. */
export function faultOf({ columns }: GridView): string | undefined {
  if (!Array.isArray(columns)) return "Missing column configuration";
  if (columns.some((column) => !column?.dataIndex)) return "Missing dataIndex on column";
  const nested = columns.filter(({ dataIndex, inline }) => !inline && dataIndex.includes("."));
  // Only the part before the first dot counts: "items.qty" and "items.price" give one list,
  // "items.qty" and "parts.no" give two, which is a fault.
  const lists = new Set(nested.map(({ dataIndex }) => dataIndex.split(".")[0]));
  return lists.size > 1 ? "Nested values must be from the same path" : undefined;
}

/** The columns of a data view. The filter of the tags offers those of the records. */
export function dataViewColumns(layout: Layout, records: readonly RowRecord[]): Settings[] {
  const { columns = [], showTags } = layout.gridView;
  // The place makes the id, so two columns of the same field stay apart, as "column-0" and
  // "column-2".
  const own = columns.map((column, place) => ({ ...columnOf(column, layout), id: `column-${place}` }));
  return showTags ? [...own, tagsColumn(records, layout.isTql)] : own;
}

/** Reads a field of a record as its type says, whatever the document has stored. */
export function readerOf(name: string, { fields }: Layout): (record: RowRecord) => unknown {
  return typedReader(name, fields.find((field) => field.name === name)?.type);
}

function typedReader(name: string, type: string | undefined): (record: RowRecord) => unknown {
  if (type === "number") return ({ row }) => asNumber(row[name]);
  if (type === "boolean") return ({ row }) => asFlag(row[name]);
  return ({ row }) => row[name];
}

function columnOf(column: DataViewColumn, layout: Layout): Settings {
  const { dataIndex = "", text, width, flex, hidden, sortable, sorter, styles } = column;
  const field = layout.fields.find(({ name }) => name === dataIndex);
  const type = field?.type ?? "";
  const shownAs = typesWithColumn.includes(type) ? type : typesByKind.get(column.xtype ?? "");
  const single = kindOf(column, shownAs);
  // Inline pictures aren't made badges, which show texts only: they stand side by side.
  const kind = column.inline && shownAs !== "file" ? withBadges(single) : withLists(single);
  const value = typedReader(dataIndex, shownAs);
  const sortField = typeof sorter === "string" ? sorter : sorter?.property;
  const color = styles?.bgColor;
  // The order matters, as later entries win. A kind's own width, such as the 80 of a picture, goes
  // over the one that the column asks for. A sorter's field replaces the sort value, and the
  // kind's compare is dropped with it, since that field can be of another type. Summaries are
  // added only where the device groups the rows.
  return {
    ...(width || flex ? { width, flex } : { flex: 1 }),
    minWidth: width ? undefined : 120,
    ...kind,
    ...(!column.inline && { sortValue: (record) => sortKeyOf(value(record), shownAs) }),
    ...(sortField && { sortValue: readerOf(sortField, layout), compare: undefined }),
    ...(layout.gridView.groupField && !layout.isTql && summaryOf(column, kind, layout)),
    dataIndex,
    value,
    text: text || dataIndex,
    align: column.align ?? kind.align,
    hidden,
    sortable,
    groupable: !layout.isTql,
    filter: field ? columnFilter(column, type, layout.isTql) : false,
    cellStyle: color ? (value) => colorOf(color, value) : undefined,
  };
}

function kindOf({ format, renderer = "", inline }: DataViewColumn, type: string | undefined): Settings {
  switch (type) {
    case "boolean": {
      // The width is taken out because columnOf lays the kind over the column's own width, which
      // would otherwise be lost.
      const { width, ...check } = checkColumn<RowRecord>({ readOnly: true });
      return { ...check, toText: (value) => textOfType(value, type) };
    }
    case "date":
      return dateColumn({ format });
    case "number":
      return numberColumn({ format });
    case "time":
      return timeColumn({ format });
    case "info":
      return infoColumn();
    case "counter":
      return { render: (_value, record, { grid }) => grid.rows.numberOf(record) };
    case "tristate":
      return triCheckColumn({ readOnly: true });
    case "file":
      return {
        ...(!inline && { width: 80, minWidth: 80, flex: 0 }), // inline ones are several
        render: (address) => <Thumbnail address={textOf(address)} />,
      };
    default: {
      const change = renderers.get(renderer);
      return { toText: change ? (value) => change(textOf(value)) : textOf, compare: compareAsTexts };
    }
  }
}

/** A field that is filled from a repeated part can hold several values: they stand side by side. */
function withLists({ toText = textOf, render, ...kind }: Settings): Settings {
  // The kind's functions get one value at a time, so a format applies to each number of a list. An
  // empty list goes to render whole. A kind without render stays without one, and Children.toArray
  // gives the elements the keys that React asks for.
  return {
    ...kind,
    toText: (value, record) =>
      Array.isArray(value) ? sideBySide(value.map((each) => toText(each, record))) : toText(value, record),
    render:
      render &&
      ((value, record, cell) =>
        Array.isArray(value) && value.length ? (
          <div className="vexo-dataview-values">
            {Children.toArray(value.map((each) => render(each, record, cell)))}
          </div>
        ) : (
          render(value, record, cell)
        )),
  };
}

/** Of several values the first counts, as on the server. */
function sortKeyOf(value: unknown, type: string | undefined): unknown {
  // A list [3, 9] sorts as 3, and an empty one has no key. Dates become milliseconds, so that they
  // compare as numbers.
  const first = Array.isArray(value) ? value[0] : value;
  return type === "date" ? readDate(first)?.getTime() : first;
}

/** Inline values are badges, each of which says what a cell of its own would. */
function withBadges({ toText = textOf }: Settings): Settings {
  const textOfAll = (values: unknown, record: RowRecord) =>
    sideBySide(listOf(values).map((value) => toText(value, record)));
  // Of the single kind only toText is taken over. A value that isn't a list counts as none and
  // gives the empty badge; a cell without text has no tip.
  return {
    toText: textOfAll,
    compare: compareAsTexts,
    cellClass: () => "badges-column",
    cellTip: (values, record) => textOfAll(values, record) || undefined,
    render: (values, record) => (
      <Badges
        kind="badge"
        entries={listOf(values).map((value) => ({ name: toText(value, record), color: "#f5f5f5" }))}
      />
    ),
  };
}

function tagsColumn(records: readonly RowRecord[], isTql: boolean): Settings {
  const names = new Map<unknown, string>();
  // A tag that many rows carry is offered once, under the name met first.
  for (const { row } of records)
    for (const { tagId, name = "" } of listOf<Badge>(row._formTags))
      if (!names.has(tagId)) names.set(tagId, name);
  // Two tags of which the first is "Red" sort as "2: Red", which the natural order puts before
  // "10: Blue". Where the server pages, tags can be neither sorted nor filtered by.
  return {
    dataIndex: "_formTags",
    text: "Tags",
    width: 180,
    minWidth: 50,
    cellClass: () => "badges-column",
    render: (tags) => <Badges kind="tag" entries={listOf<Badge>(tags)} />,
    sortable: !isTql,
    // Not the list itself: an empty one would come last in both directions, and is to be the shortest.
    sortValue: ({ row: { _formTags: tags } }) =>
      Array.isArray(tags) ? `${tags.length}: ${tags[0]?.name ?? ""}` : undefined,
    compare: compareAsTexts,
    filter: !isTql && listContains({ idField: "tagId", options: [...names].map(([v, t]) => ({ v, t })) }),
  };
}

/**
 * In a summary, "{group.items_qty}" is the list of the group's values of the field "items.qty": without empty ones, and of
 * numbers without what is none, such as "ND".
 */
function summaryOf(
  { summary, summaryLabel, format }: DataViewColumn,
  kind: Settings,
  layout: Layout,
): Settings {
  if (!summary) return {};
  const inputs = layout.fields
    .map(({ name, type }) => {
      const counts = (value: unknown) => !isEmpty(value) && (type !== "number" || typeof value === "number");
      return { key: `group.${name.replace(".", "_")}`, read: readerOf(name, layout), counts };
    })
    .filter(({ key }) => summary.includes(key));
  // A result looks like the cells only where the column has a format or shows dates. Otherwise, or
  // when toText gives an empty text, it is shown plainly.
  const isLikeCells = Boolean(format || kind.isDate);
  const show = (result: unknown) => (isLikeCells && kind.toText?.(result)) || textOf(result);
  // flatMap lays lists of values end to end: records with [2, 3], "ND" and 5 in a number field
  // give 2, 3 and 5. The label gets its value from a function, so that a "$" in the result is no
  // pattern for replace.
  return {
    summaryType: (_values, records) => {
      const data = new Map(
        inputs.map(({ key, read, counts }) => [key, { value: records.flatMap(read).filter(counts) }]),
      );
      return AppMath.run(summary, data, "summary").get("summary");
    },
    renderSummary: (result) => summaryLabel?.replace("{value}", () => show(result)) ?? show(result),
  };
}

/** A field of texts can show the result of a formula: among numbers, -10 comes before -2. */
function compareAsTexts(a: unknown, b: unknown): number {
  if (typeof a === "number" && typeof b === "number") return a - b;
  return a === b ? 0 : natural.compare(textOf(a), textOf(b));
}

function textOf(value: unknown): string {
  return Array.isArray(value) ? sideBySide(value.map(textOf)) : shownText(value);
}

function listOf<T>(value: unknown): readonly T[] {
  return Array.isArray(value) ? value : [];
}

/**
 * "4.5" becomes 4.5, while "12 kg" and "Infinity" stay texts. An empty text is left too, since
 * Number would make it 0.
 */
function asNumber(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(asNumber);
  return typeof value === "string" && !isEmpty(value) && Number.isFinite(Number(value))
    ? Number(value)
    : value;
}

/**
 * Besides true and "true", whatever Number turns into 1 counts as true, such as "1". A missing
 * value gives false, not undefined.
 */
function asFlag(value: unknown): unknown {
  return Array.isArray(value) ? value.map(asFlag) : value === true || value === "true" || Number(value) === 1;
}
