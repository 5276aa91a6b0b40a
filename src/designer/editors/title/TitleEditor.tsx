/*
 * Lays out the editor for a document's title, file name and thumbnail. Rows dragged from the list
 * of fields can be dropped on a PatternPanel, which hands the field to the controller to append
 * its placeholder. Typed text goes to the controller too, through setPattern, and the panels
 * observe the pattern there, so both ways of editing show in the same text field.
 */
import { observer } from "mobx-react-lite";
import { type ReactNode, useCallback, useState } from "react";
import { classNames } from "../../../ui/classNames";
import { Field } from "../../../ui/fields/Field";
import { dropPlace } from "../../../ui/gestures/carry";
import { RowLoad } from "../../../ui/grid/drag/RowDrop";
import { Grid } from "../../../ui/grid/view/Grid";
import { view } from "../../../ui/screens";
import { Window } from "../../../ui/windows/Window";
import { FieldRow } from "../fieldList";
import { type Pattern, TitleEditorController } from "./TitleEditorController";
import "../editors.css";

export default view(TitleEditorController, (editor) => (
  <Window title="Title and Thumbnail" fullScreen className="design-editor" onClose={() => editor.close()}>
    <div className="editor-pane editor-aside title-fields">
      <Grid grid={editor.availableFields} label="Available Fields" />
    </div>
    <div className="title-panels">
      <PatternPanel editor={editor} pattern="titleTpl" label="Default Title">
        <p>{'Declare list-fields with a "+", e.g. "{container.field}+" to show as "ABCDE(+2)"'}</p>
        <p>
          {
            'or with a [separator], e.g. "{container.field}[, ]" to show all items in the list comma-separated.'
          }
        </p>
      </PatternPanel>
      <PatternPanel
        editor={editor}
        pattern="fileTpl"
        label="Pdf Filename"
        emptyText={editor.fileTplDefault}
      />
      <section>
        <Field
          type="combo"
          label="Thumbnail Key"
          items={editor.availableImageFields}
          valueField="key"
          displayField="description"
          forceSelection
          clearable
          value={editor.template.thumbnailKey}
          onChange={(key: string | null) => editor.setThumbnailKey(key)}
        />
        <p>Assign a field key for the image to be used as a thumbnail.</p>
        <p>The first item will be shown if it is a nested key.</p>
      </section>
    </div>
  </Window>
));

interface PatternPanelProps {
  editor: TitleEditorController;
  /**
   * Names the controller's property that the panel shows as well as the one that it changes.
   */
  pattern: Pattern;
  label: string;
  /**
   * Only the panel for the file name passes one: the template's name, "_" and the title pattern.
   */
  emptyText?: string;
  children?: ReactNode;
}

/** A pattern, which takes the fields that are dropped on it. */
const PatternPanel = observer(({ editor, pattern, label, emptyText, children }: PatternPanelProps) => {
  const [isOver, setOver] = useState(false);
  // Memoised because React detaches and reattaches a ref callback whose identity changes. Without
  // that, each setOver during a drag would set up the drop place again.
  const takeDrops = useCallback(
    (panel: HTMLElement) =>
      dropPlace(panel, {
        over: ({ load }) => {
          setOver(true);
          // Tells whether the load holds a field; it is worked out anew here and at the drop, as
          // nothing is kept between the two.
          return fieldIn(load) !== undefined;
        },
        leave: () => setOver(false),
        // The assertion holds only as long as no drop follows where over has answered false.
        drop: ({ load }) => editor.addField(pattern, fieldIn(load)!),
      }),
    [editor, pattern],
  );
  return (
    <section ref={takeDrops} className={classNames(isOver && "drop-over")}>
      <Field
        type="textfield"
        label={label}
        emptyText={emptyText}
        checkChangeBuffer={0}
        value={editor[pattern]}
        onChange={(typed: string) => editor.setPattern(pattern, typed)}
      />
      {children}
    </section>
  );
});

/**
 * Of several dragged rows, just the first field counts. A load of another kind, or one without a
 * field row, gives undefined.
 */
function fieldIn(load: unknown): FieldRow | undefined {
  return load instanceof RowLoad ? load.records.find((row) => row instanceof FieldRow) : undefined;
}
