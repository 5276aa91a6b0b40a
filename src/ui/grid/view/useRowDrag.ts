/*
 * Makes the grid a source and a target of carried rows, in two effects with a setting each, so
 * that it can be one without the other. A press on a record row packs records into a load. While a
 * load is over the grid, the pointer's place becomes a target row and a position, which are
 * checked and marked. The drop works that place out anew before it moves the rows.
 */
import { type RefObject, useEffect } from "react";
import type { Entity } from "../../../base/records/Entity";
import { type Carried, carry, dropPlace } from "../../gestures/carry";
import { mayDrop, moveRows, type RowDrop, RowLoad } from "../drag/RowDrop";
import type { GridModel } from "../GridModel";
import type { Row } from "../rows/Row";

/** Lets rows be carried out of a grid, and dropped on it. */
export function useRowDrag<R extends Entity>(grid: GridModel<R>, root: RefObject<HTMLElement | null>): void {
  const { dragsRows, takesRows } = grid.settings;

  useEffect(() => {
    const element = root.current;
    if (!element || !dragsRows) return;
    const press = (event: PointerEvent) => {
      const row = rowAt(grid, event.target as Element);
      // Presses on controls within a row keep their own meaning and start no drag.
      const isControl = (event.target as Element).closest("button, a, input, textarea, [data-part]");
      if (event.button === 0 && row?.kind === "record" && !isControl)
        carry(event, () => describe(grid, row.record));
    };
    element.addEventListener("pointerdown", press);
    return () => element.removeEventListener("pointerdown", press);
  }, [grid, root, dragsRows]);

  useEffect(() => {
    const element = root.current;
    if (!element || !takesRows) return;
    const mark = (top?: number, height = 0) => {
      grid.dropMark = top === undefined ? undefined : { top, height };
    };
    return dropPlace(element, {
      over: (carried) => {
        const drop = dropAt(grid, element, carried);
        // Listeners are asked only about drops that the rows themselves permit. A refusal from
        // either also removes the mark.
        const isAllowed = Boolean(drop && mayDrop(grid.rows, drop) && grid.events.fire("dragover", drop));
        if (drop && isAllowed) mark(...markOf(element, drop));
        else mark();
        return isAllowed;
      },
      leave: () => mark(),
      drop: (carried) => {
        const drop = dropAt(grid, element, carried);
        if (!drop || !grid.events.fire("beforedrop", drop)) return;
        grid.rows.batch(() => moveRows(grid.rows, drop));
        grid.events.fire("drop", drop);
      },
    });
  }, [grid, root, takesRows]);
}

/** The selected rows, if the pressed one is among them. */
function describe<R extends Entity>(grid: GridModel<R>, pressed: R) {
  if (grid.editing.edit) return undefined;
  const { records } = grid.selection;
  // Filtering the grid's records, not taking the selection as it is, gives the rows in grid order:
  // selected as third, then first, they are carried as first, third. A pressed row outside the
  // selection goes alone.
  const dragged = records.includes(pressed)
    ? grid.rows.records.filter((record) => records.includes(record))
    : [pressed];
  const load = new RowLoad(grid as unknown as GridModel<never>, dragged);
  if (!grid.events.fire("beforedrag", load)) return undefined;
  const text = dragged.length === 1 ? grid.nameOf(pressed) : `${dragged.length} rows`;
  return { load, text: grid.settings.dragText ?? text };
}

function dropAt<R extends Entity>(
  grid: GridModel<R>,
  element: Element,
  { load, clientX, clientY }: Carried,
): RowDrop<R> | undefined {
  // Other things are carried by the same gesture, such as columns.
  if (!(load instanceof RowLoad)) return undefined;
  const under = document.elementFromPoint(clientX, clientY);
  if (!under || !element.contains(under) || under.closest(".grid-head")) return undefined;
  const row = rowAt(grid, under);
  if (!row) return { load, target: undefined, position: "append" };
  // Dropping on an open group's heading means the place before its first record. A closed group
  // takes nothing.
  if (row.kind === "group" && row.isOpen) return { load, target: row.records[0], position: "before" };
  if (row.kind !== "record") return undefined;
  const box = elementOf(element, row.key)?.getBoundingClientRect();
  if (!box) return undefined;
  const part = (clientY - box.top) / box.height;
  // In a tree, the middle half of a row means into it, unless the row is said to hold none. At 12
  // pixels down a row 40 high, the part is 0.3: into the row in a tree, before it elsewhere. At 32
  // it is 0.8, which is after it in both.
  const isInto =
    grid.rows.tree && grid.settings.holdsRows?.(row.record) !== false && part > 0.25 && part < 0.75;
  return { load, target: row.record, position: isInto ? "append" : part < 0.5 ? "before" : "after" };
}

/** Where the mark lies within the rows' own element, wherever that is scrolled. */
function markOf<R extends Entity>(
  element: Element,
  { target, position }: RowDrop<R>,
): [top: number, height?: number] {
  // Both boxes are measured against the window, so scrolling cancels out in the difference. With
  // the canvas at -200 and a row from 100 to 130, the mark is at 299 for before, at 329 for after,
  // and at 300 with a height of 29 for into.
  const canvas = element.querySelector(".grid-canvas")?.getBoundingClientRect();
  const row = target && elementOf(element, target.key)?.getBoundingClientRect();
  if (!canvas) return [0];
  if (!row) return [canvas.height - 1];
  if (position === "append") return [row.top - canvas.top, row.height - 1];
  return [(position === "before" ? row.top : row.bottom) - canvas.top - 1];
}

function rowAt<R extends Entity>({ rows }: GridModel<R>, element: Element): Row<R> | undefined {
  return rows.all[rows.indexOf(element.closest<HTMLElement>("[data-key]")?.dataset.key ?? "")];
}

function elementOf(element: Element, key: string): Element | null {
  return element.querySelector(`[data-key="${key}"]`);
}
