/*
 * Holds task types by `id`, with a list derived from them. The dictionary and its loaded flag are
 * set in one update, so no observer sees new types still marked as not loaded.
 */
import { computed } from "mobx";
import type { TaskType } from "../records/taskSettings";
import { byId, type Dictionary, without } from "./dictionaries";
import { Slice } from "./Slice";

export class TaskTypesSlice extends Slice<{ taskTypes: Dictionary<TaskType>; areTaskTypesLoaded: boolean }> {
  constructor() {
    super({ taskTypes: {}, areTaskTypesLoaded: false });
  }

  @computed get list(): readonly TaskType[] {
    return Object.values(this.state.taskTypes);
  }

  setTaskTypesDict(types: readonly TaskType[]): void {
    this.update({ taskTypes: byId(types), areTaskTypesLoaded: true });
  }

  createTaskType(type: TaskType): void {
    this.updateTaskType(type);
  }

  updateTaskType(type: TaskType): void {
    this.update({ taskTypes: { ...this.state.taskTypes, [type.id]: type } });
  }

  /**
   * Only the `id` counts, so an outdated copy of the type removes it just as well.
   */
  deleteTaskType({ id }: TaskType): void {
    this.update({ taskTypes: without(this.state.taskTypes, id) });
  }
}
