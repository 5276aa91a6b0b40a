/*
 * Draws the window in which attachments are listed, filtered and uploaded. All state is in the
 * controller and its model: the parts read what the model offers at present and call the
 * controller's actions, whose changes to the model draw them again. Files that are dropped and
 * files that are picked take the same way, through `upload`.
 */
import { observer } from "mobx-react-lite";
import { AttachmentTypes } from "../../data/attachmentTypes/AttachmentTypes";
import { Button } from "../../ui/buttons/Button";
import { FileButton } from "../../ui/buttons/FileButton";
import { Field } from "../../ui/fields/Field";
import "../../ui/fields/ComboBox";
import { Glyph } from "../../ui/Glyph";
import { takeFiles } from "../../ui/gestures/takeFiles";
import { Grid } from "../../ui/grid/view/Grid";
import { view } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import { AttachmentsController } from "./AttachmentsController";
import "./attachments.css";

export default view(AttachmentsController, (attachments) => {
  const { model } = attachments;
  return (
    <Window
      title="Manage Attachments"
      subtitle={model.key && "(for this field only)"}
      fullScreen
      className="vexo-attachments"
      onClose={() => attachments.close()}
      buttons={<Actions attachments={attachments} />}
    >
      <Content attachments={attachments} />
    </Window>
  );
});

interface Props {
  attachments: AttachmentsController;
}

const Content = observer(({ attachments }: Props) => {
  const { model, grid, upload } = attachments;
  // React passes the panel once it is in the page, and `closest` goes up from there, so files can
  // be dropped anywhere on the window and not just on the panel.
  const acceptDrops = (element: HTMLElement | null) => {
    const window = element?.closest<HTMLElement>(".window");
    return window ? takeFiles(window, { drop: upload, accepts: () => !model.readOnly }) : undefined;
  };
  // A read-only window keeps the grid even when it is empty, as the invitation to drop files would
  // be wrong there. `shown` counts rows after filtering: with three attachments and a chosen type
  // that none of them has, the invitation appears, and the type filter stays above it to be
  // cleared.
  return (
    <div ref={acceptDrops} className="attachments-panel">
      {model.offersTypeFilter && (
        <div className="attachments-filter">
          <Field
            type="combo"
            bind={[model, "attachmentTypeFilter"]}
            store={AttachmentTypes}
            displayField="name"
            valueField="id"
            emptyText="All Types"
            forceSelection
            openOnFocus
            clearable
            width={250}
          />
        </div>
      )}
      {model.readOnly || model.shown.length > 0 ? (
        <Grid grid={grid} label="Attachments" />
      ) : (
        <p className="attachments-none">
          <Glyph code="cloud-arrow-up" />
          Drag and drop files here or click Browse
        </p>
      )}
    </div>
  );
});

const Actions = observer(({ attachments }: Props) => {
  // These can be taken out of the controller and passed on as they are because they are arrow
  // functions, bound to it; as plain methods they would lose `this`.
  const { model, toggleKeySelection, toggleDeleted, upload } = attachments;
  const { isEditKeySelectionMode, showDeleted } = model;
  return (
    <>
      {model.offersKeySelection && (
        <Button pressed={isEditKeySelectionMode} onClick={toggleKeySelection}>
          {isEditKeySelectionMode ? "Done" : "Manage Selection"}
        </Button>
      )}
      <span className="space" />
      {model.offersDeleted && (
        <Button pressed={showDeleted} onClick={toggleDeleted}>
          {showDeleted ? "Hide Deleted" : "Show Deleted"}
        </Button>
      )}
      {!model.readOnly && (
        <FileButton look="primary" files={{ multiple: true, pick: upload }}>
          Browse
        </FileButton>
      )}
    </>
  );
});
