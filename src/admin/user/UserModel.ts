/*
 * Turns a user record into values that suit form fields and writes each choice straight back to
 * the record. The delay and its unit are held here, because minutes alone can't tell 1 day from 24
 * hours. Both setters and the constructor go through one private method, which keeps the record's
 * minutes in step with the pair.
 */
import { action, observable } from "mobx";
import type { ManageUser } from "../../data/users/ManageUser";

export const numberFormats = [
  { id: 1, name: "0,000.00", decimalSeparator: ".", thousandSeparator: "," },
  { id: 2, name: "0.000,00", decimalSeparator: ",", thousandSeparator: "." },
];

const HOUR = 60;
const DAY = 24 * HOUR;

export const delayUnits = [
  { minutes: HOUR, name: "Hours" },
  { minutes: DAY, name: "Days" },
];

/** A user's settings as the window shows them: two separators as one format, minutes as hours or days. */
export class UserModel {
  @observable accessor #delay: number | null = null;
  @observable accessor #delayUnit = HOUR;

  /** What the reminder's delay was rounded to, which is nobody's change. */
  readonly #delayAtFirst: number;

  constructor(readonly user: ManageUser) {
    // Whole hours only: 90 / 60 = 1.5 rounds to 2, giving 120, and 29 gives 0. Days are used only
    // for exact multiples, so 2160 shows as 36 hours.
    const minutes = Math.round((user.notificationReminderDelay ?? 0) / HOUR) * HOUR;
    const unit = minutes > 0 && minutes % DAY === 0 ? DAY : HOUR;
    this.#setDelay(minutes / unit || null, unit);
    // Read after the call above, so this is the rounded value and not the stored one.
    this.#delayAtFirst = user.notificationReminderDelay ?? 0;
  }

  /** Whether the user has changed anything. */
  get isEdited(): boolean {
    const { changedFields, notificationReminderDelay } = this.user;
    // Compared by value, since the rounding alone can put the delay among the changed fields.
    const hasNewDelay = (notificationReminderDelay ?? 0) !== this.#delayAtFirst;
    return hasNewDelay || changedFields.some((name) => name !== "notificationReminderDelay");
  }

  get numberFormat(): number {
    return numberFormats.find((format) => format.decimalSeparator === this.user.decimalSeparator)?.id ?? 1;
  }

  set numberFormat(id: number) {
    // An unknown id falls back to the user's own separators, so nothing changes.
    const { decimalSeparator, thousandSeparator } = numberFormats.find((each) => each.id === id) ?? this.user;
    this.user.set({ decimalSeparator, thousandSeparator }, "edit");
  }

  get delay(): number | null {
    return this.#delay;
  }

  set delay(delay: number | null) {
    this.#setDelay(delay, this.#delayUnit);
  }

  /** In minutes. */
  get delayUnit(): number {
    return this.#delayUnit;
  }

  set delayUnit(unit: number | null) {
    // The number stays and the minutes follow: 2 hours switched to days becomes 2880 minutes.
    this.#setDelay(this.#delay, unit ?? HOUR);
  }

  @action
  #setDelay(delay: number | null, unit: number): void {
    this.#delay = delay;
    this.#delayUnit = unit;
    const minutes = Math.round((delay ?? 0) * unit);
    // Null and 0 both mean no reminder, so a record without a delay isn't marked as changed.
    if (minutes !== (this.user.notificationReminderDelay ?? 0))
      this.user.set({ notificationReminderDelay: minutes }, "edit");
  }
}
