/*
 * Connects CalculationsController to the shared formula window, where each row is a "Formula".
 */
import { view } from "../../../ui/screens";
import { FormulaWindow } from "../FormulaWindow";
import { CalculationsController } from "./CalculationsController";

export default view(CalculationsController, (editor) => (
  <FormulaWindow title="Calculations" editor={editor} row="Formula" />
));
