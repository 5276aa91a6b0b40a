/*
 * Edits a template's calculations in a grid that shows field names, while the template keeps keys.
 * Rows are translated to names when they are read, and back to keys when they are compared or
 * saved. An edit runs from the grid's store callback to the template, which is also marked dirty.
 * Changes of the template's calculations from elsewhere come back through the grid's show().
 */
import { computed } from "mobx";
import { ClosedForm } from "../../../base/calculation/ClosedForm";
import { Collection } from "../../../base/records/Collection";
import { text, value } from "../../../base/records/fields";
import { record } from "../../../base/records/record";
import type { Calculation } from "../../../base/templates/translateKeys";
import type { Template } from "../../../data/templates/Template";
import { listColumn } from "../../../ui/grid/columns/kinds/listColumn";
import { rowNumberColumn } from "../../../ui/grid/columns/kinds/rowNumberColumn";
import { textColumn } from "../../../ui/grid/columns/kinds/textColumn";
import { type AnyController, ViewController } from "../../../ui/screens";
import { pickAtOnce } from "../../properties/pickAtOnce";
import { EditorGrid } from "../EditorGrid";
import { fieldList } from "../fieldList";
import { renderFormula, renderTarget } from "../formulaDisplay";
import { missingAnswer } from "../missingAnswer";

/** A calculation, with names in place of keys. */
class CalculationRow extends record({
  type: value<string | null>(null),
  display: text(""),
  formula: text(""),
}) {}

/**
 * A field is stored as null, not as a word, so null has to be a choice of its own here.
 */
const types = [
  { t: "Field", v: null },
  { t: "Variable", v: "variable" },
];

/** The formulas that fill a template's fields and variables. */
export class CalculationsController extends ViewController<{ template: Template }> {
  readonly template = this.inputs.template;
  readonly fields = fieldList(this.template, "Available Fields for Formulas");
  readonly grid: EditorGrid<CalculationRow> = new EditorGrid<CalculationRow>({
    source: new Collection(CalculationRow),
    store: () => this.#saveCalculations(),
    dragsRows: true,
    takesRows: true,
    emptyText: "No formulas yet",
    columns: [
      rowNumberColumn(),
      listColumn({
        dataIndex: "type",
        text: "Type",
        width: 110,
        items: types,
        valueField: "v",
        // Pasted text is compared without case or outer blanks: " VARIABLE " gives "variable".
        // Other text, even an empty cell, gives null and so makes the row a field.
        toText: (type) => (type === "variable" ? "Variable" : "Field"),
        parse: (pasted) => (pasted.trim().toLowerCase() === "variable" ? "variable" : null),
        editor: { editable: false, emptyText: "Field" },
        prepareEditor: pickAtOnce(() => this.grid),
      }),
      textColumn({
        dataIndex: "display",
        text: "Target",
        flex: 1,
        minWidth: 140,
        cellWrap: true,
        editor: { allowBlank: false, ariaLabel: "Target" },
        render: (_, row) => renderTarget(row.display, this.template, this.isTaken(row)),
      }),
      textColumn({
        dataIndex: "formula",
        text: "Formula",
        flex: 2,
        minWidth: 220,
        cellWrap: true,
        editor: { ariaLabel: "Formula" },
        render: (_, { display, formula }) => {
          // The warning about a circle goes first; missingAnswer is asked only when there is none.
          const circular = this.#isCircular(display) ? "It follows from its own result." : undefined;
          return renderFormula(formula, this.template, circular ?? missingAnswer(formula, this.template));
        },
      }),
    ],
  });

  /** The targets of formulas that follow from themselves. */
  @computed get circularTargets(): ReadonlySet<string> {
    // The form gets no data, since circles depend on the formulas alone. Targets are put in
    // braces, "total" as "{total}", because #isCircular looks up a translated display text in that
    // form.
    const { calculations } = new ClosedForm({ data: [], files: [] }, this.template);
    const circular = calculations.formulas.filter((formula) => calculations.isCircular(formula));
    return new Set(circular.map(({ target }) => `{${target}}`));
  }

  /** Whether a variable has the key of a field: formulas that name the field would read the variable. */
  isTaken({ type, display }: Pick<CalculationRow, "type" | "display">): boolean {
    const { keyMap } = this.template;
    // The name is turned into a key before comparing: a variable whose target becomes "{age}" is
    // taken if keyMap has the key "age". Rows of type null never are.
    const target = this.template.translateFormulaNameToKey(display);
    return type === "variable" && keyMap.some(({ key }) => `{${key}}` === target);
  }

  /**
   * The fields above are initialized as soon as super() returns, so template and grid exist from
   * there on.
   */
  constructor(inputs: { template: Template }, parent?: AnyController) {
    super(inputs, parent);
    const { template, grid } = this;
    const read = () =>
      template.calculations.map(
        ({ type, display, formula }) =>
          new CalculationRow({
            type,
            display: template.translateFormulaKeyToName(display),
            formula: template.translateFormulaKeyToName(formula),
          }),
      );
    // Both sides of the comparison are in keys. After a save from this grid they agree and the
    // rows stay; a differing template replaces them. `ended` stops the following.
    grid.show({ stored: () => template.calculations, read, written: () => this.#written() }, this.ended);
    grid.editOnEnter("formula");
  }

  #isCircular(display: string): boolean {
    return this.circularTargets.has(this.template.translateFormulaNameToKey(display));
  }

  #saveCalculations(): void {
    this.template.set({ calculations: this.#written(), dirty: true });
  }

  /**
   * The order of the rows is the stored order, so dragging a row changes the result as well.
   */
  #written(): Calculation[] {
    const { template } = this;
    return this.grid.source.records.map(({ type, formula, display }) => ({
      type,
      formula: template.translateFormulaNameToKey(formula),
      display: template.translateFormulaNameToKey(display),
    }));
  }
}
