/*
 * Tells how the three kinds of tables are drawn: each is a titled box around the same table body,
 * and the kinds differ only in the switches that they hand to it. The views keep no state of their
 * own. Buttons call the table, and as observers they are drawn again when what they read from it
 * changes.
 */
import { observer } from "mobx-react-lite";
import { Button } from "../../../ui/buttons/Button";
import { drawComponents } from "../../../ui/components/ComponentView";
import { FloatingPanel } from "../../../ui/panels/FloatingPanel";
import { titledBox } from "../boxes/boxViews";
import { BlockTable } from "./BlockTable";
import { BlockTableBody } from "./BlockTableBody";
import { ChemicalTable } from "./ChemicalTable";
import type { DeviationPicker } from "./DeviationPicker";
import { MeasurementTable } from "./MeasurementTable";

const LOOK = "text";

drawComponents(BlockTable, (table) => titledBox(table, <BlockTableBody table={table} />));

// The switch for picking is left out with absolute values, as its steps are deviations. The steps
// float above the table only while it has a picker.
drawComponents(MeasurementTable, (table) =>
  titledBox(
    table,
    <>
      <BlockTableBody
        table={table}
        blockTools={!table.absoluteValues && <PickSwitch table={table} />}
        rowTools={<UnitSwitch table={table} />}
      />
      {table.picker && <Steps picker={table.picker} />}
    </>,
  ),
);

// Methods belong to the parameters: where these are read-only, there is no switch to edit them.
drawComponents(ChemicalTable, (table) =>
  titledBox(
    table,
    <BlockTableBody table={table} blockTools={!table.parametersReadOnly && <MethodSwitch table={table} />} />,
  ),
);

const PickSwitch = observer(({ table }: { table: MeasurementTable }) => (
  <Button
    look={LOOK}
    glyph="hand-point-up"
    tip="A press on a value offers steps to count it up and down"
    pressed={table.isPicking}
    onClick={() => table.set({ isPicking: !table.isPicking })}
  >
    Pick Values
  </Button>
));

/**
 * Pressed means inches; the table itself decides what the other unit is.
 */
const UnitSwitch = observer(({ table }: { table: MeasurementTable }) => (
  <Button
    look={LOOK}
    glyph="ruler"
    tip="Shows fractions of inches"
    pressed={table.format === "imperial"}
    onClick={() => table.switchUnits()}
  >
    cm/inch
  </Button>
));

const MethodSwitch = observer(({ table }: { table: ChemicalTable }) => (
  <Button
    look={LOOK}
    glyph="pen"
    pressed={table.methodEditable}
    onClick={() => table.editMethods(!table.methodEditable)}
  >
    Edit Methods
  </Button>
));

/** From far below to far above, the darker the farther down. */
const Steps = observer(({ picker }: { picker: DeviationPicker }) => (
  <FloatingPanel
    at={picker.at}
    align="b-t?"
    label="Deviation"
    className="deviation-steps"
    takesFocus
    onClose={() => picker.table.endPicking()}
  >
    {picker.steps.map((step) => (
      <button key={step.text} type="button" onClick={() => picker.add(step)}>
        {step.text}
      </button>
    ))}
  </FloatingPanel>
));
