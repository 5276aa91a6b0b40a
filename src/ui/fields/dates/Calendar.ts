import { action, observable, observableRef } from "mobx";
import { addDays } from "../../../base/dates/dates";

/** The open calendar of a date field: the day that the keyboard is at, in the month that is shown. */
export class Calendar {
  @observableRef accessor active: Date;
  /** Months and years are offered in place of days. */
  @observable accessor showsMonths = false;
  /** The user has gone to another day than the one at which it opened. */
  isMoved = false;

  constructor(start: Date) {
    this.active = start;
  }

  @action
  moveDays(days: number): void {
    this.isMoved = true;
    this.active = addDays(this.active, days);
  }

  /** The same day of another month, or that month's last one. */
  @action
  moveMonths(months: number): void {
    const { active } = this;
    const month = new Date(active.getFullYear(), active.getMonth() + months, 1);
    const lastDay = new Date(month.getFullYear(), month.getMonth() + 1, 0).getDate();
    month.setDate(Math.min(active.getDate(), lastDay));
    this.isMoved = true;
    this.active = month;
  }

  @action
  showMonth(month: number): void {
    this.moveMonths(month - this.active.getMonth());
    this.showsMonths = false;
  }

  @action
  toggleMonths(): void {
    this.showsMonths = !this.showsMonths;
  }
}
