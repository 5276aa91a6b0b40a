/*
 * Flattens a table, possibly nested in others, into rows that can be ticked, and answers with the
 * key paths of those left ticked. The constructor does nearly all the work: it collects the rows,
 * derives the columns from the template's key map and the data, and ticks everything. Confirming
 * then checks the number of rows before it closes.
 */
import { int, text, value } from "../../base/records/fields";
import { record } from "../../base/records/record";
import type { KeyMapRow } from "../../base/templates/KeyMapRow";
import type { NestedRow, NestedRows } from "../../data/documents/getDataNested";
import type { Template } from "../../data/templates/Template";
import { MOST_SOURCES } from "../../forms/newDocuments/getNewFormOptions";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { checkColumn } from "../../ui/grid/columns/kinds/checkColumn";
import { dateColumn } from "../../ui/grid/columns/kinds/dateColumn";
import { numberColumn } from "../../ui/grid/columns/kinds/numberColumn";
import { tickColumn } from "../../ui/grid/columns/kinds/tickColumn";
import { GridModel } from "../../ui/grid/GridModel";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import { type AnyController, ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";

export interface RowPickerInputs {
  /** Its source keys are the columns that are shown. */
  fieldMappings?: Readonly<Record<string, string>>;
  /** The table's data key. */
  pluckKey: string;
  /**
   * Rows of the outermost table in pluckKey; gaps in it are allowed.
   */
  records: NestedRows;
  template: Template;
}

/** Columns after these start hidden. */
const SHOWN_FIELDS = 11;

/**
 * The number counts within the row's own table, so it can repeat among nested rows; the key path
 * can't.
 */
class TableRow extends record({ number: int(0), keyPath: text(""), cells: value<NestedRow>(() => ({})) }) {}

/** Lets the user tick the rows of a table that documents are made of. Returns their key paths. */
export class RowPickerController extends ViewController<RowPickerInputs, readonly string[]> {
  readonly selection = new RowSelection<TableRow>({ mode: "multi", simple: true });
  readonly grid: GridModel<TableRow>;

  constructor(inputs: RowPickerInputs, parent?: AnyController) {
    super(inputs, parent);
    const { pluckKey, records } = inputs;
    const rows = rowsOf(records, pluckKey.split("."));
    this.grid = new GridModel<TableRow>({
      source: { records: rows },
      selection: this.selection,
      readOnly: true,
      columns: [
        tickColumn(this.selection, { width: 50 }),
        { dataIndex: "number", text: "#", width: 72, minWidth: 50 },
        { dataIndex: "keyPath", text: "Key Path", minWidth: 250, hidden: true, hideable: true },
        ...mappedFields(inputs, rows).map((field, index) => columnOf(field, pluckKey, index >= SHOWN_FIELDS)),
      ],
    });
    // All rows start ticked, so the user only takes away what isn't wanted.
    this.selection.select(rows);
  }

  confirm = async () => {
    // Goes through the grid's rows, so the answer has their order and not the order of ticking.
    const ticked = this.grid.rows.records.filter((row) => this.selection.has(row));
    // Exactly MOST_SOURCES rows still pass. With more, the picker stays open so that some can be
    // unticked.
    if (ticked.length > MOST_SOURCES)
      UI.ghostMsg(`${ticked.length} records are selected, exceeding the limit of ${MOST_SOURCES}`);
    else await this.close(ticked.map(({ keyPath }) => keyPath));
  };
}

/** The rows that hold data. Those of a table within another one come from all rows around it. */
function rowsOf(rows: NestedRows, [table, ...inner]: readonly string[], above = ""): TableRow[] {
  return rows.flatMap((cells, index) => {
    // Skipped only after the index was counted, so later rows keep their place: with the third of
    // four rows missing, the numbers are 1, 2 and 4, and the last path is "tbl.3.".
    if (!cells) return [];
    const keyPath = `${above}${table}.${index}.`;
    if (!inner.length) return new TableRow({ number: index + 1, keyPath, cells });
    const below = cells[inner[0]];
    // Each level adds its part to the path: for "a.b", the first inner row of the third outer one
    // gets "a.2.b.0.". An outer row without such a table adds nothing.
    return Array.isArray(below) ? rowsOf(below, inner, keyPath) : [];
  });
}

function mappedFields(
  { template, pluckKey, fieldMappings = {} }: RowPickerInputs,
  rows: readonly TableRow[],
): KeyMapRow[] {
  // Names that occur in at least one row; a field that no row has gets no column.
  const filled = new Set<string>();
  for (const { cells } of rows) for (const name in cells) filled.add(name);
  const keys = new Set([...filled].map((name) => `${pluckKey}.${name}`));
  // The columns follow the order of the key map. Without fieldMappings none pass, which leaves the
  // three fixed columns.
  return template.keyMap.filter(
    ({ key, type }) =>
      type !== "file" && type !== "attachment" && keys.has(key) && Object.hasOwn(fieldMappings, key),
  );
}

function columnOf(
  { key, name, label, type }: KeyMapRow,
  pluckKey: string,
  hidden: boolean,
): ColumnSettings<TableRow> {
  // Cuts off the table and the dot: "tbl.c0" with the table "tbl" gives "c0".
  const member = key.slice(pluckKey.length + 1);
  // An item of a list is known by its name.
  const cellOf = ({ cells }: TableRow) => cells?.[`${member}-display`] ?? cells?.[member];
  const column = {
    id: key,
    text: label || name || key,
    value: cellOf,
    sortValue: cellOf,
    flex: 1,
    minWidth: 100,
    align: "center",
    filter: false,
    hideable: true,
    hidden,
  } as const;
  if (type === "boolean") return checkColumn<TableRow>({ ...column, minWidth: 50 });
  if (type === "date") return dateColumn<TableRow>(column);
  return type === "number" ? numberColumn<TableRow>(column) : column;
}
