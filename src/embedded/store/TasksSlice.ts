/*
 * Holds the tasks in the order they came, the queries of the task page and what its editor opens
 * with. The derived views all start from `list`, so while they are observed, mobx computes them
 * again only when the array itself is replaced. Tasks must therefore be changed by handing in a
 * new array, never in place.
 */
import { computed } from "mobx";
import { compareTexts } from "../../base/text/compareTexts";
import { toDisplayTask } from "../dates";
import type { Task, TaskQuery } from "../records/Task";
import { byId, type Dictionary } from "./dictionaries";
import { Slice } from "./Slice";

export type FormTab = "General" | "Forms";

/** What the task editor opens with next. */
export interface PendingTaskEditorState {
  selectedTaskId?: string;
  activeFormTab?: FormTab;
}

/** The document that the task page is narrowed to. */
export interface TasksFormQuery {
  id?: string;
  title?: string;
}

interface TasksState {
  tasks: readonly Task[];
  isTasksCollectionLoaded: boolean;
  /** What the task page last asked for. */
  tasksQuery: TaskQuery;
  tasksFormQuery: TasksFormQuery;
  pendingTaskEditorState: PendingTaskEditorState;
}

export class TasksSlice extends Slice<TasksState> {
  constructor() {
    super({
      tasks: [],
      isTasksCollectionLoaded: false,
      tasksQuery: {},
      tasksFormQuery: {},
      pendingTaskEditorState: {},
    });
  }

  /** Apart from the state, so that what is derived from the list stays while only a flag changes. */
  @computed get list(): readonly Task[] {
    return this.state.tasks;
  }

  @computed get byId(): Dictionary<Task> {
    // Calls the imported function, not this getter. Of tasks with the same id, the last one wins.
    return byId(this.list);
  }

  @computed get forDisplay(): readonly Task[] {
    return this.list.map(toDisplayTask);
  }

  @computed get assigned(): readonly Task[] {
    return this.list.filter((task) => task.assignee);
  }

  /**
   * `filter` and `map` have made new arrays by the time `sort` runs, so the stored order stays
   * untouched.
   */
  @computed get unassigned(): readonly Task[] {
    return this.list
      .filter((task) => !task.assignee)
      .map(toDisplayTask)
      .sort(newestFirst);
  }

  /**
   * Leaves the loaded flag as it is; that has its own setter.
   */
  setTasks(tasks: readonly Task[]): void {
    this.update({ tasks });
  }

  setIsTasksCollectionLoaded(isTasksCollectionLoaded: boolean): void {
    this.update({ isTasksCollectionLoaded });
  }

  setTasksQuery(tasksQuery: TaskQuery): void {
    this.update({ tasksQuery });
  }

  setTasksFormQuery(tasksFormQuery: TasksFormQuery): void {
    this.update({ tasksFormQuery });
  }

  setPendingTaskEditorState(pendingTaskEditorState: PendingTaskEditorState): void {
    this.update({ pendingTaskEditorState });
  }

  setPendingTaskEditorSelectedTaskId(selectedTaskId: string): void {
    // Spreads the present state first, so that a tab chosen before is kept.
    this.setPendingTaskEditorState({ ...this.state.pendingTaskEditorState, selectedTaskId });
  }

  setPendingTaskEditorActiveFormTab(activeFormTab: FormTab): void {
    this.setPendingTaskEditorState({ ...this.state.pendingTaskEditorState, activeFormTab });
  }
}

function newestFirst(a: Task, b: Task): number {
  // The dates are compared with `b` first, which turns the order round. Titles decide only between
  // equal dates: "Alpha" then comes before "Beta".
  return compareTexts(b.createdAt ?? "", a.createdAt ?? "") || (a.title ?? "").localeCompare(b.title ?? "");
}
