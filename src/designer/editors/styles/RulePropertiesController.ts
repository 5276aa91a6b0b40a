/*
 * Edits the style or the settings of one rule as a grid with a row for each property. The rows are
 * built once; an edit goes out through onChange, and a reaction brings changes from outside back
 * into the rows. What values() gives at the moment of an edit is the base for the new object, so
 * changes made elsewhere to other properties survive.
 */
import { reaction } from "mobx";
import { whenPageHides } from "../../../base/page/whenPageHides";
import { Collection } from "../../../base/records/Collection";
import { isEmpty } from "../../../base/values/isEmpty";
import { isSameData } from "../../../base/values/isSameData";
import { Property } from "../../../data/conditionalStyles/Property";
import { checkColumn } from "../../../ui/grid/columns/kinds/checkColumn";
import { GridModel } from "../../../ui/grid/GridModel";
import { editorOf } from "../../../ui/properties/editorOf";
import { renderValue } from "../../../ui/properties/renderValue";
import { type AnyController, ViewController } from "../../../ui/screens";
import { UI } from "../../../ui/UI";
import { propertyCatalog } from "../../catalog/propertyCatalog";
import { pickAtOnce } from "../../properties/pickAtOnce";
import { RULE_RESULT } from "./ruleColumns";

type Values = Record<string, unknown>;

export interface RulePropertiesInputs {
  title: string;
  /** The properties that can be set, in the order in which they are listed. */
  names: readonly string[];
  /** What the rule gives now; nothing when another tab has deleted it. Null stands for the rule's result. */
  values(): Readonly<Values> | undefined;
  /**
   * Gets the complete new object, not just the property that was edited.
   */
  onChange(values: Values): void;
}

/** The style or the settings that one rule gives its targets. */
export class RulePropertiesController extends ViewController<RulePropertiesInputs> {
  readonly #rows = new Collection(Property);
  readonly grid: GridModel<Property> = new GridModel<Property>({
    source: this.#rows,
    fullHeight: true,
    columnLines: true,
    columns: [
      {
        id: "name",
        text: "Name",
        width: 150,
        sortable: false,
        value: (row) => descriptorOf(row).displayName ?? row.name,
      },
      checkColumn({
        dataIndex: "is_null",
        text: "Rule\nResult",
        width: 70,
        sortable: false,
        filter: false,
        // Ticking and unticking both clear the value, so a row that takes the rule's result holds
        // none of its own.
        changes: (isResult) => ({ is_null: isResult, value: null }),
      }),
      {
        dataIndex: "value",
        text: "Value",
        flex: 1,
        sortable: false,
        render: (value, row) =>
          row.is_null ? RULE_RESULT : !isEmpty(value) && (descriptorOf(row).renderer ?? renderValue)(value),
        // A row that takes the rule's result has no editor until its box is unticked.
        editor: (row) => (row.is_null ? undefined : editorOf(descriptorOf(row), row.value)),
        prepareEditor: pickAtOnce(() => this.grid),
      },
    ],
  });

  constructor(inputs: RulePropertiesInputs, parent?: AnyController) {
    super(inputs, parent);
    const { names } = inputs;
    const values = inputs.values() ?? {};
    // The Set keeps a name at its first place: the listed names come first, and stored ones that
    // aren't listed follow, so that they can still be seen.
    const all = new Set([...names, ...Object.keys(values)]);
    this.#rows.add(...Array.from(all, (name) => new Property({ name, value: values[name] })));
    // The first values don't trigger this, as the rows already hold them.
    reaction(
      () => inputs.values(),
      (next) => this.#follow(next),
      { signal: this.ended },
    );
    whenPageHides(() => this.grid.editing.flush(), { first: true, until: this.ended });
    const { events, focus } = this.grid;
    events.on("edit", ({ record }) => this.#onEdit(record));
    // A row is edited in its value, wherever it is clicked or reached.
    events.on("click", ({ record, part }) => (record && part !== "toggle" ? this.#edit(record) : true));
    events.on("key", ({ key }) => {
      const step = { ArrowLeft: -1, ArrowRight: 1 }[key];
      if (step) focus.move(step, 0);
      // Index 1 is the checkbox column only while the name column is shown before it, so
      // reordering the columns would make the space key change another one.
      if (key === " " && focus.record)
        this.grid.editing.change(focus.record, this.grid.columns.shown[1], !focus.record.is_null);
      focus.set({ column: -1 });
      return !step;
    });
  }

  /** Another tab can change or delete the rule meanwhile. */
  #follow(values: Readonly<Values> | undefined): void {
    if (!values) {
      UI.ghostMsg("This rule was deleted in another tab.");
      void this.close();
      return;
    }
    for (const row of this.#rows.records) {
      const value = values[row.name ?? ""];
      // A missing value and null count as equal here, and is_null alone tells them apart: null
      // means the rule's result, a missing one that nothing is set. Rows that already agree are
      // left alone, as after an edit in this window.
      if (!isSameData(value ?? null, row.value ?? null) || row.is_null !== (value === null))
        row.set({ value, is_null: value === null });
    }
  }

  #edit(row: Property): false {
    const { selection, focus, editing, columns } = this.grid;
    const column = columns.find("value")!;
    selection.select(row);
    focus.set({ row, column });
    editing.start(row, column);
    return false;
  }

  #onEdit({ name = "", value, is_null }: Property): void {
    // The edited property is taken out and put back only if it has a value or takes the rule's
    // result. Emptying color in { color: "red", rows: 2 } thus leaves { rows: 2 }.
    const { [name]: _before, ...others } = this.inputs.values() ?? {};
    this.inputs.onChange(is_null || !isEmpty(value) ? { ...others, [name]: is_null ? null : value } : others);
  }
}

/**
 * The empty object lets a stored property without a catalog entry be listed under its own name.
 */
function descriptorOf({ name = "" }: Property) {
  return propertyCatalog[name] ?? {};
}
