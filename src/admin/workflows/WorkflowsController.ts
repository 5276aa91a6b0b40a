import { action, observable } from "mobx";
import { Roles } from "../../data/roles/Roles";
import { Tags } from "../../data/tags/Tags";
import { TaskEventTypes } from "../../data/taskEvents/TaskEventTypes";
import { UserProfiles } from "../../data/users/UserProfiles";
import type { AnyController } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { RecordsController } from "../RecordsController";
import type { TargetType, Workflow } from "./Workflow";
import { WorkflowGrid } from "./WorkflowGrid";
import { WorkflowOptions } from "./WorkflowOptions";
import { type TypeName, workflowTypes } from "./workflowTypes";

/** Administrators say what the server does when something happens to a document. Every change is sent at once. */
export class WorkflowsController extends RecordsController<Workflow> {
  readonly #options = new WorkflowOptions();
  /** One for each type and kind of target: what is half typed in one stays while others are shown. */
  readonly #grids = new Map<string, WorkflowGrid>();
  /** The one that each type has shown last. */
  readonly #shown = new Map<TypeName, WorkflowGrid>();
  @observable accessor target: TargetType = "template";
  @observable accessor type: TypeName = "notifications";

  constructor(inputs: undefined, parent?: AnyController) {
    super(inputs, parent);
    void this.loadOrClose(Tags, UserProfiles, Roles, TaskEventTypes, ...this.#options.collections);
    this.show({});
  }

  protected override get grids(): readonly WorkflowGrid[] {
    return [...this.#grids.values()];
  }

  get types(): TypeName[] {
    const all = Object.keys(workflowTypes) as TypeName[];
    return all.filter((type) => type !== "taskmanagement" || this.inherited("enableTaskManagement"));
  }

  get grid(): WorkflowGrid {
    const { type, target } = this;
    const key = `${type} ${target}`;
    const grid = this.#grids.get(key) ?? new WorkflowGrid(workflowTypes[type], target, this.#options);
    this.#grids.set(key, grid);
    return grid;
  }

  get mayDelete(): boolean {
    const { selected } = this.grid;
    return selected !== undefined && !selected.syncInjectOriginId;
  }

  /** Loads what the type shows, unless it has shown the same last. */
  @action
  show({ target = this.target, type = this.type }: { target?: TargetType; type?: TypeName }): void {
    this.target = target;
    this.type = type;
    const { grid } = this;
    const { isLoaded, isLoading } = grid.settings.source;
    grid.selection.clear();
    if (this.#shown.get(type) !== grid || !(isLoaded || isLoading)) void grid.load(this.ended);
    this.#shown.set(type, grid);
  }

  addWorkflow = () => this.grid.addWorkflow();

  removeWorkflow = async () => {
    if (!this.grid.selected) return UI.ghostMsg("Select Workflow.");
    await this.grid.deleteSelected(() => UI.confirmWarning("Delete selected workflow?", WARNING));
  };
}

const WARNING = "WARNING: Deleting this workflow will remove all references from existing documents.";
