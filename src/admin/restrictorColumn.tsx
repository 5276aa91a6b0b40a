import type { ReactNode } from "react";
import type { Entity } from "../base/records/Entity";
import "../ui/fields/HintField";
import type { ColumnSettings } from "../ui/grid/columns/ColumnSettings";
import "./restrictorColumn.css";

const HELP = `Accepts a combination of key-value pairs separated by 'AND' or 'OR'.
Supports comparing lists against fixed values or other top-level fields.
Supports the following comparison operations:
: (equals), not, >, <, >=, <=
Supports the following reserved values:
null (empty), NOW(days) (current day adjusted by offset)
e.g. a<=NOW(7) AND not b:null OR c:false AND d.e:"{f}"`;

const KEYWORDS = /(\bAND\b|\bOR\b|\$tag\b)/;
const looks: Record<string, string> = { AND: "and", OR: "or", $tag: "keyword" };

/** A filter over documents, as text. In a `RecordGrid`, a text that isn't wholly valid is refused. */
export function restrictorColumn<R extends Entity>(settings: ColumnSettings<R>): ColumnSettings<R> {
  return {
    text: "Filter",
    help: HELP,
    flex: 1,
    minWidth: 200,
    cellWrap: true,
    render: drawFilter,
    editor: { xtype: "vexo-hintfield", selectOnFocus: false },
    ...settings,
  };
}

/** With its keywords set off, and each group of conditions on a line of its own. */
function drawFilter(filter: string | undefined): ReactNode {
  if (!filter) return "";
  const parts = filter
    .replace(/\s+/g, " ")
    .replace(/\bOR\b ?/g, "OR\n")
    .split(KEYWORDS);
  return parts.map((part, index) =>
    index % 2 ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: a word has nothing but its place
      <b key={index} className={`vexo-column-restrictor-${looks[part]}`}>
        {part}
      </b>
    ) : (
      part
    ),
  );
}
