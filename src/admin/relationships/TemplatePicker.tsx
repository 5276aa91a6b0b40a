/*
 * Lets the user pick one template from the list its opener passes in. Choosing a row calls
 * `choose`, which closes the screen with that template as the result.
 */
import type { Template } from "../../data/templates/Template";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { ViewController, view } from "../../ui/screens";
import { choiceList } from "./choiceList";

class TemplatePickerController extends ViewController<{ templates: readonly Template[] }, Template> {
  readonly grid = choiceList<Template>({
    records: () => this.inputs.templates,
    nameOf: (template) => template.name,
    choose: (template) => this.close(template),
    emptyText: "No templates.",
  });
}

export default view(TemplatePickerController, ({ grid }: TemplatePickerController) => (
  <GridWindow title="Select Template" grid={grid} width={400} height="100%" />
));
