import { action, compareStructural, computed, observable, observableRef, reaction, when } from "mobx";
import { clock } from "../../base/dates/clock";
import { Delay } from "../../base/dates/Delay";
import { whenBack } from "../../core/whenBack";
import { dispatchPageEvent } from "../../embedded/EventName";
import { memberKey } from "../../embedded/records/directory";
import type { Task, TaskQuery } from "../../embedded/records/Task";
import { service } from "../../embedded/services";
import {
  selectActiveTabKey,
  selectCurrentUser,
  selectIsSignedIn,
  selectIsTasksCollectionLoaded,
  selectPendingTaskEditorState,
  selectTaskForDisplayById,
  selectTasksFormQuery,
} from "../../embedded/store/selectors";
import { store } from "../../embedded/store/store";
import type { TaskTabKey } from "../../embedded/store/TaskManagementSlice";
import { appTheme } from "../../ui/theme";
import { TaskEditorModel } from "../editor/TaskEditorModel";
import { createTaskGrid } from "../grid/TaskGrid";
import { startOf, today } from "../scheduler/days";

/** In milliseconds. Others plan, too, while somebody looks at the timeline for hours. */
const REFRESH_INTERVAL = 300_000;

/** The task page: which tasks it requests, and which one is open in its drawer. */
export class TaskPageModel {
  /** Stays while the drawer slides shut. */
  @observableRef accessor editor: TaskEditorModel | undefined;
  @observable accessor isDrawerOpen = false;
  @observableRef private accessor gridQuery: TaskQuery = {};
  @observableRef private accessor searches: Record<TaskTabKey, string> = { Grid: "", Scheduler: "" };
  #openedBy: string | undefined;

  readonly grid = createTaskGrid({
    selectedId: () => this.selectedId,
    onRowClick: ({ id }) => void this.openTask(id),
    onDeselect: () => void this.editor?.askToClose(),
    onAfterFilterModelChange: action((query) => {
      this.gridQuery = query;
    }),
  });

  constructor(private readonly onAfterTaskDelete: (taskId: string) => void) {}

  get view(): TaskTabKey {
    return selectActiveTabKey(store);
  }

  /** Each view has a search of its own. */
  get search(): string {
    return this.searches[this.view];
  }

  get selectedId(): string | undefined {
    return this.#openEditor?.task.id;
  }

  /** Loads, and follows the store, until the returned function is called. */
  start(): () => void {
    const running = new AbortController();
    const { signal } = running;
    const options = { signal, fireImmediately: true, equals: compareStructural };
    this.#keepView(signal);
    // What another screen shows of a document's tasks is all of them.
    reaction(
      () => selectTasksFormQuery(store).id,
      (id) => id && this.#dropFilters(),
      options,
    );
    reaction(
      () => [this.#query, this.view, selectTasksFormQuery(store).id, selectIsSignedIn(store)],
      () => this.#load(),
      options,
    );
    reaction(
      () => this.view,
      () => void service("ITaskService").loadRelatedData(true),
      { signal },
    );
    reaction(
      () => selectPendingTaskEditorState(store).selectedTaskId,
      (id) => void this.#openPending(id, signal),
      options,
    );
    reaction(
      () => selectTaskForDisplayById(store, this.selectedId ?? ""),
      (task) => task && this.editor?.follow(task),
      options,
    );
    whenBack(() => this.refresh(), signal);
    void service("IQuickFilterService").loadQuickFilterSettings();
    void service("IBusinessCategoryService").loadBusinessCategories();
    return () => {
      running.abort();
      // The next user must not find the former one's task opened.
      if (this.#openedBy === presentUser())
        store.tasks.setPendingTaskEditorSelectedTaskId(this.selectedId ?? "");
    };
  }

  /** Requests a list again that has not come. */
  loadIfMissing(): void {
    if (!selectIsTasksCollectionLoaded(store)) this.#load();
  }

  /** Brings what is shown up to date, now and as long as it is in view, until the returned function is called. */
  keepCurrent(): () => void {
    const next = new Delay();
    const catchUp = async () => {
      next.start(catchUp, REFRESH_INTERVAL);
      if (globalThis.document?.hidden || !selectIsTasksCollectionLoaded(store)) return;
      await service("ITaskService")
        .refreshTasks()
        .catch(() => undefined); // what is there stays until the next time
    };
    this.refresh();
    next.start(catchUp, REFRESH_INTERVAL);
    return () => next.cancel();
  }

  /** For a user who comes back to the page, or has waited for the server there. */
  refresh(): void {
    if (selectIsTasksCollectionLoaded(store)) void service("ITaskService").refreshTasks();
    else this.loadIfMissing();
  }

  @action
  setSearch(search: string): void {
    this.searches = { ...this.searches, [this.view]: search };
  }

  async openTask(id: string): Promise<void> {
    if (id === this.selectedId || !(await this.#mayDiscard("switch"))) return;
    const task = selectTaskForDisplayById(store, id);
    if (!task) return;
    this.#openEditorFor(task);
    this.grid.scrollTo(id);
  }

  /** On the timeline, a new task starts and ends today. */
  async createTask(given?: Partial<Task>): Promise<void> {
    const present = startOf(today());
    const task = given ?? (this.view === "Scheduler" ? { startAt: present, endAt: present } : {});
    if (await this.#mayDiscard("default")) this.#openEditorFor(task);
  }

  @action
  closeEditor(): void {
    this.isDrawerOpen = false;
    store.tasks.setPendingTaskEditorState({ selectedTaskId: "" });
    const dropEditor = action(() => {
      this.editor = this.#openEditor;
    });
    clock.setTimeout(dropEditor, appTheme.transitions.duration.persistentDrawerLeavingScreen);
  }

  /** Whether the portal may show another tab. An editor without changes stays open for the user's return. */
  mayLeave = async (): Promise<boolean> => {
    const editor = this.#openEditor;
    if (editor?.form.isDirty) {
      if (!(await editor.showBeforeExitDialog())) return false;
      this.closeEditor();
    }
    store.tasks.setTasksFormQuery({});
    return true;
  };

  get #openEditor(): TaskEditorModel | undefined {
    return this.isDrawerOpen ? this.editor : undefined;
  }

  @computed get #query(): TaskQuery {
    const { id } = selectTasksFormQuery(store);
    const search = this.search ? { search: this.search } : {};
    const ofDocument = id ? { formId: [id] } : {};
    return { ...(this.view === "Grid" && this.gridQuery), ...search, ...ofDocument };
  }

  /** The end of a session empties the store, while the page waits for its user's return. */
  #keepView(signal: AbortSignal): void {
    let shown = this.view;
    reaction(
      () => [this.view, selectIsSignedIn(store)] as const,
      ([view, isSignedIn], [_, wasSignedIn]) => {
        if (isSignedIn && !wasSignedIn) store.taskManagement.setActiveTabKey(shown);
        else if (isSignedIn) shown = view;
      },
      { signal },
    );
  }

  #load(): void {
    store.tasks.setTasksQuery(this.#query);
    void service("ITaskService").reloadTasks();
  }

  async #mayDiscard(reason: "default" | "switch"): Promise<boolean> {
    return this.#openEditor?.showCancelEditDialog(reason) ?? true;
  }

  @action
  #openEditorFor(task: Partial<Task>): void {
    const editor = new TaskEditorModel(task, {
      onAfterTaskCreate: (created) => this.#announce(created),
      onAfterTaskDelete: this.onAfterTaskDelete,
      // A save that ends late must not close the task that was opened meanwhile.
      onEditorClose: () => this.editor === editor && this.closeEditor(),
    });
    this.#openedBy = presentUser();
    this.editor = editor;
    this.isDrawerOpen = true;
    store.tasks.setPendingTaskEditorSelectedTaskId("");
  }

  #announce({ id, assigneeUserId, assigneePartnerId }: Task): void {
    if (this.view === "Scheduler" && !assigneeUserId && !assigneePartnerId)
      dispatchPageEvent("showNewUnassignedTask", { createdTaskId: id });
  }

  /** Opens the task that another screen has asked for, in a fresh list from which nothing hides it. */
  async #openPending(id: string | undefined, signal: AbortSignal): Promise<void> {
    if (!id || id === this.selectedId) return;
    this.#dropFilters();
    await this.#freshList();
    if (!selectTaskForDisplayById(store, id) && selectTasksFormQuery(store).id) {
      store.tasks.setTasksFormQuery({});
      await this.#freshList();
    }
    if (signal.aborted || selectPendingTaskEditorState(store).selectedTaskId !== id) return;
    store.tasks.setPendingTaskEditorSelectedTaskId("");
    await this.openTask(id);
  }

  @action
  #dropFilters(): void {
    this.setSearch("");
    if (this.view === "Grid") this.grid.setFilters([]);
  }

  /** After a failure, it waits for the load that succeeds. */
  async #freshList(): Promise<void> {
    this.#load();
    await when(() => selectIsTasksCollectionLoaded(store));
  }
}

function presentUser(): string {
  return memberKey(selectCurrentUser(store) ?? {});
}
