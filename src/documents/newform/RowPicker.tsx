/*
 * Shows the picker's grid in a window that can be maximized, with one button to confirm the ticked
 * rows.
 */
import { observer } from "mobx-react-lite";
import { counted } from "../../base/text/counted";
import { Button } from "../../ui/buttons/Button";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { view } from "../../ui/screens";
import { RowPickerController } from "./RowPickerController";

export default view(RowPickerController, (picker) => (
  <GridWindow
    grid={picker.grid}
    title="Merge Selection"
    width={900}
    height="100%"
    maximizable
    buttons={<Confirm picker={picker} />}
  />
));

/**
 * An observer of its own, so that ticking a row renders just the button again. With no row ticked
 * it is disabled.
 */
const Confirm = observer(({ picker }: { picker: RowPickerController }) => {
  const { length } = picker.selection.records;
  return (
    <Button look="primary" disabled={!length} onClick={picker.confirm}>
      Create From {counted(length, "Selected Row")}
    </Button>
  );
});
