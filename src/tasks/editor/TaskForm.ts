import { withOnePeriod } from "../../base/transfer/taskProtocol";
import type { Task } from "../../embedded/records/Task";
import { FormModel } from "../controls/FormModel";
import { checkTask, type TaskValues, valuesOf, withStart } from "./taskValues";

/** The values of a task's editor. Its dates are one period. */
export class TaskForm extends FormModel<TaskValues> {
  /** The values when the start was entered. */
  #entered = this.values;

  constructor(task: Partial<Task>) {
    super(valuesOf(task), checkTask, Boolean(task.id));
  }

  enterStart(): void {
    this.#entered = this.values;
  }

  /** Called for each key: what the text was on its way to its end moves no due date. */
  changeStart(startAt: string): void {
    this.change(withStart(this.#entered, startAt), "startAt", "endAt");
  }

  override follow(stored: TaskValues): void {
    const { saved, values } = this;
    super.follow(stored);
    this.change(withOnePeriod(this.values, stored, saved, values));
  }
}
