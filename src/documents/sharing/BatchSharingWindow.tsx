/*
 * Shows the batch as a grid with one row per document, where the user picks partners, drops rows
 * or unlinks documents. The grid reads the controller's rows directly, so a picked partner lands
 * in the record that sharing later reads. A row's share state decides whether it can be edited,
 * whether it can be unlinked and which warning it carries.
 */
import { useState } from "react";
import { deployment } from "../../core/settings/deployment";
import type { FormSharingPartner } from "../../data/sharing/FormSharingPartner";
import { Button } from "../../ui/buttons/Button";
import "../../ui/fields/ComboBox";
import { Glyph } from "../../ui/Glyph";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import { GridModel } from "../../ui/grid/GridModel";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { view } from "../../ui/screens";
import { BatchSharingController } from "./BatchSharingController";
import "./sharing.css";

type Row = FormSharingPartner;

/**
 * States without an entry get no warning. The texts are built once, when the module loads, so a
 * support address set later wouldn't appear in them.
 */
const obstacles: Partial<Record<Row["shareState"], string>> = {
  notPermissible: "This form is not permissible.",
  locked: "This form is locked.",
  pending: `Linking is in progress. Contact ${deployment.supportEmail || "support"} if you need to make changes.`,
  cannotShare: "Cannot share this form to partner.",
};

export default view(BatchSharingController, (sharing) => {
  // The initializer function runs on the first render only. A grid built anew on each render would
  // lose its state.
  const [grid] = useState(() => documentsGrid(sharing));
  return (
    <GridWindow
      title="Share To Partners"
      width={1024}
      height="100%"
      grid={grid}
      buttons={
        <Button look="primary" glyph="share" disabled={!sharing.isAllFormsValid} onClick={sharing.share}>
          Share to Partners
        </Button>
      }
    />
  );
});

function documentsGrid(sharing: BatchSharingController): GridModel<Row> {
  const grid = new GridModel<Row>({
    source: sharing.rows,
    selection: new RowSelection({ mode: "none" }),
    hideHeaders: true,
    rowClass: ({ isValidState }) => (isValidState ? undefined : "sharing-barred"),
    columns: [
      actionColumn(
        [{ glyph: "xmark", label: "Remove from list", press: (row) => sharing.rows.remove(row) }],
        { locked: true },
      ),
      { dataIndex: "title", flex: 1, minWidth: 110, cellWrap: true },
      partnerColumn(sharing),
      actionColumn([
        {
          glyph: "link-slash",
          label: "Unlink",
          // Unlinking is offered for an established link only. A pending one has to be taken off
          // the list instead.
          isHidden: ({ shareState }) => shareState !== "shared",
          press: (row) => void sharing.unsync(row),
        },
      ]),
      { id: "state", width: 36, align: "center", render: drawObstacle },
    ],
  });
  // Lets the partner be picked only while the document isn't shared, so a linked row must be
  // unlinked before it can get another partner.
  grid.events.on("beforeedit", ({ record }) => record.shareState === "notShared");
  return grid;
}

function partnerColumn(sharing: BatchSharingController): ColumnSettings<Row> {
  return {
    dataIndex: "targetTenantId",
    flex: 1,
    minWidth: 110,
    cellWrap: true,
    cellTip: (tenantId) => sharing.optionOf(tenantId)?.displayName,
    render: (tenantId, { sync, isValidState }) => {
      // The name stored with the link steps in when the options don't know the partner, as with a
      // pending link that has no tenant id. Such a row shows the name without a note.
      const { name = sync?.name, note } = sharing.optionOf(tenantId) ?? {};
      // A row without a name invites a choice only if it is valid, otherwise it says that it can't
      // be shared.
      if (!name)
        return <span className="grid-blank">{isValidState ? "Select partner" : "Cannot be shared"}</span>;
      return (
        <span>
          {name} <i className="sharing-note">{note}</i>{" "}
          {sync?.locked === false && (
            <i className="sharing-note">(has sent it to you: "Share to Partners" sends it back)</i>
          )}
        </span>
      );
    },
    editor: {
      xtype: "combo",
      valueField: "tenantId",
      displayField: "displayName",
      forceSelection: true,
      openOnFocus: true,
    },
    endsOnPick: true,
    // Hands over the options each time an editor opens, because they are still empty when the grid
    // is built and the load replaces the whole array.
    prepareEditor: (field) => field.set({ items: sharing.options }),
  };
}

/**
 * Returns undefined for a state without a text, which leaves the cell empty. The tip doubles as
 * the label for screen readers, as the glyph has no text.
 */
function drawObstacle(_value: unknown, { shareState }: Row) {
  const tip = obstacles[shareState];
  return (
    tip && (
      <span role="img" aria-label={tip} data-tip={tip} className="sharing-warning">
        <Glyph code="triangle-exclamation" />
      </span>
    )
  );
}
