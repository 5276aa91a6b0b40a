import { observableRef } from "mobx";
import { hasTwoPlans } from "../../base/transfer/taskProtocol";
import { applyChanges, changesBetween } from "../../base/values/applyChange";
import { toApiDateTime } from "../../embedded/dates";
import type { Task } from "../../embedded/records/Task";
import { FormModel } from "../controls/FormModel";
import { checkTask, type TaskValues, valuesOf, withStart } from "./taskValues";

/** As it is stored: a task of one day ends at the next midnight. What is no date yet stays as it is typed. */
function periodOf({ startAt, endAt }: TaskValues) {
  return { startAt, endAt: toApiDateTime(endAt) || endAt };
}

/** The values of a task's editor. Its dates are one period. */
export class TaskForm extends FormModel<TaskValues> {
  /** The days that others have given the task while its user was changing them. */
  @observableRef accessor othersPlan: Pick<TaskValues, "startAt" | "endAt"> | undefined;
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

  /** Days that the user has entered stay together: the form says what others have planned meanwhile. */
  override follow(stored: TaskValues): void {
    const { saved, values } = this;
    super.follow(stored);
    if (hasTwoPlans(periodOf(stored), periodOf(saved), periodOf(values))) {
      this.change({ startAt: values.startAt, endAt: values.endAt });
      this.othersPlan = { startAt: stored.startAt, endAt: stored.endAt };
    }
    this.#entered = applyChanges(stored, this.#entered, changesBetween(saved, this.#entered));
  }
}
