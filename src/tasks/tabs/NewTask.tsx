/*
 * Shows the embedded task editor for the selected documents, and ends its screen when the editor
 * closes or its host reports an error.
 */
import { EmbeddedHost } from "../../core/embedding/EmbeddedHost";
import { FormsRemote } from "../../data/remoteForms/FormsRemote";
import { ViewController, view } from "../../ui/screens";
import type { SelectedForm } from "../screens";

class NewTaskController extends ViewController<{ selectedForms: readonly SelectedForm[] }> {
  /** The listed documents get their tasks icon without a new request. */
  onAfterTaskCreate = (): void => {
    // Marks the documents that are found as having tasks. One that FormsRemote doesn't find is
    // passed over.
    for (const { formId } of this.inputs.selectedForms)
      FormsRemote.find(formId)?.load({ hasTaskEvents: true });
  };

  onEditorClose = (): void => this.end();
}

export default view(NewTaskController, ({ inputs, onAfterTaskCreate, onEditorClose }: NewTaskController) => (
  <EmbeddedHost
    componentName="VexoTaskEditorPrompt"
    props={{ open: true, ...inputs, onAfterTaskCreate, onEditorClose }}
    onError={onEditorClose}
  />
));
