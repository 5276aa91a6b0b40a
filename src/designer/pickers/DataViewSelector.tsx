/*
 * Opens a window with the template's data views and a row for choosing none. Loading starts in the
 * constructor and ends either with the window closing or with the rows passed to `offer` of the
 * base class. A click or key there leads to `choose`, which writes nothing itself: the nodes
 * change when the opener runs the returned `apply`.
 */
import { DataViewInfo } from "../../data/dataViews/DataViewInfo";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { type AnyController, view } from "../../ui/screens";
import { UI } from "../../ui/UI";
import { Choice, type Picked, PickerController, type PickerInputs } from "./PickerController";

/** Lets links lead to one of the template's data views. */
class DataViewSelectorController extends PickerController {
  constructor(inputs: PickerInputs, parent?: AnyController) {
    super(inputs, parent);
    void this.#loadDataViews();
  }

  protected choose({ choiceId: dataViewId, text }: Choice): Picked {
    const { nodes, propName } = this.inputs;
    // Choosing nothing gives a null `dataViewId`, and null `&& text` is null, so both settings are
    // cleared together.
    const changes = { [propName]: dataViewId && text, dataViewId };
    return { apply: () => nodes.forEach((node) => void node.configure(changes)) };
  }

  async #loadDataViews(): Promise<void> {
    const { template, nodes } = this.inputs;
    const { templateId, phantom } = template;
    const views: DataViewInfo[] = [];
    const load = async () => {
      // Without an id, or for a phantom template, no query is made; `views` stays empty and the
      // window ends with the message below.
      if (templateId && !phantom) views.push(...(await DataViewInfo.findFor({ templateIds: [templateId] })));
    };
    if (!(await this.loadOrClose(load))) return;
    if (views.length === 0) {
      UI.ghostMsg("No DataView is configured for this template");
      return this.end();
    }
    const choices = views
      .filter(({ gridView }) => gridView?.columns?.length)
      .map(({ dataViewId, name }) => new Choice({ choiceId: dataViewId, text: name }));
    // A null id marks "(No DataView)", but an undefined one marks no row, as `includes` tells them
    // apart.
    const marked = nodes.map(({ configs }) => configs.dataViewId);
    await this.offer([new Choice({ text: "(No DataView)" }), ...choices], marked);
  }
}

export default view(DataViewSelectorController, ({ grid }) => (
  <GridWindow title="Select DataView" grid={grid} width={640} height="90%" />
));
