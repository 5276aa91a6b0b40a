/*
 * Builds a grid model that shows records as one column of names and marks at most one of them. The
 * choice itself isn't stored here: `Choice` reads it through `chosen` when the grid asks, and
 * clicks and keys only call `choose`. For an owner without `chosen`, no row is marked.
 */
import type { Entity } from "../../base/records/Entity";
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import type { Hit } from "../../ui/grid/GridEvents";
import { GridModel } from "../../ui/grid/GridModel";
import type { Mark, Selection } from "../../ui/grid/selection/Selection";

interface Choices<R extends Entity> {
  records(): readonly R[];
  nameOf(record: R): string;
  chosen?(): R | undefined;
  /** The user asks for another one. The list marks it only once `chosen` returns it. */
  choose(record: R): unknown;
  remove?(record: R): unknown;
  mayRemove?(record: R): boolean;
  emptyText: string;
}

/** A list of names, one of which is chosen. Its owner decides whether a click changes the choice. */
export function choiceList<R extends Entity>(choices: Choices<R>): GridModel<R> {
  const { records, nameOf, remove, mayRemove = () => true, emptyText } = choices;
  // Added below only when the owner gives `remove`; `mayRemove` then hides the button row by row.
  const removal = actionColumn<R>(
    [{ glyph: "trash-can", label: "Remove", press: remove, isHidden: (record) => !mayRemove(record) }],
    { id: "remove" },
  );
  return new GridModel({
    source: {
      get records() {
        return records();
      },
    },
    columns: [{ id: "name", value: nameOf, flex: 1, cellWrap: true }, ...(remove ? [removal] : [])],
    selection: new Choice(choices),
    hideHeaders: true,
    trackOver: true,
    emptyText,
  });
}

class Choice<R extends Entity> implements Selection<R> {
  readonly area = undefined;
  #grid: GridModel<R> | undefined;

  constructor(readonly choices: Choices<R>) {}

  get records(): readonly R[] {
    const chosen = this.choices.chosen?.();
    return chosen ? [chosen] : [];
  }

  attach(grid: GridModel<R>): void {
    this.#grid = grid;
  }

  mark(record: R): Mark {
    return this.records[0]?.key === record.key ? "row" : "";
  }

  select(records: R | readonly R[]): void {
    // Of a list only the first record counts, and an empty list does nothing.
    const [record] = [records].flat() as R[];
    if (record) this.choices.choose(record);
  }

  clear(): void {}

  click({ record, target }: Hit<R>): void {
    // A press on the remove button must not choose the row as well.
    if (record && !target.closest("button")) this.select(record);
  }

  key({ key }: KeyboardEvent): boolean {
    const { record, column } = this.#grid?.focus ?? {};
    // Enter and Space on the remove column are left alone, so that they don't choose the row.
    if (!record || column?.id === "remove" || (key !== "Enter" && key !== " ")) return false;
    this.select(record);
    return true;
  }
}
