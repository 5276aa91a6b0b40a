/*
 * Keeps a grid of rules in step with the conditional styles of a template. Formulas are shown with
 * names and stored with keys, so reading translates one way and #written the other. Changes in the
 * grid and in the property window both end in #save, which replaces the whole list in the
 * template.
 */
import type { ConditionalStyle } from "../../../base/calculation/rules";
import { Collection } from "../../../base/records/Collection";
import { CondStyle } from "../../../data/conditionalStyles/CondStyle";
import type { Template } from "../../../data/templates/Template";
import { type AnyController, ViewController } from "../../../ui/screens";
import { EditorGrid } from "../EditorGrid";
import { fieldList } from "../fieldList";
import { ruleColumns, targetsOf } from "./ruleColumns";

/** What a rule can set: the look of its targets, and their settings. */
const kinds = {
  style: { title: "Style", names: ["background", "color"] },
  config: {
    title: "Config",
    names: [
      "hidden",
      "hideOnPrint",
      "allowBlank",
      "emptyText",
      "readOnly",
      "filterValue",
      "tooltip",
      "rows",
      "minValue",
      "maxValue",
      "skip",
    ],
  },
};

/** The rules that change colours and settings of components while they hold. */
export class ConditionalStylesController extends ViewController<{ template: Template }> {
  readonly template = this.inputs.template;
  readonly fields = fieldList(this.template, "Available Fields for Rules");
  /**
   * Must stand before the grid, whose columns take it while the class fields are initialised.
   */
  readonly #targets = targetsOf(this.template);
  readonly grid = new EditorGrid<CondStyle>({
    source: new Collection(CondStyle),
    store: () => this.#save(),
    hasClipboard: false,
    dragsRows: true,
    takesRows: true,
    emptyText: "No rules yet",
    columns: ruleColumns(this.template, this.#targets),
  });

  constructor(inputs: { template: Template }, parent?: AnyController) {
    super(inputs, parent);
    const { template, grid } = this;
    const read = () =>
      template.conditionalStyles.map(
        (each) => new CondStyle({ ...each, rule: template.translateFormulaKeyToName(each.rule) }),
      );
    grid.show({ stored: () => template.conditionalStyles, read, written: () => this.#written() }, this.ended);
    grid.events.on("click", ({ record, column }) => {
      if (record && (column?.id === "style" || column?.id === "config"))
        void this.editProperties(record, column.id);
    });
  }

  /** Opens the style or the settings of one rule, whichever rules are selected. */
  async editProperties(rule: CondStyle, kind: keyof typeof kinds): Promise<void> {
    // The computed key replaces just one of the two objects: a new style leaves the rule's config
    // as it was.
    const onChange = (values: Record<string, unknown>) => {
      rule.set({ [kind]: values });
      this.#save();
    };
    // Undefined once the rule has left the grid's records, which lets the window tell a deleted
    // rule from one without settings.
    const values = () => (this.grid.source.records.includes(rule) ? rule[kind] : undefined);
    await this.open("vexo-cspropertygrid", { ...kinds[kind], values, onChange });
  }

  #save(): void {
    // Has to run before #written reads the fields, or typed names would be stored in place of
    // keys.
    this.#findNamed();
    this.template.set({ conditionalStyles: this.#written(), dirty: true });
  }

  /** A component can be typed by its name, as in formulas. Keys come first. */
  #findNamed(): void {
    const keys = new Map(this.#targets.map(({ key, name }) => [name, key]));
    // Setting keys after names lets a key overwrite an equal name. If component "a" is named "b"
    // and another has the key "b", a typed "b" stays "b".
    for (const { key } of this.#targets) keys.set(key, key);
    for (const rule of this.grid.source.records)
      rule.set({ fields: rule.fields.map((target) => keys.get(target) ?? target) });
  }

  #written(): ConditionalStyle[] {
    const { template, grid } = this;
    return grid.source.records.map(({ rule, style, config, fields }) => ({
      rule: template.translateFormulaNameToKey(rule ?? ""),
      style,
      config,
      fields,
    }));
  }
}
