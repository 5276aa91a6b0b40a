/*
 * Shows the rules of ConditionalStylesController in a formula window, with "Rule" as the row's
 * name.
 */
import { view } from "../../../ui/screens";
import { FormulaWindow } from "../FormulaWindow";
import { ConditionalStylesController } from "./ConditionalStylesController";

export default view(ConditionalStylesController, (editor) => (
  <FormulaWindow title="Conditional Styles" editor={editor} row="Rule" />
));
