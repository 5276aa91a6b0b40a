import { runInAction } from "mobx";
import type { Entity } from "../../base/records/Entity";
import type { FilterValues } from "./filters/ColumnFilters";
import type { GridModel } from "./GridModel";

interface ColumnState {
  id: string;
  hidden: boolean;
  /** Absent while the column takes a share of the free room. */
  width?: number;
}

/** How people left a grid, as plain data. */
export interface GridState {
  columns: readonly ColumnState[];
  sorters: readonly { id: string; descending: boolean }[];
  filters: Readonly<Record<string, FilterValues>>;
  scrollTop: number;
}

export function readState<R extends Entity>(grid: GridModel<R>): GridState {
  const { columns, rows, filters, view, leftAt } = grid;
  return {
    columns: columns.every.map(({ id, hidden, fullWidth, flex }) => ({
      id,
      hidden,
      width: flex ? undefined : fullWidth,
    })),
    sorters: rows.sorters.map(({ id, descending = false }) => ({ id, descending })),
    filters: filters.values,
    scrollTop: view?.scrollTop ?? leftAt,
  };
}

/** Puts a grid back as it was left. Columns that are gone since are passed over, new ones stay where they are. */
export function putBackState<R extends Entity>(grid: GridModel<R>, state: Partial<GridState>): void {
  const { columns } = grid;
  grid.leftAt = state.scrollTop ?? 0;
  runInAction(() => {
    const saved = state.columns ?? [];
    const places = new Map(saved.map(({ id }, index) => [id, index]));
    const placeOf = (id: string) => places.get(id) ?? saved.length;
    columns.list = [...columns.list].sort((a, b) => placeOf(a.leaves[0].id) - placeOf(b.leaves[0].id));
    for (const { id, hidden, width } of saved) {
      const column = columns.find(id);
      column?.change({ hidden });
      if (width) column?.resize(width);
    }
    for (const { id, descending } of [...(state.sorters ?? [])].reverse()) {
      const column = columns.find(id);
      if (column) grid.sort(column, descending ? "DESC" : "ASC");
    }
    for (const [id, values] of Object.entries(state.filters ?? {})) {
      const column = columns.find(id);
      if (column) grid.filters.replace(column, values);
    }
  });
}
