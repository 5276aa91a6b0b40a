/*
 * Holds task statuses by `id` and derives their list from the dictionary. Only replacing the whole
 * dictionary marks them loaded; changes to a single status leave that flag alone.
 */
import { computed } from "mobx";
import type { TaskStatus } from "../records/taskSettings";
import { byId, type Dictionary, without } from "./dictionaries";
import { Slice } from "./Slice";

interface TaskStatusesState {
  taskStatuses: Dictionary<TaskStatus>;
  isTaskStatusesCollectionLoaded: boolean;
}

export class TaskStatusesSlice extends Slice<TaskStatusesState> {
  constructor() {
    super({ taskStatuses: {}, isTaskStatusesCollectionLoaded: false });
  }

  @computed get list(): readonly TaskStatus[] {
    return Object.values(this.state.taskStatuses);
  }

  setTaskStatusesDict(statuses: readonly TaskStatus[]): void {
    this.update({ taskStatuses: byId(statuses), isTaskStatusesCollectionLoaded: true });
  }

  addTaskStatus(status: TaskStatus): void {
    this.updateTaskStatus(status);
  }

  /**
   * A known id keeps its place in the list, since overwriting a key doesn't move it; a new one is
   * added.
   */
  updateTaskStatus(status: TaskStatus): void {
    this.update({ taskStatuses: { ...this.state.taskStatuses, [status.id]: status } });
  }

  deleteTaskStatus(id: string): void {
    this.update({ taskStatuses: without(this.state.taskStatuses, id) });
  }
}
