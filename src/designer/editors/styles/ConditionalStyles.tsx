import { Button } from "../../../ui/buttons/Button";
import { view } from "../../../ui/screens";
import { FormulaWindow } from "../FormulaWindow";
import { ConditionalStylesController } from "./ConditionalStylesController";

export default view(ConditionalStylesController, (editor) => (
  <FormulaWindow
    title="Conditional Styles"
    fields={editor.fields}
    grid={editor.grid}
    onClose={() => editor.close()}
    buttons={
      <>
        <Button glyph="trash-can" disabled={!editor.grid.selected} onClick={() => editor.removeRule()}>
          Delete Rule
        </Button>
        <Button glyph="plus" look="primary" onClick={() => editor.grid.add()}>
          Add Rule
        </Button>
      </>
    }
  />
));
