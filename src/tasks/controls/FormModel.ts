import { action, compareStructural, computed, observable, observableRef } from "mobx";
import { mayHaveArrived } from "../../base/transfer/http";
import { applyChanges, changesBetween, recordSince } from "../../base/values/applyChange";
import { nanoId } from "../../base/values/ids";
import type { FieldProps } from "../../embedded/controls/ControlledField";
import { translate as t } from "../../embedded/translations/useTranslate";

export type Errors<Values> = { [Name in keyof Values]?: string };

/** The values of an editor's form. They are checked at every change; a fault shows once its field has been changed. */
export class FormModel<Values extends object> {
  /** Distinguishes editors, also those of new records. */
  readonly key = nanoId();
  @observableRef accessor values: Values;
  @observable accessor isSubmitting = false;
  @observableRef protected accessor saved: Values;
  /** What was sent, and may have arrived although no answer says so: what is taken back since is a change, too. */
  @observableRef private accessor sent: readonly Values[] = [];
  @observableRef private accessor touched: readonly (keyof Values)[] = [];

  /** A stored record shows its faults from the start. */
  constructor(
    saved: Values,
    private readonly check: (values: Values) => Errors<Values>,
    isStored: boolean,
  ) {
    this.values = saved;
    this.saved = saved;
    if (isStored) this.touched = this.#names;
  }

  @computed get isDirty(): boolean {
    return !compareStructural(this.values, this.#before);
  }

  @computed get errors(): Errors<Values> {
    return this.check(this.values);
  }

  get canSubmit(): boolean {
    return this.isDirty && !this.isSubmitting && !Object.values(this.errors).some(Boolean);
  }

  /** For the mask over the fields: the editor closes after the save, and would take along what was typed meanwhile. */
  get maskText(): string | undefined {
    return this.isSubmitting ? t("mask.saving") : undefined;
  }

  /** Ties a field to one of the values. */
  field<Name extends keyof Values>(name: Name): FieldProps<Values[Name]> {
    return {
      value: this.values[name],
      error: this.touched.includes(name) ? this.errors[name] : undefined,
      onChange: (value) => this.change({ ...this.values, [name]: value }, name),
    };
  }

  /** Changes values, and shows the faults of the named ones from now on. */
  @action
  change(changes: Partial<Values>, ...touched: (keyof Values)[]): void {
    this.values = { ...this.values, ...changes };
    this.touched = [...new Set([...this.touched, ...touched])];
  }

  /** Takes over a newer state of the same record. What the user has changed stays, and of lists, what others have. */
  @action
  follow(saved: Values): void {
    this.values = applyChanges(saved, this.values, changesBetween(this.#before, this.values));
    this.sent = this.sent.map((sent) => applyChanges(saved, sent, changesBetween(this.saved, sent)));
    this.saved = saved;
  }

  @action
  reset(): void {
    this.values = this.saved;
    this.sent = [];
  }

  /** After a failure, which the caller gets, the values stay and still count as changed. */
  async submit(save: (values: Values, before: Values) => Promise<void>): Promise<void> {
    if (!this.canSubmit) return;
    const { values } = this;
    this.#setSubmitting(true);
    try {
      await save(values, this.#before);
      this.saved = values;
      this.sent = [];
    } catch (error) {
      if (mayHaveArrived(error)) this.sent = [...this.sent, values];
      throw error;
    } finally {
      this.#setSubmitting(false);
    }
  }

  /** What was sent last, if the server may have it although no answer says so. */
  get perhapsStored(): Values | undefined {
    return this.sent.at(-1);
  }

  /** The state that the present values are told from. */
  get #before(): Values {
    return recordSince(this.saved, this.sent, this.values);
  }

  get #names(): (keyof Values)[] {
    return Object.keys(this.saved) as (keyof Values)[];
  }

  @action
  #setSubmitting(isSubmitting: boolean): void {
    this.isSubmitting = isSubmitting;
  }
}

/** What is wrong with a name or a title, if anything. */
export function checkName(
  text: string,
  field: string,
  length = Number.POSITIVE_INFINITY,
): string | undefined {
  if (!text) return t("validation.required", { field });
  if (text.length > length) return t("validation.max-length", { field, length });
  return text.trim() ? undefined : t("validation.blank", { field });
}
