/*
 * Puts the controller's property grid into a narrow window whose title comes from the inputs.
 */
import { GridWindow } from "../../../ui/grid/view/GridWindow";
import { view } from "../../../ui/screens";
import { RulePropertiesController } from "./RulePropertiesController";

export default view(RulePropertiesController, ({ inputs, grid }) => (
  <GridWindow title={inputs.title} grid={grid} width={400} className="rule-properties" />
));
