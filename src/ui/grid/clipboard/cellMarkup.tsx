import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import type { Entity } from "../../../base/records/Entity";
import type { Column } from "../columns/Column";
import type { GridModel } from "../GridModel";

/** What a cell shows, as markup. It is drawn for this, whether it is in view or not. */
export function cellMarkup<R extends Entity>(grid: GridModel<R>, record: R, column: Column<R>): string {
  const row = grid.rows.rowOf(record);
  if (!row) return "";
  const place = document.createElement("div");
  const root = createRoot(place);
  flushSync(() => root.render(column.draw(column.value(record), { grid, column, row, record })));
  const markup = place.innerHTML;
  root.unmount();
  return markup;
}
