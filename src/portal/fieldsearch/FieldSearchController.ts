/*
 * Turns the rows of a value grid into search conditions and back. The constructor hands the
 * template's searchable fields to the base class's `setup`, with the conditions that hold now as
 * default values. Applying finishes the open edit, refuses values that don't fit their field's
 * type, and answers with plain conditions, then ranges, then conditions on unknown fields.
 * Clearing empties the rows but leaves the window open, so nothing changes for the caller until
 * the filters are applied.
 */
import { action } from "mobx";
import { fieldsIn } from "../../base/templates/fieldValues";
import type { KeyMapRow } from "../../base/templates/KeyMapRow";
import { html } from "../../base/text/html";
import type { FieldValueEntry } from "../../data/filters/FieldValueEntry";
import type { Template } from "../../data/templates/Template";
import { accessibleComponents, type ComponentTest } from "../../forms/valueGrid/accessibleComponents";
import { DataValuesViewController } from "../../forms/valueGrid/DataValuesViewController";
import { formatValue, type ValueRow } from "../../forms/valueGrid/ValueRow";
import type { AnyController } from "../../ui/screens";
import { UI } from "../../ui/UI";

export interface FieldSearchInputs {
  template: Template;
  /** The conditions that hold now. */
  fieldValues: readonly FieldValueEntry[];
}

/** Asks for conditions on the indexed fields of one template. */
export class FieldSearchController extends DataValuesViewController<FieldSearchInputs, FieldValueEntry[]> {
  /**
   * Holds the whole key map, not just the searchable fields, so that `#entriesOf` can find display
   * fields that have no row here. It reads `inputs`, which is there because field initializers run
   * after `super`.
   */
  readonly #fields = new Map(this.inputs.template.keyMap.map((field) => [field.key, field]));
  /** Conditions on fields that this device doesn't know yet. */
  #others = this.inputs.fieldValues.filter(({ key }) => !this.#fields.has(key));

  constructor(inputs: FieldSearchInputs, parent?: AnyController) {
    super(inputs, parent);
    const { template, fieldValues } = inputs;
    const fields = fieldsIn(template.keyMap).filter(isSearchable);
    if (!fields.length) {
      UI.ghostMsg("Template has no indexed fields.");
      this.end();
      return;
    }
    void this.setup(template, fields, {
      dynamicFieldAsTagField: true,
      filterUniqueListItems: true,
      listTypeWidgetAsMulti: true,
      ignoreFieldValidation: true,
      rangeInputForDateTimeField: true,
      defaultValues: fieldValues,
      nameColumn: { text: "Field", width: 250 },
    });
  }

  applyFiltersAndClose = (): void => {
    if (!this.completeEdit()) return;
    // Null means that the text can't be read as the field's type. Other empty results pass here
    // and are dropped later.
    const unread = this.rows.flatMap((row) =>
      row.values
        .filter((value) => formatValue(value, row.field.type) === null)
        .map((value) => html`${row.displayName()}: "${String(value)}" is no ${row.field.type}.`),
    );
    if (unread.length) {
      UI.ghostMsg(unread[0]);
      return;
    }
    const values = this.rows.filter(({ side }) => !side).flatMap((row) => this.#entriesOf(row));
    this.answerWith([...values, ...rangesOf(this.rows), ...this.#others]);
  };

  @action
  removeAllFilters(): void {
    this.values?.grid.editing.cancel();
    // Without this, conditions that no row shows would come back with the next answer.
    this.#others = [];
    for (const { editor } of this.rows) editor.setValue(null);
  }

  /** Fields that are hidden on their pages can be searched, too. */
  protected override getComponentsAccessibleFunction({ accessRestriction }: Template): ComponentTest {
    return accessibleComponents(accessRestriction);
  }

  /** What was typed, not picked, may be the stored value or the text shown for it: it is searched as both. */
  #entriesOf(row: ValueRow): FieldValueEntry[] {
    const { field } = row;
    // A field `city` has its shown text in `city-display`, if the template has such a field.
    const display = this.#fields.get(`${field.key}-display`);
    return row.values.flatMap((entered) => {
      const value = formatValue(entered, field.type);
      if (!value) return [];
      // Typing "Oslo" for `city` gives two conditions, on `city` and on `city-display`. If the
      // window is opened with both, both are made again; if it was opened with `city` alone, it
      // stays one.
      const isPicked =
        !display || row.isListed(entered) || (this.#held(field, value) && !this.#held(display, value));
      return (isPicked ? [field] : [field, display]).map((searched) => ({
        ...conditionOn(searched),
        type: field.type,
        value,
      }));
    });
  }

  /** Whether the window was opened with this condition. */
  #held({ key }: KeyMapRow, value: unknown): boolean {
    return this.inputs.fieldValues.some((entry) => entry.key === key && entry.value === value);
  }
}

function isSearchable({ indexed, name, type }: KeyMapRow): boolean {
  return indexed && Boolean(name) && type !== "file" && type !== "attachment";
}

function rangesOf(rows: readonly ValueRow[]): FieldValueEntry[] {
  // Keyed by the field object itself: the rows for both sides of a range must share it to end up
  // in one entry.
  const ranges = new Map<KeyMapRow, FieldValueEntry>();
  for (const { field, side, values } of rows) {
    const end = side && formatValue(values[0], field.type);
    // The second side is added to a copy of the first. If only one side is filled in, the entry
    // has just that one.
    if (end) ranges.set(field, { ...(ranges.get(field) ?? conditionOn(field)), [side]: end });
  }
  return [...ranges.values()];
}

function conditionOn({ label, name, key, type }: KeyMapRow): FieldValueEntry {
  return { name: label || name, key, type };
}
