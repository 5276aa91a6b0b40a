import { rowsWithEntries } from "../../base/calculation/withRowsCounted";
import type { RowMove } from "../../base/entries/DataIndex";
import { addRowName, moveRowNames, type RowNames } from "../../base/entries/rowNames";
import { removeKeyIndices } from "../../base/text/strings";
import { closedIn } from "../../data/documents/hiddenIn";
import type { Component } from "../../ui/Component";
import { UI } from "../../ui/UI";
import { Repeatable } from "../controls/rows/Repeatable";
import { Table } from "../controls/tables/Table";
import type { OpenForm } from "./OpenForm";

/**
 * Moves the data of rows with them: values, files and attachments are stored under keys that carry the row's
 * position. Called by tables and repeatable parts, after they have changed themselves.
 */
export class Rows {
  constructor(readonly form: OpenForm) {}

  /** Whether the user may remove rows: not with entries, there or beside them, that only others may change. */
  mayRemove({ dataKey }: Component, rows: readonly number[]): boolean {
    const { document, template, restriction, calculations, repeaters } = this.form;
    if (!restriction || document.phantom) return true;
    const isClosed = closedIn(document, template);
    const holdsClosed = rowsWithEntries(
      document,
      template,
      ({ k, filledIn }) => isClosed(k) && !filledIn && !calculations.givesResult(k),
    );
    const paths = rows.map((row) => `${dataKey}.${row}.`);
    const gone = paths.flatMap((path) => [path, ...repeaters.targetsOf(path)]);
    if (!gone.some((path) => holdsClosed(path.slice(0, -1)))) return true;
    UI.ghostMsg("You can't remove entries that you may not change.");
    return false;
  }

  /** A row has come in at the index. */
  onInsert(container: Component, index: number): void {
    const before = countRows(container) - 1;
    const isLast = index === before;
    // Those that a part begins with are only places to enter something, as is the one that is left when all are removed. What else
    // comes by itself shows values of other rows.
    const isAdded = before >= Number(container.get("rows") ?? 1) && !this.form.changes.isUnderWay;
    this.#change(container, index, (path, rowPath) => {
      this.#changeNames(container, (names) => addRowName(names, path, index, before, isAdded));
      // What a new last row has reported of itself already stands at its place.
      if (!isLast) this.form.document.keyOperation(path, (row) => (row >= index ? row + 1 : undefined));
      this.form.repeaters.insertRow(rowPath, isLast);
      if (container instanceof Repeatable || container instanceof Table)
        this.form.styles.updateBelow(rowPath);
    });
  }

  /** Rows have gone, from the index on. */
  onDelete(container: Component, index: number, count = 1): void {
    this.#change(container, index, (path, rowPath) => {
      this.#move(container, path, count, (row) => {
        if (row < index) return;
        return row < index + count ? false : row - count;
      });
      this.form.repeaters.deleteRows(rowPath, count);
    });
  }

  /** A row has moved from one index to another; those between have made room. */
  onSwap(container: Component, from: number, to: number): void {
    const step = from < to ? -1 : 1;
    const [first, last] = from < to ? [from, to] : [to, from];
    this.#change(container, first, (path) => {
      this.#move(container, path, 0, (row) => {
        if (row < first || row > last) return;
        return row === from ? to : row + step;
      });
      this.form.repeaters.moveRow(`${path}${from}.`, to - from);
    });
  }

  /** @param gone how many rows there are less than before */
  #move(container: Component, path: string, gone: number, move: RowMove): void {
    const count = countRows(container);
    this.form.document.keyOperation(path, move);
    this.#changeNames(container, (names) => moveRowNames(names, path, move, [count + gone, count]));
  }

  /**
   * Choices of a field have no names, and a table that shows the rows of another part has theirs. Rows that a rule or formula
   * adds are the same for everybody: they go by their places.
   */
  #changeNames(container: Component, change: (names: RowNames) => void): void {
    const { document, repeaters, changes } = this.form;
    const hasRows = container instanceof Repeatable || container instanceof Table;
    if (hasRows && !changes.areFollowed && !repeaters.sourceOf(removeKeyIndices(container.dataKey ?? "")))
      document.changeRowNames(change);
  }

  /** What is typed and not written yet belongs to the old rows and goes first. */
  #change(container: Component, index: number, work: (path: string, rowPath: string) => void): void {
    if (this.form.isReadOnly || !container.dataKey) return;
    this.form.values.flush();
    const path = `${container.dataKey}.`;
    const rowPath = `${path}${index}.`;
    // Within a larger change, rows may wait for their formulas and rules under the positions that they had.
    const changed = this.form.changes.isUnderWay ? path : rowPath;
    this.form.changes.during(() => {
      work(path, rowPath);
      this.form.changes.note(changed);
    });
  }
}

function countRows(container: Component): number {
  return container instanceof Table ? container.rowCount : container.children.length;
}
