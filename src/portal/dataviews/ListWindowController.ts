import { action, observableRef } from "mobx";
import type { DataViewList } from "../../data/dataViews/DataViewList";
import { DataViewLists } from "../../data/dataViews/DataViewLists";
import type { DataViewRow } from "../../data/dataViews/DataViewService";
import { tickColumn } from "../../ui/grid/columns/kinds/tickColumn";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import type { AnyController } from "../../ui/screens";
import type { RowRecord } from "./RowRecord";
import { RowsController } from "./RowsController";

export interface ListWindowInputs {
  dataViewList: DataViewList;
  isMultiSelect: boolean;
  /** The values chosen before. */
  selection: readonly unknown[];
  /** The member of a row that is its value. */
  selectionKey: string;
}

export interface ListWindowAnswer {
  rows: readonly DataViewRow[];
  /** Values chosen before, and still, whose rows are gone or out of the user's sight. */
  missing: readonly unknown[];
}

/** Lets the user choose among the rows of a data view. */
export class ListWindowController extends RowsController<ListWindowInputs, ListWindowAnswer> {
  readonly selection: RowSelection<RowRecord>;
  /** Values chosen before whose rows weren't shown yet, or never will be. */
  @observableRef accessor #unmatched: readonly unknown[];

  constructor(inputs: ListWindowInputs, parent?: AnyController) {
    super(inputs, parent);
    const { dataViewList: dataView, isMultiSelect, selection, selectionKey } = inputs;
    this.#unmatched = [...new Set(selection)];
    this.selection = new RowSelection({
      mode: isMultiSelect ? "multi" : "single",
      checkOnly: true,
      keeps: "all",
      byId: true,
    });
    void this.showRows({
      dataView,
      source: { formIds: [] },
      gridView: { ...dataView.gridView, idProperty: selectionKey },
      fields: dataView.customFields,
      selection: this.selection,
      firstColumn: tickColumn(this.selection, { hasHeaderBox: false, width: 40, locked: true }),
      loadAll: async () => ({ data: await DataViewLists.getListItems(dataView.dataViewId ?? "") }),
      keep: onePerValue,
    }).then(() => this.grid?.events.on("selectionchange", () => this.#onPick()));
  }

  get selectionCount(): number {
    return this.selection.records.length + this.#unmatched.length;
  }

  @action
  clearSelection(): void {
    this.#unmatched = [];
    this.selection.clear();
  }

  /** Returns the picked rows, then those on pages that weren't shown. When these can't be fetched, the window stays. */
  confirm = () =>
    this.attempt(async () => {
      const isPaged = this.inputs.dataViewList.isTql;
      const elsewhere = (isPaged && (await this.reader?.find(this.#unmatched))) || [];
      const found = new Set(elsewhere.map((record) => record.getId()));
      await this.close({
        rows: [...this.selection.records, ...elsewhere].map(({ row }) => row),
        missing: this.#unmatched.filter((value) => !found.has(String(value))),
      });
    });

  @action
  protected override onRecords(records: readonly RowRecord[]): void {
    const waiting = new Map(this.#unmatched.map((value) => [String(value), value]));
    const matched = records.filter((record) => waiting.delete(record.getId() ?? ""));
    this.#unmatched = [...waiting.values()];
    this.selection.select([...this.selection.records, ...matched], { silent: true });
  }

  protected override onPageFailed(): void {
    if (!this.grid) this.end(); // later, what has been chosen stays
  }

  @action
  #onPick(): void {
    if (!this.inputs.isMultiSelect) this.#unmatched = [];
  }
}

/** Each value can be chosen once; rows without one can't be chosen. */
function onePerValue(records: readonly RowRecord[]): RowRecord[] {
  const seen = new Set<string | undefined>([undefined]);
  return records.filter((record) => !seen.has(record.getId()) && seen.add(record.getId()));
}
