import { Button } from "../../../ui/buttons/Button";
import { view } from "../../../ui/screens";
import { FormulaWindow } from "../FormulaWindow";
import { CalculationsController } from "./CalculationsController";

export default view(CalculationsController, (editor) => (
  <FormulaWindow
    title="Calculations"
    fields={editor.fields}
    grid={editor.grid}
    onClose={() => editor.close()}
    buttons={
      <>
        <Button glyph="trash-can" disabled={!editor.grid.selected} onClick={() => editor.removeFormula()}>
          Delete Formula
        </Button>
        <Button glyph="plus" look="primary" onClick={() => editor.grid.add()}>
          Add Formula
        </Button>
      </>
    }
  />
));
