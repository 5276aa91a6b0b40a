/*
 * Lists the versions of a document, each with an expandable body that tabulates its changes. The
 * controller supplies the versions, their summaries and their changes, while the grid model is
 * built once and kept in state. Pressing the eye closes the window with the time stamp of that
 * version as its result.
 */
import { useState } from "react";
import { MOMENT_FORMAT } from "../../base/dates/dates";
import { shownText } from "../../base/numbers/numberFormat";
import type { Change } from "../../data/history/changesOf";
import type { FormVersion } from "../../data/history/FormVersion";
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import { dateColumn } from "../../ui/grid/columns/kinds/dateColumn";
import { expanderColumn } from "../../ui/grid/columns/kinds/expanderColumn";
import { GridModel } from "../../ui/grid/GridModel";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { LongList } from "../../ui/LongList";
import { view } from "../../ui/screens";
import { HistoryController } from "./HistoryController";
import "./history.css";

export default view(HistoryController, (history) => {
  const [grid] = useState(() => versionsGrid(history));
  return (
    <GridWindow
      grid={grid}
      title="Change History"
      className="history"
      origin={history.inputs.animateTarget}
    />
  );
});

function versionsGrid(history: HistoryController): GridModel<FormVersion> {
  const selection = new RowSelection<FormVersion>({ checkOnly: true });
  const grid = new GridModel<FormVersion>({
    source: history.versions,
    selection,
    hideHeaders: true,
    hasClosedBodies: true,
    rowBody: (version) => <Changes changes={history.changesOf(version)} />,
    columns: [
      expanderColumn(),
      dateColumn({
        dataIndex: "timestamp",
        format: MOMENT_FORMAT,
        width: 160,
        leastWidth: 100,
        cellWrap: true,
      }),
      { dataIndex: "user", flex: 1, minWidth: 80, cellWrap: true },
      {
        id: "summary",
        // A computed column without a `dataIndex`. The oldest listed version reads "Created"
        // whatever it holds; another one with no tags, data or files reads "—".
        value: (version) => history.summaryOf(version),
        width: 200,
        leastWidth: 85,
        cellWrap: true,
      },
      actionColumn(
        [
          {
            glyph: "eye",
            label: "View this version",
            press: ({ timestamp }) => void history.close(timestamp),
          },
        ],
        { width: 60, leastWidth: 44 },
      ),
    ],
  });
  grid.events.on("click", ({ record, part }) => {
    // A click without a record, on another part, or on a version whose body is open does not reach
    // `select`. Working in an open table of changes therefore leaves the selection as it was.
    if (record && part === "body" && !grid.isBodyOpen(record)) selection.select(record);
  });
  return grid;
}

/**
 * Rows are keyed by index because `key` is a name made for display, and two changed places can
 * bear the same one. The index is stable enough here, as the table only shows the list and holds
 * no input.
 */
function Changes({ changes }: { changes: readonly Change[] }) {
  if (!changes.length) return <p className="grid-blank">No changes.</p>;
  return (
    <table className="history-changes">
      <thead>
        <tr>
          <th>Field</th>
          <th>Before</th>
          <th>After</th>
        </tr>
      </thead>
      <LongList as="tbody" items={changes} itemHeight={33}>
        {({ key, before, after }, index) => (
          <tr key={index}>
            <Cell value={key} />
            <Cell value={before} />
            <Cell value={after} />
          </tr>
        )}
      </LongList>
    </table>
  );
}

/** Long values wrap, so that nothing has to be looked up in a tip. */
function Cell({ value }: { value: unknown }) {
  // Arrays count as objects too, so a list of 1 and 2 appears as [1,2]. Values of other types go
  // through `shownText`.
  return <td>{typeof value === "object" ? JSON.stringify(value) : shownText(value)}</td>;
}
