import { Collection } from "../../base/records/Collection";
import type { RecordClass } from "../../base/records/record";
import { untilAnswered } from "../../core/requests/untilAnswered";
import { rowNumberColumn } from "../../ui/grid/columns/kinds/rowNumberColumn";
import type { CellChange } from "../../ui/grid/editing/CellChange";
import { RecordGrid } from "../../ui/grid/RecordGrid";
import { UI } from "../../ui/UI";
import type { TargetType, Workflow } from "./Workflow";
import type { WorkflowOptions } from "./WorkflowOptions";
import { workflowColumns } from "./workflowColumns";
import type { WorkflowType } from "./workflowTypes";

/** The workflows of one type, for one kind of target. */
export class WorkflowGrid extends RecordGrid<Workflow> {
  constructor(
    readonly type: WorkflowType,
    readonly target: TargetType,
    options: WorkflowOptions,
  ) {
    const Class = type.Class as RecordClass as RecordClass<Workflow>;
    const columns = workflowColumns(target, options);
    super({
      source: new Collection<Workflow>(Class, { storage: type.Class.storage(), writesAtOnce: true }),
      columns: [rowNumberColumn(), columns.target, ...type.columns.map((name) => columns[name])],
      emptyText: "No available workflows.",
      isForeign: (workflow) => workflow.syncInjectOriginId,
    });
    this.events.on("beforeedit", mayChangeTarget);
    this.events.on("edit", checkHeaders);
    const first = this.columns.shown.find((column) => column.isSortable);
    if (first) this.sort(first, "ASC");
  }

  /** Loads the workflows. What was typed here and hasn't been sent stays. */
  async load(until?: AbortSignal): Promise<void> {
    const params = { targetType: this.target };
    await untilAnswered(() => this.settings.source.load({ params, afterWrites: true }), until);
  }

  /** Adds a workflow and opens its first cell. */
  async addWorkflow(): Promise<void> {
    const { target, settings } = this;
    const targetId = target === "client" ? "ALL" : "";
    await this.addEmpty(new settings.source.Class({ targetType: target, targetId }));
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
