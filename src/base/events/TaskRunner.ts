export interface Task {
  /** The callback itself when not given. */
  id?: unknown;
  callback: () => unknown;
  /** Higher runs first. */
  priority?: number;
  group?: string;
  /** Goes before tasks of another priority, and replaces the later tasks of its id. */
  main?: boolean;
}

type Queued = Required<Task>;

/** Runs named tasks one after another. Whoever asks for a run that is under way shares its outcome. */
export class TaskRunner {
  readonly #queue = new Set<Queued>();
  readonly #runsById = new Map<unknown, Promise<unknown>>();
  readonly #runsByGroup = new Map<unknown, Promise<unknown>>();

  /** Nothing more is started once `until` is aborted. */
  constructor(readonly until?: AbortSignal) {}

  get taskList(): readonly Task[] {
    return [...this.#queue];
  }

  add({ callback, id = callback, priority = 0, group = "default", main = false }: Task): void {
    this.#queue.add({ id, callback, priority, group, main });
  }

  /** Runs the work at once, unless work of this id is under way: then it returns that one's result. */
  share<T>(id: unknown, callback: () => Promise<T>): Promise<T> {
    if (!this.#runsById.has(id)) this.add({ id, callback, main: true });
    return this.run(id) as Promise<T>;
  }

  /** Resolves with the one task's result, or with the list of results when there are several; failures likewise. */
  run(id: unknown): Promise<unknown> {
    return this.#start(this.#runsById, id, (task) => task.id === id);
  }

  runByGroup(group: string): Promise<unknown> {
    return this.#start(this.#runsByGroup, group, (task) => task.group === group);
  }

  runAll(): Promise<unknown> {
    return this.#start(this.#runsByGroup, undefined, () => true);
  }

  #start(runs: Map<unknown, Promise<unknown>>, key: unknown, belongs: (task: Queued) => boolean) {
    const running = runs.get(key);
    if (running) return running;
    const tasks = [...this.#queue].filter(belongs);
    for (const task of tasks) this.#queue.delete(task);
    const isSingle = tasks.length === 1 || (runs === this.#runsById && Boolean(tasks[0]?.main));
    const run = this.#perform(withoutReplaced(tasks.sort(byPriority)), isSingle).finally(() =>
      runs.delete(key),
    );
    runs.set(key, run);
    return run;
  }

  async #perform(tasks: readonly Queued[], isSingle: boolean): Promise<unknown> {
    const results: unknown[] = [];
    const errors: unknown[] = [];
    for (const { callback } of tasks) {
      if (this.until?.aborted) break;
      try {
        results.push(await callback());
      } catch (error) {
        errors.push(error);
      }
    }
    if (errors.length) throw isSingle ? errors[0] : errors;
    return isSingle ? results[0] : results;
  }
}

function byPriority(a: Queued, b: Queued): number {
  if (a.priority === b.priority) return 0;
  return Number(b.main) - Number(a.main) || b.priority - a.priority;
}

function withoutReplaced(tasks: readonly Queued[]): Queued[] {
  const taken = new Set<unknown>();
  return tasks.filter(({ id, main }) => {
    if (taken.has(id)) return false;
    if (main) taken.add(id);
    return true;
  });
}
