/*
 * Shows the history of a list as a grid without headers, whose rows open to reveal what each
 * upload changed. The controller loads the versions and adds a row for the list's creation. An
 * opened row hands its items to a long list, where each change is turned into a label and parts
 * and drawn as removed, added or moved text.
 */
import { Fragment } from "react";
import { MOMENT_FORMAT } from "../../base/dates/dates";
import { Collection } from "../../base/records/Collection";
import { idToDate } from "../../base/values/ids";
import { apiStorage } from "../../data/apiStorage";
import { History, type ItemChange } from "../../data/lists/History";
import { Glyph } from "../../ui/Glyph";
import { dateColumn } from "../../ui/grid/columns/kinds/dateColumn";
import { expanderColumn } from "../../ui/grid/columns/kinds/expanderColumn";
import { GridModel } from "../../ui/grid/GridModel";
import { RowSelection } from "../../ui/grid/selection/RowSelection";
import { GridWindow } from "../../ui/grid/view/GridWindow";
import { LongList } from "../../ui/LongList";
import { type AnyController, ViewController, view } from "../../ui/screens";
import { describeChange } from "./describeChange";
import "./listHistory.css";

/** The uploads of a list, newest first, each with what it changed. */
class HistoryController extends ViewController<{ listId: string }> {
  /**
   * The id becomes one segment of the path, so it is encoded: "a/b" turns into "a%2Fb". `inputs`
   * can be read here because the base constructor runs before these fields are initialized.
   */
  readonly history = new Collection(History, {
    storage: apiStorage(`lists/${encodeURIComponent(this.inputs.listId)}/logs/history`),
  });
  /**
   * Stands below `history`, which has to exist when it is passed as the source.
   */
  readonly grid = new GridModel<History>({
    source: this.history,
    columns: [
      expanderColumn(),
      dateColumn({ dataIndex: "timestamp", format: MOMENT_FORMAT, width: 150 }),
      { dataIndex: "user", flex: 1 },
    ],
    selection: new RowSelection({ mode: "none" }),
    hideHeaders: true,
    hasClosedBodies: true,
    rowClass: (version) => (version.isCreatePlaceholder ? "list-created" : undefined),
    rowBody: ({ items }) => (
      <LongList items={items} itemHeight={22}>
        {(change, index) => <Change key={index} change={change} />}
      </LongList>
    ),
  });

  constructor(inputs: { listId: string }, parent?: AnyController) {
    super(inputs, parent);
    // Enter opens or closes the row in focus, so the history can be read without a mouse. Without
    // a focused row nothing happens.
    this.grid.events.on("key", ({ key }) => {
      const { record } = this.grid.focus;
      if (record && key === "Enter") this.grid.toggleBody(record);
    });
    // The creation isn't among the loaded versions, so a row for it is added after them. Its time
    // is derived from the list's id; where the id yields no date, the row has no timestamp.
    void this.loadOrClose(async () => {
      await this.history.load();
      const timestamp = idToDate(inputs.listId)?.toISOString();
      this.history.add(new History({ timestamp, user: "Created", isCreatePlaceholder: true }));
    });
  }
}

export default view(HistoryController, ({ grid }: HistoryController) => (
  <GridWindow title="Change History" className="list-history" grid={grid} width={1024} height="100%" />
));

/**
 * A part with "A" removed and "B" added is drawn as A, an arrow and B; with just one of them the
 * arrow is left out. Commas stand before the second part and those that follow.
 */
function Change({ change }: { change: ItemChange }) {
  const { label, parts } = describeChange(change);
  return (
    <p className="list-change">
      <b>{label}</b>{" "}
      {parts.map(({ removed, added, moved }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a change never change
        <Fragment key={index}>
          {index > 0 && ", "}
          {removed && <del>{removed}</del>}
          {removed && added && <Glyph code="arrow-right" />}
          {added && <ins>{added}</ins>}
          {moved && <span className="moved">{moved}</span>}
        </Fragment>
      ))}
    </p>
  );
}
