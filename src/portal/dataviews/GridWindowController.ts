/*
 * Runs a window with the rows that a data view yields for some documents, opens the document
 * behind a row, and starts Excel exports. The constructor subscribes to the app's events and then
 * has the base class load and show the rows. While a row's document is open, the window is out of
 * sight but alive, and closing the document brings it back. Rows are loaded again when an opened
 * document's tags change, when an uploaded one has left the device, and after an outage. All
 * subscriptions last until the window ends.
 */
import { action, observable, reaction, when } from "mobx";
import { wait } from "../../base/dates/clock";
import { app } from "../../core/app";
import { whenBack } from "../../core/whenBack";
import type { DataViewInfo } from "../../data/dataViews/DataViewInfo";
import { DataViewService, type RowsSource } from "../../data/dataViews/DataViewService";
import type { Form } from "../../data/documents/Form";
import { FormService } from "../../data/documents/FormService";
import { Forms } from "../../data/documents/Forms";
import { findTemplate } from "../../data/templates/findTemplate";
import type { FollowUpAction } from "../../forms/formEvents";
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import type { AnyController } from "../../ui/screens";
import type { Inputs } from "../../ui/screens/directory";
import { UI } from "../../ui/UI";
import { filtersOf } from "./DataViewReader";
import type { RowRecord } from "./RowRecord";
import { RowsController } from "./RowsController";

export interface GridWindowInputs extends RowsSource {
  title: string;
  dataView: DataViewInfo;
}

/** Milliseconds that the window still covers the page while a document takes the portal's place. */
const LEAVING_TIME = 300;

/** Shows what a data view makes of some documents. */
export class GridWindowController extends RowsController<GridWindowInputs> {
  /** Out of sight while the document of a row is open. */
  @observable accessor isAway = false;
  @observable accessor hasExports = false;
  /**
   * Runs ahead of isAway: it is set as soon as the document opens, isAway only after the leaving
   * time. If the document closes in between, #leave finds false here and the window stays in
   * sight.
   */
  #isFormOpen = false;

  constructor(inputs: GridWindowInputs, opener?: AnyController) {
    // A row's document replaces the screen that has opened the window, which must outlive it.
    super(inputs, outermost(opener));
    const { dataView, formIds, formQuery } = inputs;
    const source = { formIds, formQuery };
    app.on("openform", (form) => this.#followTags(form), this.ended);
    app.on("closeform", (actions) => this.#comeBack(actions), this.ended);
    whenBack(() => this.refresh?.(), this.ended);

    const query = { dataViewId: dataView.dataViewId ?? "", ...source, format: "flat" } as const;
    void this.showRows({
      dataView,
      source,
      gridView: dataView.gridView ?? {},
      fields: dataView.fields,
      lastColumn: dataView.gridView?.canOpenForm ? openColumn(this.openForm) : undefined,
      loadAll: async () => (await DataViewService.query(query)).projection,
    });
  }

  /**
   * An arrow function, since the column made in the constructor calls it without its object.
   */
  openForm = ({ formId = "" }: RowRecord) =>
    this.attempt(async () => {
      const form = await FormService.getView(formId);
      // The user may have closed the window while the document was being fetched; it mustn't open
      // then.
      if (this.ended.aborted) return;
      if (!findTemplate(form.templateId)) return UI.ghostMsg("Template not available.");
      this.#isFormOpen = true;
      app.fire("openform", form, { noDataViews: true });
      await wait(LEAVING_TIME);
      this.#leave();
    });

  @action
  exportToExcel(): void {
    const { grid } = this;
    const { dataView, formIds, formQuery } = this.inputs;
    // Columns without a dataIndex have no field of the row to export.
    const shown = grid?.columns.shown.filter(({ settings }) => settings.dataIndex) ?? [];
    if (!grid || !shown.length) {
      UI.ghostMsg("No visible columns to export.");
      return;
    }
    const [sorter] = grid.rows.sorters;
    // The export is sorted by the first sorter, provided its column is visible. Sorted by a hidden
    // column, key is undefined and so is sort.
    const key = shown.find(({ id }) => id === sorter?.id)?.settings.dataIndex;
    const body = {
      formIds,
      formQuery,
      dataViewId: dataView.dataViewId,
      columns: shown.map(({ settings, label }) => ({ dataIndex: settings.dataIndex, name: label })),
      sort: key && { key, order: sorter.descending ? "desc" : "asc" },
      filters: filtersOf(grid),
    };
    const description = `1x Excel ${dataView.name ?? ""}`;
    this.hasExports = true;
    this.openDownloads([{ kind: "excel/exportcolumnsdataview", body, icon: "file-excel", description }]);
  }

  /** The exports go on when this window closes. */
  openDownloads(jobs: Inputs<"downloads">["jobs"] = []): void {
    void (this.parent ?? this).open("downloads", { jobs });
  }

  @action
  #leave(): void {
    this.isAway = this.#isFormOpen;
  }

  /** A link that leads on to another document keeps the window away. */
  @action
  #comeBack(actions: readonly FollowUpAction[] = []): void {
    // Uploads are followed before the early return below, so a document that was sent is tracked
    // even if the user goes on to another.
    for (const followUp of actions) if (followUp.type === "upload") this.#followUpload(followUp.form);
    if (actions.some(({ type }) => type === "open")) return;
    this.#isFormOpen = false;
    this.isAway = false;
  }

  /** Whoever reads a document can decide on it. */
  #followTags(form: Form): void {
    const tagsOf = () => form.tags;
    // Runs on changes after the document was opened, not for the tags it came with.
    reaction(tagsOf, () => void this.refresh?.(), { signal: this.ended });
  }

  /** Once the document has left the device, the rows hold what was changed in it. */
  #followUpload(form: Form): void {
    const isSent = () => !Forms.records.includes(form);
    // Fires once, and at once if the form is already gone from the records.
    when(isSent, () => void this.refresh?.(), { signal: this.ended });
  }
}

function openColumn(press: (record: RowRecord) => unknown) {
  return actionColumn<RowRecord>(
    [
      {
        glyph: "arrow-up-right-from-square",
        label: "Open document",
        // A record without a formId, such as one made from several documents, has nothing to open.
        isHidden: ({ formId }) => !formId,
        press,
      },
    ],
    { id: "open", width: 50, hideable: false, isRowHeader: true },
  );
}

/**
 * Climbs the parents to the topmost screen; without an opener the result is undefined.
 */
function outermost(screen?: AnyController): AnyController | undefined {
  return screen?.parent ? outermost(screen.parent) : screen;
}
