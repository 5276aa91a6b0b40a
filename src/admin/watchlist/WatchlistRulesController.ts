/*
 * Holds the watchlist rules and the grid that edits them. The rules are loaded on construction,
 * and the grid works on the same collection, so an edit or a removal there needs no separate save.
 * A rule is filled in a fixed order, template first and then filter, which the check before each
 * edit enforces.
 */
import { Collection } from "../../base/records/Collection";
import { html } from "../../base/text/html";
import { findTemplate } from "../../data/templates/findTemplate";
import { WatchlistRule } from "../../data/watchlist/WatchlistRule";
import { listColumn } from "../../ui/grid/columns/kinds/listColumn";
import { rowNumberColumn } from "../../ui/grid/columns/kinds/rowNumberColumn";
import type { CellChange } from "../../ui/grid/editing/CellChange";
import { blankRowOf, RecordGrid } from "../../ui/grid/RecordGrid";
import type { AnyController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { deleteColumn } from "../columns";
import { templateNames } from "../names";
import { RecordsController } from "../RecordsController";
import { restrictorColumn } from "../restrictorColumn";
import { fieldHints } from "./fieldHints";

/** Users say which documents they want to be notified about. Every change is sent at once. */
export class WatchlistRulesController extends RecordsController<WatchlistRule> {
  /**
   * Must be declared before the grid, whose initializer reads it.
   */
  readonly #rules = new Collection(WatchlistRule, { storage: WatchlistRule.storage(), writesAtOnce: true });
  readonly grid = new RecordGrid<WatchlistRule>({
    source: this.#rules,
    newRow: blankRowOf(this.#rules),
    hideableColumns: false,
    columns: [
      rowNumberColumn(),
      listColumn({
        text: "Template",
        dataIndex: "templateId",
        width: 260,
        leastWidth: 120,
        store: templateNames,
        valueField: "value",
        displayField: "name",
        emptyCellText: "Select template",
        // Shows the template's name in place of the stored id.
        render: (templateId) => templateNames.nameOf(templateId),
        editor: {},
      }),
      restrictorColumn({
        dataIndex: "restrictor",
        minWidth: 160,
        emptyCellText: "Input filter (optional)",
        // The suggestions depend on the row's template. Without one, or with one that isn't found,
        // the list is empty.
        prepareEditor: (field, { templateId = "" }) =>
          field.set({ items: fieldHints(findTemplate(templateId)?.keyMap ?? []) }),
      }),
      deleteColumn(
        "Delete rule",
        (rule) => void this.removeRow(rule),
        (rule) => !rule.templateId,
      ),
    ],
  });

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    // Field initializers have run once super returns, so the grid exists here.
    this.grid.events.on("beforeedit", mayEdit);
    void this.loadOrClose(this.#rules);
  }

  /**
   * Asks first, because the removal is written at once and there is no save step at which to back
   * out.
   */
  async removeRow(rule: WatchlistRule): Promise<void> {
    // A template without a known name is asked about by its id.
    const template = templateNames.nameOf(rule.templateId) ?? rule.templateId;
    if (await UI.confirmWarning("Delete watchlist rule", html`Delete rule for ${template}?`))
      this.#rules.remove(rule);
  }
}

/** The template comes first and stays: the filter speaks of its fields. */
function mayEdit({ record, field }: CellChange<WatchlistRule>): boolean {
  // Exactly one column is editable per row: "templateId" while it is empty, and "restrictor" from
  // then on.
  return field === (record.templateId ? "restrictor" : "templateId");
}
