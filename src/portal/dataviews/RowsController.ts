import { action, observableRef } from "mobx";
import { reportFailure } from "../../base/events/reportFailure";
import { ensureStoresLoaded } from "../../base/records/ensureStoresLoaded";
import type { DataViewField, DataViewInfo, GridView } from "../../data/dataViews/DataViewInfo";
import type { DataViewRow, RowsSource } from "../../data/dataViews/DataViewService";
import { Lists } from "../../data/lists/Lists";
import type { GridModel } from "../../ui/grid/GridModel";
import { Paging } from "../../ui/grid/paging/Paging";
import { ViewController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { filtersByUserList } from "./columnFilter";
import { DataViewReader } from "./DataViewReader";
import { faultOf } from "./dataViewColumns";
import { dataViewGrid, type GridExtras } from "./dataViewGrid";
import type { RowRecord } from "./RowRecord";

/** What a window shows of a data view. */
export interface RowsSetup extends GridExtras {
  dataView: DataViewInfo;
  gridView: GridView;
  fields: readonly DataViewField[];
  source: RowsSource;
  /** Fetches all rows of a view that the server doesn't page. */
  loadAll(): Promise<{ data: readonly DataViewRow[]; fields?: readonly DataViewField[] }>;
  /** Chooses among the records of all rows, or of a page. */
  keep?(records: readonly RowRecord[]): readonly RowRecord[];
}

/** A window with the rows of a data view: all of them arranged on the device, or a page that the server arranges. */
export abstract class RowsController<Inputs, Answer = undefined> extends ViewController<Inputs, Answer> {
  @observableRef accessor grid: GridModel<RowRecord> | undefined;
  /** Only where the server pages. */
  @observableRef accessor paging: Paging<RowRecord> | undefined;
  protected reader: DataViewReader | undefined;
  /** Fetches what is shown again: all rows, or the page. Until it comes, the rows stay in view. */
  protected refresh?: () => Promise<unknown>;

  /** Receives all records, or those of each page, before they are shown. */
  protected onRecords?(records: readonly RowRecord[]): void;
  protected onPageFailed?(): void;

  /** Fills the window. With faulty settings, or without rows to start from, it closes. */
  protected async showRows(setup: RowsSetup): Promise<void> {
    const { dataView, gridView, source } = setup;
    const fault = faultOf(gridView);
    if (fault) {
      this.end();
      return UI.alert("Invalid Grid", fault);
    }
    const reader = new DataViewReader(dataView.dataViewId ?? "", source, gridView);
    this.reader = reader;
    await this.loadOrClose(async () => {
      if (gridView.columns?.some(filtersByUserList)) await ensureStoresLoaded(Lists);
      await (dataView.isTql ? this.#showPages(setup, reader) : this.#showAll(setup, reader));
    });
  }

  async #showAll(setup: RowsSetup, reader: DataViewReader): Promise<void> {
    const answer = await setup.loadAll();
    if (this.ended.aborted) return;
    const fields = setup.fields.length ? setup.fields : (answer.fields ?? []);
    const sourceOf = ({ data }: typeof answer) => ({ records: this.#take(setup, reader.recordsOf(data)) });
    const grid = dataViewGrid({ gridView: setup.gridView, fields, isTql: false }, sourceOf(answer), setup);
    const showAgain = async () => {
      grid.rows.source = sourceOf(await setup.loadAll());
    };
    this.refresh = () => showAgain().catch(reportFailure);
    this.#show(grid);
  }

  async #showPages(setup: RowsSetup, reader: DataViewReader): Promise<void> {
    const paging: Paging<RowRecord> = new Paging(async (page, pageSize) => {
      const read = () => reader.pageOf(grid, page, pageSize);
      try {
        // A mask would take the focus from a filter that is being typed.
        const loaded = await (grid.openedHeader ? read() : this.underMask(read));
        return { ...loaded, records: this.#take(setup, loaded.records) };
      } catch (error) {
        reportFailure(error);
        this.onPageFailed?.();
      }
    });
    const grid = dataViewGrid({ gridView: setup.gridView, fields: setup.fields, isTql: true }, paging, setup);
    grid.events.on("sortchange", () => void paging.load(1));
    grid.events.on("filterchange", () => void paging.load(1));
    this.refresh = () => paging.load();
    await this.refresh();
    this.#show(grid, paging);
  }

  #take({ keep }: RowsSetup, all: readonly RowRecord[]): readonly RowRecord[] {
    const records = keep?.(all) ?? all;
    this.onRecords?.(records);
    return records;
  }

  @action
  #show(grid: GridModel<RowRecord>, paging?: Paging<RowRecord>): void {
    this.grid = grid;
    this.paging = paging;
  }
}
