/*
 * Draws the fields and buttons that change a BlockTable, or the bar for a new group while one is
 * being put together. BlockTableBody shows it only while the table has tools. Clicks go straight
 * to the table or its BlockTools, and nothing is kept here.
 */
import { observer } from "mobx-react-lite";
import { type ReactNode, useEffect } from "react";
import { Button } from "../../../ui/buttons/Button";
import { IconButton } from "../../../ui/buttons/IconButton";
import { ComponentView } from "../../../ui/components/ComponentView";
import "../../../ui/fields/views";
import { Toolbar } from "../../../ui/layouts/Toolbar";
import type { BlockTable } from "./BlockTable";
import type { BlocksField, BlockTools } from "./BlockTools";

interface ToolbarProps {
  table: BlockTable;
  tools: BlockTools;
  /**
   * Comes after the block size, while rowTools stands between the row buttons and the move
   * buttons. Both stay when the parameters are locked, but give way to the group bar.
   */
  blockTools?: ReactNode;
  rowTools?: ReactNode;
}

const LOOK = "text";

export const BlockToolbar = observer(({ table, tools, blockTools, rowTools }: ToolbarProps) => {
  if (tools.group) return <GroupBar tools={tools} field={tools.group} />;
  // Locked parameters take away adding, deleting and moving rows. Blocks, size and groups depend
  // on their own settings.
  const canEditRows = !table.parametersReadOnly;
  // Add Row passes no grid, so the table falls back to its first one.
  return (
    <Toolbar label="Table" iconsBelow={760} className="block-toolbar">
      {table.blocksEditable ? <ComponentView component={tools.blocks} /> : <span className="space" />}
      {table.blockSizeAdjust && <ComponentView component={tools.size} />}
      {blockTools}
      {table.enableGroups && (
        <Button
          look={LOOK}
          glyph="object-group"
          tip="Combines several into one"
          onClick={() => tools.openGroup()}
        >
          Add Group
        </Button>
      )}
      {canEditRows && (
        <>
          <Button look={LOOK} glyph="plus" onClick={() => table.addRow()}>
            Add Row
          </Button>
          <Button look={LOOK} glyph="minus" onClick={() => void table.removeRows()}>
            Delete Row
          </Button>
        </>
      )}
      {rowTools}
      {canEditRows && table.enableRowMove && (
        <>
          <IconButton color="primary" glyph="arrow-up" label="Move Up" onClick={() => table.moveRows(-1)} />
          <IconButton
            color="primary"
            glyph="arrow-down"
            label="Move Down"
            onClick={() => table.moveRows(1)}
          />
        </>
      )}
    </Toolbar>
  );
});

/** Stands in place of the toolbar while a group is put together. */
function GroupBar({ tools, field }: { tools: BlockTools; field: BlocksField }) {
  // Runs after the bar is in the page, and again only if another field takes its place, so
  // redrawing doesn't pull the focus back.
  useEffect(() => {
    field.focus();
    field.expand();
  }, [field]);
  return (
    <Toolbar label="New group" className="block-toolbar">
      <ComponentView component={field} />
      <Button look="primary" onClick={() => tools.createGroup()}>
        Create Group
      </Button>
      <Button look={LOOK} onClick={() => tools.closeGroup()}>
        Cancel
      </Button>
    </Toolbar>
  );
}
