import { type ReactNode, useState } from "react";
import type { Entity } from "../../base/records/Entity";
import { SearchField } from "../../ui/fields/SearchField";
import type { RecordGrid } from "../../ui/grid/RecordGrid";
import { Grid } from "../../ui/grid/view/Grid";
import { Region } from "../../ui/layouts/Region";
import { Split } from "../../ui/layouts/Split";
import { Toolbar } from "../../ui/layouts/Toolbar";
import { pageSize } from "../../ui/pageSize";
import { Window } from "../../ui/windows/Window";
import type { EditorGrid } from "./EditorGrid";
import type { FieldRow } from "./fieldList";
import "./editors.css";

interface FormulaWindowProps<R extends Entity> {
  title: string;
  fields: RecordGrid<FieldRow>;
  grid: EditorGrid<R>;
  buttons: ReactNode;
  onClose(): void;
}

/** A list of formulas beside the fields that they can name. */
export function FormulaWindow<R extends Entity>({
  title,
  fields,
  grid,
  buttons,
  onClose,
}: FormulaWindowProps<R>) {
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
    <Window title={title} fullScreen className="design-editor" onClose={onClose}>
      <Split region={region} side="left" label="Available Fields" collapsible panel={fieldPane}>
        <div className="editor-pane">
          <Grid grid={grid} label={title} className="formulas" />
          <Toolbar label={title}>
            <span className="editor-hint">Drag & drop to reorganize.</span>
            {buttons}
          </Toolbar>
        </div>
      </Split>
    </Window>
  );
}
