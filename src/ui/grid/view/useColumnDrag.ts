/*
 * Turns a press on a header into a carried column, and the pointer's place into moves within the
 * grid's column list. Both halves share one variable, the pressed column, so they are set up and
 * ended in the same effect. The order changes while the pointer is still moving, which leaves
 * nothing to do at the drop.
 */
import { type RefObject, useEffect } from "react";
import type { Entity } from "../../../base/records/Entity";
import { carry, dropPlace } from "../../gestures/carry";
import type { Column } from "../columns/Column";
import type { GridModel } from "../GridModel";

/** Lets headers be dragged to another place: the columns change places while the pointer goes over them. */
export function useColumnDrag<R extends Entity>(
  grid: GridModel<R>,
  head: RefObject<HTMLElement | null>,
): void {
  const { movableColumns } = grid.settings;
  useEffect(() => {
    const element = head.current;
    if (!element || !movableColumns) return;
    let dragged: Column<R> | undefined;
    const press = (event: PointerEvent) => {
      const target = event.target as Element;
      dragged = movableAt(grid, target);
      const isHeld = dragged && event.button === 0 && !target.closest("button, .grid-resizer");
      if (isHeld) carry(event, () => dragged && { load: dragged, text: dragged.label });
    };
    element.addEventListener("pointerdown", press);
    const endPlace = dropPlace(element, {
      over: ({ load, clientX, clientY }) => {
        // Only the column pressed in this header is accepted; rows or another grid's columns are
        // refused.
        if (!dragged || load !== dragged) return false;
        const header = document.elementFromPoint(clientX, clientY)?.closest("[data-header]");
        const target = header && movableAt(grid, header);
        if (target && target !== dragged) changePlaces(grid, dragged, target, isPast(header, clientX));
        return true;
      },
      drop: () => {},
    });
    return () => {
      element.removeEventListener("pointerdown", press);
      endPlace();
    };
  }, [grid, head, movableColumns]);
}

/** Puts a column on the other side of one that the pointer has crossed by half. */
function changePlaces<R extends Entity>(
  { columns }: GridModel<R>,
  dragged: Column<R>,
  target: Column<R>,
  isPastMiddle: boolean,
): void {
  const { list } = columns;
  const goesRight = list.indexOf(dragged) < list.indexOf(target);
  // The half keeps columns of unequal width from flickering. Say A is 50 wide and B, to its right,
  // 200. Swapped at x = 60, B would lie under the pointer again and swap straight back. Swapped
  // past 150, the pointer is beyond B's new middle at 100, and the order holds.
  if (goesRight && isPastMiddle) columns.move(dragged, list[list.indexOf(target) + 1]);
  if (!goesRight && !isPastMiddle) columns.move(dragged, target);
}

function isPast(header: Element, x: number): boolean {
  const { left, width } = header.getBoundingClientRect();
  return x > left + width / 2;
}

/** The topmost column at an element; frozen ones stay where they are. */
function movableAt<R extends Entity>({ columns }: GridModel<R>, element: Element): Column<R> | undefined {
  const id = element.closest<HTMLElement>("[data-header]")?.dataset.header;
  // Applies to the pressed column and to the target alike, so nothing changes places with a frozen
  // column.
  return columns.list.find((column) => column.id === id && !column.locked);
}
