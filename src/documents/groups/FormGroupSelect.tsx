/*
 * Shows the groups open to a document as a window with one checkbox per row. The grid asks the
 * controller for the state of each box and hands every edit back to it, so a tick is never kept in
 * the grid's own records.
 */
import { useState } from "react";
import type { FormGroup } from "../../data/formGroups/FormGroup";
import { checkColumn } from "../../ui/grid/columns/kinds/checkColumn";
import { GridModel } from "../../ui/grid/GridModel";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { view } from "../../ui/screens";
import { FormGroupSelectController } from "./FormGroupSelectController";

export default view(FormGroupSelectController, (select) => {
  const { form, animateTarget } = select.inputs;
  // The initializer runs on the first render only. Building the grid on each render would make a
  // new model with its own "edit" listener every time.
  const [grid] = useState(() => groupsGrid(select));
  return (
    <GridWindow
      grid={grid}
      title={form.title ? `Groups for "${form.title}"` : "Groups"}
      width={768}
      height="100%"
      origin={animateTarget}
    />
  );
});

function groupsGrid(select: FormGroupSelectController): GridModel<FormGroup> {
  const grid = new GridModel<FormGroup>({
    source: select.groups,
    selection: new RowSelection({ mode: "none" }),
    hideHeaders: true,
    columns: [
      checkColumn({
        id: "isIn",
        text: "In this group",
        width: 42,
        // Read from the form's ids, not from the group. `changes` accordingly returns an empty
        // object, which names no field of the group to write.
        value: (group) => select.isIn(group),
        changes: () => ({}),
      }),
      {
        dataIndex: "name",
        flex: 1,
        cellWrap: true,
        cellTip: (_name, { description }) => description,
        render: (_name, { name, description }) => (
          <span>
            {name} {description && <span className="grid-blank">({description})</span>}
          </span>
        ),
      },
    ],
  });
  // The box follows the document, which changes only when the server has agreed.
  grid.events.on("edit", ({ record }) => void select.toggle(record));
  return grid;
}
