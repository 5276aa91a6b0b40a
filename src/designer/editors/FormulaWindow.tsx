/*
 * Lays out a full-screen window with a grid of formulas and a collapsible side pane that lists and
 * searches the fields. It owns no rows: both grids belong to the editor passed in, and closing
 * goes through that editor's close(). The buttons below the formulas sit in an observer of their
 * own, so the grid's selection is read there and not in FormulaWindow.
 */
import { observer } from "mobx-react-lite";
import { useState } from "react";
import type { Entity } from "../../base/records/Entity";
import { Button } from "../../ui/buttons/Button";
import { SearchField } from "../../ui/fields/SearchField";
import type { RecordGrid } from "../../ui/grid/RecordGrid";
import { Grid } from "../../ui/grid/view/Grid";
import { Region } from "../../ui/layouts/Region";
import { Split } from "../../ui/layouts/Split";
import { Toolbar } from "../../ui/layouts/Toolbar";
import { pageSize } from "../../ui/pageSize";
import type { AnyController } from "../../ui/screens";
import { Window } from "../../ui/windows/Window";
import type { EditorGrid } from "./EditorGrid";
import type { FieldRow } from "./fieldList";
import "./editors.css";

interface FormulaWindowProps<R extends Entity> {
  title: string;
  editor: AnyController & { readonly fields: RecordGrid<FieldRow>; readonly grid: EditorGrid<R> };
  /** What each row is: "Formula". */
  row: string;
}

/** A list of formulas beside the fields that they can name. */
export function FormulaWindow<R extends Entity>({ title, editor, row }: FormulaWindowProps<R>) {
  const { fields, grid } = editor;
  // The initializer function makes one Region on the first render, and later renders get the same
  // one. On a small page the field pane starts collapsed.
  const [region] = useState(() => new Region({ size: 400, min: 300, max: 700, collapsed: pageSize.isSmall }));
  const fieldPane = (
    <div className="editor-pane">
      <Grid grid={fields} label="Available Fields" />
      <Toolbar label="Available Fields">
        <SearchField hint="Filter fields" onSearch={(term) => fields.search(term)} />
      </Toolbar>
    </div>
  );
  return (
    <Window title={title} fullScreen className="design-editor" onClose={() => editor.close()}>
      <Split region={region} side="left" label="Available Fields" collapsible panel={fieldPane}>
        <div className="editor-pane">
          <Grid grid={grid} label={title} className="formulas" />
          <Toolbar label={title}>
            <span className="editor-hint">Drag & drop to reorganize.</span>
            <RowButtons grid={grid} row={row} />
          </Toolbar>
        </div>
      </Split>
    </Window>
  );
}

interface RowButtonsProps {
  /**
   * The buttons need no more than these three members, so they don't depend on the row type R.
   */
  grid: Pick<EditorGrid<Entity>, "selected" | "removeSelected" | "add">;
  row: string;
}

/**
 * `row` serves as the label and, in lower case, as the noun of the messages: "Formula" gives
 * "Delete Formula" and "Select formula(s) to delete."
 */
const RowButtons = observer(({ grid, row }: RowButtonsProps) => (
  <>
    <Button
      glyph="trash-can"
      disabled={!grid.selected}
      onClick={() => grid.removeSelected(row.toLowerCase())}
    >
      Delete {row}
    </Button>
    <Button glyph="plus" look="primary" onClick={() => grid.add()}>
      Add {row}
    </Button>
  </>
));
