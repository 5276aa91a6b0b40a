import { observableRef } from "mobx";
import { clashesBetween, type TaskDecision, taskDecisions } from "../../base/transfer/taskProtocol";
import { applyChanges, changesBetween } from "../../base/values/applyChange";
import { toApiDateTime } from "../../embedded/dates";
import type { Task } from "../../embedded/records/Task";
import { FormModel } from "../controls/FormModel";
import { checkTask, type TaskValues, valuesOf, withStart } from "./taskValues";

/** As it is stored: a task of one day ends at the next midnight. What is no date yet stays as it is typed. */
function storedForm(values: TaskValues): TaskValues {
  return { ...values, endAt: toApiDateTime(values.endAt) || values.endAt };
}

/** The values of a task's editor. Its dates are one period. */
export class TaskForm extends FormModel<TaskValues> {
  /** What others have decided while the user was changing the same: the values as they have stored them. */
  @observableRef accessor others: { readonly [Decision in TaskDecision]?: TaskValues } = {};
  /** The values from which an entered start moves the due date. */
  #entered = this.values;

  constructor(task: Partial<Task>) {
    super(valuesOf(task), checkTask, Boolean(task.id));
  }

  /** Whoever comes back to correct the start gets the due date back that it has moved. */
  enterStart(): void {
    const { startAt, endAt } = this.values;
    if (withStart(this.#entered, startAt).endAt !== endAt) this.#entered = this.values;
  }

  /** Called for each key: what the text was on its way to its end moves no due date. */
  changeStart(startAt: string): void {
    this.change(withStart(this.#entered, startAt), "startAt", "endAt");
  }

  /** What the user has decided stays as a whole: the form says what others have made of it meanwhile. */
  override follow(stored: TaskValues): void {
    const { saved, values } = this;
    super.follow(stored);
    for (const clash of clashesBetween(storedForm(stored), storedForm(saved), storedForm(values))) {
      this.change(Object.fromEntries(taskDecisions[clash].map((name) => [name, values[name]])));
      this.others = { ...this.others, [clash]: stored };
    }
    this.#entered = applyChanges(stored, this.#entered, changesBetween(saved, this.#entered));
  }
}
