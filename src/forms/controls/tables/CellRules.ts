import { createAtom, type IAtom, observable, runInAction } from "mobx";
import type { CSSProperties } from "react";
import type { ConditionalRule, Settings } from "../../../ui/Component";
import { readStyle } from "../../../ui/components/boxStyle";
import { ConditionalRules, type RuleTarget } from "../../../ui/components/ConditionalRules";
import { readSpacing } from "../../../ui/components/layout/readLayout";
import type { TableColumn } from "./columns/TableColumn";
import type { Table } from "./Table";
import type { TableRow } from "./TableRow";

/** What the rules that hold make of one cell. */
class RuledCell implements RuleTarget {
  readonly rules = new ConditionalRules(this);
  config: Readonly<Settings> = {};

  set(changes: Readonly<Settings>): void {
    this.config = { ...this.config, ...changes };
  }

  remember(): void {}

  putBack(names: readonly string[]): void {
    this.config = Object.fromEntries(Object.entries(this.config).filter(([name]) => !names.includes(name)));
  }
}

/** What the template's rules make of the single cells of a table. It stays with the rows, wherever they stand. */
export class CellRules {
  readonly #cells = new WeakMap<TableRow, Map<TableColumn, RuledCell>>();
  /** Only rows that have been drawn have one. */
  readonly #styleAtoms = new WeakMap<TableRow, IAtom>();
  readonly #hiddenRows = observable.map<string, true>();

  constructor(readonly table: Table) {}

  /** A setting that the rules give to a cell. */
  settingOf(row: TableRow, column: TableColumn, name: string): unknown {
    return this.#cells.get(row)?.get(column)?.config[name];
  }

  /** The styles that the rules give to a cell. */
  styleOf(row: TableRow, column: TableColumn): CSSProperties | undefined {
    const atom = this.#styleAtoms.get(row) ?? createAtom("styles of a row");
    this.#styleAtoms.set(row, atom);
    atom.reportObserved();
    const cell = this.#cells.get(row)?.get(column);
    return cell && cellStyle(cell.rules.style);
  }

  /** A rule can hide the row of a cell. */
  hides(row: TableRow): boolean {
    return this.#hiddenRows.has(row.key);
  }

  apply(row: TableRow, column: TableColumn, rule: ConditionalRule, result: unknown): void {
    const cells = this.#cells.get(row) ?? new Map<TableColumn, RuledCell>();
    const cell = cells.get(column) ?? new RuledCell();
    this.#cells.set(row, cells.set(column, cell));
    this.#change(row, column, cell, () => cell.rules.apply(rule, result));
  }

  drop(row: TableRow, column: TableColumn, rule: ConditionalRule): void {
    const cell = this.#cells.get(row)?.get(column);
    if (cell) this.#change(row, column, cell, () => cell.rules.drop(rule));
  }

  /** Rules are applied again and again, mostly with the same result: only a difference is shown. */
  #change(row: TableRow, column: TableColumn, cell: RuledCell, work: () => void): void {
    const { style } = cell.rules;
    const { readOnly, hidden, allowBlank, filterValue } = cell.config;
    work();
    const { config, rules } = cell;
    if (rules.style !== style) this.#styleAtoms.get(row)?.reportChanged();
    if (config.readOnly !== readOnly) this.#lock(row, column, cell);
    if (config.hidden !== hidden) this.#showOrHide(row);
    // What was wrong only by the rule is no error any more.
    if (allowBlank === false && config.allowBlank !== false) this.table.validateRow(row, [column]);
    // The filter that a form opens with is nobody's change: what the document holds stays.
    if (config.filterValue !== filterValue && !this.table.inherited("isOpening")) column.filterChanged(row);
  }

  #lock(row: TableRow, column: TableColumn, { config }: RuledCell): void {
    const { grid } = this.table;
    const gridColumn = grid.columns.find(column.dataIndex);
    // A rule that locks a row once it is ticked off must not lock the tick with it.
    const readOnly = Boolean(config.readOnly) && !gridColumn?.settings.toggles;
    if (gridColumn) grid.marks.set(row, gridColumn, { readOnly });
  }

  #showOrHide(row: TableRow): void {
    const cells = this.#cells.get(row)?.values() ?? [];
    const isHidden = [...cells].some(({ config }) => config.hidden);
    runInAction(() => {
      if (isHidden) this.#hiddenRows.set(row.key, true);
      else this.#hiddenRows.delete(row.key);
      // Not one of the user's own filters: it stays when those are cleared.
      this.table.grid.rows.filters.set("rules", (each) => !this.hides(each as TableRow));
    });
  }
}

const LENGTHS = /^(?:font-?size|(?:min-?|max-?)?(?:width|height)|margin|padding)$/i;

/** Styles as a template gives them: lengths may lack their unit. */
function cellStyle(style: Readonly<Settings>): CSSProperties | undefined {
  const styles = Object.entries(readStyle(style)).filter(([, value]) => value);
  if (!styles.length) return undefined;
  return Object.fromEntries(
    styles.map(([name, value]) => [name, LENGTHS.test(name) ? readSpacing(value) : value]),
  );
}
