/*
 * Loads the choices for the relationship settings in one batch and offers each list as `Names`,
 * which read the current lists when asked and so can be made before loading.
 */
import { observableRef } from "mobx";
import { Request } from "../../core/requests/Request";
import { type Named, Names } from "../../ui/grid/columns/Names";

/**
 * The order links answers to names: the answer at index 1 is the list that `#namesAt("target")`
 * finds.
 */
const paths = ["action", "target", "source-restrictions", "target-restrictions", "operation"] as const;
type Path = (typeof paths)[number];

/** What the server offers for the settings of a relationship. A list that can't be loaded stays empty. */
export class MergeOptions {
  @observableRef accessor #lists: readonly (readonly Named<number>[])[] = [];
  readonly actions = this.#namesAt("action");
  readonly targets = this.#namesAt("target");
  readonly sourceRestrictions = this.#namesAt("source-restrictions");
  readonly targetRestrictions = this.#namesAt("target-restrictions");
  readonly operations = this.#namesAt("operation");

  async load(): Promise<void> {
    const requests = paths.map((path) => ({ url: `template/merge/${path}`, accepts: Array.isArray }));
    const answers = await Request.batch<Named<number>[]>(requests);
    // Answers are judged singly, so one failed request leaves the other lists filled.
    this.#lists = answers.map((answer) => (answer.status === "fulfilled" ? answer.value : []));
  }

  #namesAt(path: Path): Names<number> {
    return new Names(() => this.#lists[paths.indexOf(path)] ?? []);
  }
}
