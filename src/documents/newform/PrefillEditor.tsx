/*
 * Shows the controller's value grid in a window; until its values exist, there is no grid and
 * Create stays disabled.
 */
import { Button } from "../../ui/buttons/Button";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { view } from "../../ui/screens";
import { PrefillEditorController } from "./PrefillEditorController";

export default view(PrefillEditorController, (prefill) => (
  <GridWindow
    title="Prefill Data"
    width={640}
    height="100%"
    grid={prefill.values?.grid}
    buttons={
      <Button look="primary" glyph="plus" disabled={!prefill.values} onClick={prefill.confirm}>
        Create
      </Button>
    }
  />
));
