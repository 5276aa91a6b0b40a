/*
 * Shows the sets of default data beside the values of the selected one. Both grids and all changes
 * belong to DefaultDataController; the components here only call it and redraw from what it
 * exposes. The values pane exists only while a set is selected, so its actions start out with a
 * set to work on.
 */
import { observer } from "mobx-react-lite";
import { Button } from "../../../ui/buttons/Button";
import type { BaseField } from "../../../ui/fields/BaseField";
import { ComboBox } from "../../../ui/fields/ComboBox";
import { Field } from "../../../ui/fields/Field";
import { Grid } from "../../../ui/grid/view/Grid";
import { Toolbar } from "../../../ui/layouts/Toolbar";
import { view } from "../../../ui/screens";
import { Window } from "../../../ui/windows/Window";
import { DefaultDataController } from "./DefaultDataController";
import "../editors.css";

export default view(DefaultDataController, (editor) => (
  <Window title="Default Data Sets" fullScreen className="design-editor" onClose={() => editor.close()}>
    <div className="editor-pane editor-aside data-sets">
      <Grid grid={editor.sets} label="Sets" />
      <Toolbar label="Sets">
        <Button disabled={!editor.selectedSet} onClick={() => editor.removeSet()}>
          Remove Set
        </Button>
        <Button disabled={!editor.selectedSet} onClick={() => editor.copySet()}>
          Copy Set
        </Button>
        <Button glyph="plus" look="primary" onClick={() => editor.addSet()}>
          Add Set
        </Button>
      </Toolbar>
    </div>
    {editor.selectedSet ? (
      <Entries editor={editor} />
    ) : (
      <p className="window-hint">Select a set to see its values.</p>
    )}
  </Window>
));

const Entries = observer(({ editor }: { editor: DefaultDataController }) => {
  // Read while rendering, so that the observer redraws when the selection changes. The count
  // decides whether the remove button is there, and whether it says "Item" or "Items".
  const selected = editor.entries.selection.records.length;
  // The list stays open for the next field.
  const addPicked = (field: BaseField) =>
    field.on("select", () => {
      // The value is read before the field is emptied. Adding the item also takes its field out of
      // missingFields, and so out of the choices. Reopening waits for a microtask, so that the
      // running select handlers finish first.
      editor.addItem(String(field.getValue()));
      field.setValue(null);
      if (field instanceof ComboBox) queueMicrotask(() => field.expand());
    });
  return (
    <div className="editor-pane">
      <Grid grid={editor.entries} label="Values" />
      <Toolbar label="Values">
        <Field
          type="combo"
          cls="new-item"
          emptyText="Select New Item"
          items={editor.missingFields}
          valueField="key"
          displayField="description"
          forceSelection
          selectOnTab={false}
          openOnFocus
          field={(field) => void addPicked(field)}
        />
        {editor.repeatedItem && <Button onClick={() => editor.insertItem()}>Add To List</Button>}
        <span className="space" />
        {selected > 0 && (
          <Button glyph="trash-can" onClick={() => editor.removeItem()}>
            {selected > 1 ? "Remove Items" : "Remove Item"}
          </Button>
        )}
      </Toolbar>
    </div>
  );
});
