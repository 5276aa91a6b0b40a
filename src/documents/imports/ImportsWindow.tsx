/*
 * Shows the jobs of the chosen import, with controls to pick the import, download a starter file
 * and upload a spreadsheet. The state lives in the controller: the combo writes `importId`, the
 * grid lists the jobs that follow from it, and a running job disables the upload button.
 */
import CircularProgress from "@mui/material/CircularProgress";
import { useState } from "react";
import { MOMENT_FORMAT } from "../../base/dates/dates";
import type { ImportLog } from "../../data/imports/ImportLog";
import { Button } from "../../ui/buttons/Button";
import { FileButton } from "../../ui/buttons/FileButton";
import { Field } from "../../ui/fields/Field";
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import { dateColumn } from "../../ui/grid/columns/kinds/dateColumn";
import { GridModel } from "../../ui/grid/GridModel";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { view } from "../../ui/screens";
import { ImportsController } from "./ImportsController";
import "./imports.css";

export default view(ImportsController, (imports) => {
  // Choosing another import changes the rows that this one model reads, not the model itself.
  const [grid] = useState(() => jobsGrid(imports));
  return (
    <GridWindow
      title="Imports"
      className="imports"
      grid={grid}
      buttons={
        <>
          <Button glyph="download" onClick={imports.downloadStarter}>
            Download Excel Starter File
          </Button>
          <span className="space" />
          <Field
            type="combo"
            label="Import"
            labelAlign="left"
            labelWidth={55}
            width={300}
            editable={false}
            forceSelection
            items={imports.imports.shown}
            valueField="importId"
            displayField="name"
            bind={[imports, "importId"]}
          />
          <FileButton
            look="primary"
            glyph="upload"
            disabled={imports.running.length > 0}
            files={{ accept: ".xlsx, .xls, .csv", pick: imports.upload }}
          >
            Browse Upload
          </FileButton>
        </>
      }
    />
  );
});

function jobsGrid(imports: ImportsController): GridModel<ImportLog> {
  return new GridModel<ImportLog>({
    source: {
      // A getter, so that each read gets the jobs of the import chosen at that moment. A plain
      // property would hold on to the array from when the grid was built.
      get records() {
        return imports.jobs;
      },
    },
    selection: new RowSelection({ mode: "none" }),
    columnLines: true,
    emptyText: "Nothing has been imported yet.",
    columns: [
      { text: "User", dataIndex: "user", width: 250, leastWidth: 80, cellWrap: true },
      dateColumn({
        text: "Time",
        dataIndex: "timestamp",
        format: MOMENT_FORMAT,
        width: 175,
        leastWidth: 90,
        cellWrap: true,
      }),
      { text: "Message", dataIndex: "msg", flex: 1, minWidth: 160, cellWrap: true, render: drawState },
      actionColumn(
        [
          {
            glyph: "ellipsis",
            label: "More",
            // The menu is there only while a job runs and is not yet cancelled. `cancel` checks
            // `sessionId` again after its confirmation, because the job can end while the question
            // is open.
            isHidden: ({ sessionId, isCancelled }) => !sessionId || Boolean(isCancelled),
            menu: (job) => [{ text: "Cancel Import", glyph: "ban", run: () => imports.cancel(job) }],
          },
        ],
        { width: 50 },
      ),
    ],
  });
}

/**
 * The `sessionId` decides, not the message. A cancelled job that still has one reads
 * "Cancelling..." until the controller sees its end and sets the id to null; from then on `msg` is
 * shown.
 */
function drawState(_message: unknown, { sessionId, isCancelled, msg }: ImportLog) {
  if (!sessionId) return <span className="imports-message">{msg}</span>;
  return (
    <span>
      <CircularProgress size={12} aria-hidden /> {isCancelled ? "Cancelling" : "Processing"}...
    </span>
  );
}
