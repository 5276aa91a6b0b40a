import { reportFailure } from "../../base/events/reportFailure";
import { Collection } from "../../base/records/Collection";
import type { RecordClass } from "../../base/records/record";
import { rowNumberColumn } from "../../ui/grid/columns/kinds/rowNumberColumn";
import type { CellChange } from "../../ui/grid/editing/CellChange";
import { RecordGrid } from "../../ui/grid/RecordGrid";
import { UI } from "../../ui/UI";
import type { TargetType, Workflow } from "./Workflow";
import type { WorkflowOptions } from "./WorkflowOptions";
import { workflowColumns } from "./workflowColumns";
import type { WorkflowType } from "./workflowTypes";

/** The workflows of one type, for one kind of target at a time. */
export class WorkflowGrid extends RecordGrid<Workflow> {
  /** Whose workflows it holds, or is loading. */
  #target: TargetType | undefined;

  constructor(
    readonly type: WorkflowType,
    readonly options: WorkflowOptions,
  ) {
    const Class = type.Class as RecordClass as RecordClass<Workflow>;
    super({
      source: new Collection<Workflow>(Class, { storage: type.Class.storage(), writesAtOnce: true }),
      columns: [],
      emptyText: "No available workflows.",
      isForeign: (workflow) => workflow.syncInjectOriginId,
    });
    this.events.on("beforeedit", mayChangeTarget);
    this.events.on("edit", checkHeaders);
  }

  /** Loads the workflows of a kind of target, unless it has them. After a failure, the grid is empty. */
  async show(targetType: TargetType): Promise<void> {
    this.selection.clear();
    if (targetType === this.#target) return;
    this.#target = targetType;
    this.#takeColumns(targetType);
    const { source } = this.settings;
    source.reset(); // also drops the answer of a load that is still under way
    try {
      await source.load({ params: { targetType }, afterWrites: true });
    } catch (error) {
      if (this.#target === targetType) this.#target = undefined;
      reportFailure(error);
    }
  }

  /** Adds a workflow and opens its first cell. */
  async addFor(targetType: TargetType): Promise<void> {
    const workflow = new this.settings.source.Class({
      targetType,
      targetId: targetType === "client" ? "ALL" : "",
    });
    await this.addEmpty(workflow);
  }

  #takeColumns(target: TargetType): void {
    const columns = workflowColumns(target, this.options);
    this.setColumns([rowNumberColumn(), columns.target, ...this.type.columns.map((name) => columns[name])]);
    const first = this.columns.shown.find((column) => column.isSortable);
    if (first && !this.rows.sorters.length) this.sort(first, "ASC");
  }
}

/** The server files a workflow under its target. */
function mayChangeTarget({ record, field }: CellChange<Workflow>): boolean {
  return field !== "targetId" || (record.isNew && record.targetType !== "client");
}

/** A header is "name: value", or a stored one, which comes back masked. Another is kept all the same. */
function checkHeaders({ field, value }: CellChange<Workflow>): void {
  const isHeader = (entry: string) => /^[^:]+:[^:]+|\*$/.test(entry);
  if (field === "headers" && Array.isArray(value) && !value.every(isHeader))
    void UI.alert("Warning", "Invalid header.");
}
