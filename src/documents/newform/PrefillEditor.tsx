import { Button } from "../../ui/buttons/Button";
import { Grid } from "../../ui/grid/view/Grid";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import { PrefillEditorController } from "./PrefillEditorController";

export default view(PrefillEditorController, (prefill) => (
  <Window
    title="Prefill Data"
    width={640}
    height="100%"
    onClose={() => prefill.close()}
    buttons={
      <Button look="primary" glyph="plus" disabled={!prefill.values} onClick={prefill.confirm}>
        Create
      </Button>
    }
  >
    {prefill.values && <Grid grid={prefill.values.grid} label="Fields" />}
  </Window>
));
