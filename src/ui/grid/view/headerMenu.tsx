/*
 * Builds the entries of the menu at a column's header, and the filter form that opens from it.
 * Each part of the menu has its own builder, which returns an empty list where the column or grid
 * doesn't offer it; what is left gets joined with dividers. The entries keep no state: running one
 * calls the grid or the column, which hold it. The form writes to the grid's filters and keeps
 * text it couldn't read there, so that the text is back when the form is drawn again.
 */
import { observer } from "mobx-react-lite";
import type { Entity } from "../../../base/records/Entity";
import type { ComponentTypes } from "../../Component";
import type { BaseField } from "../../fields/BaseField";
import { Field } from "../../fields/Field";
import type { MenuEntry } from "../../menus/MenuEntry";
import type { Column } from "../columns/Column";
import { isUnread } from "../filters/ColumnFilters";
import type { GridModel } from "../GridModel";

/** What a column's header offers: sorting, grouping, filters, and which columns are shown. A symbol has no room for it. */
export function headerMenu<R extends Entity>(grid: GridModel<R>, column: Column<R>): MenuEntry[] {
  if (column.settings.isRowHeader || column.settings.glyph) return [];
  // Replaces the standard entries altogether. Row headers and glyph columns have returned by now,
  // so this setting is never asked about them.
  if (grid.settings.headerMenu) return grid.settings.headerMenu(column);
  const parts = [sorting(grid, column), grouping(grid, column), filters(grid, column), columns(grid)];
  // Empty parts go first, so the index counts only what is left and no divider leads, trails or
  // doubles. With sorting and filters empty, the result is grouping, "-", columns.
  return parts
    .filter((part) => part.length)
    .flatMap((part, index): MenuEntry[] => (index ? ["-", ...part] : part));
}

function sorting<R extends Entity>(grid: GridModel<R>, column: Column<R>): MenuEntry[] {
  if (!column.isSortable) return [];
  return [
    { text: "Sort Ascending", glyph: "arrow-down-wide-short", run: () => grid.sort(column, "ASC") },
    { text: "Sort Descending", glyph: "arrow-up-wide-short", run: () => grid.sort(column, "DESC") },
  ];
}

function grouping<R extends Entity>(grid: GridModel<R>, column: Column<R>): MenuEntry[] {
  if (!column.settings.groupable) return [];
  const isGrouped = grid.rows.grouping?.id === column.id;
  return [
    {
      text: "Group by this column",
      checked: isGrouped,
      // On the column that is grouped by already, the same entry takes the grouping away.
      run: () => grid.groupBy(isGrouped ? undefined : column),
    },
  ];
}

function filters<R extends Entity>(grid: GridModel<R>, column: Column<R>): MenuEntry[] {
  if (!grid.filters.kindOf(column)) return [];
  const isFiltered = Boolean(grid.filters.of(column));
  return [
    {
      text: "Filter",
      glyph: "filter",
      menu: () => [
        { content: <FilterFields grid={grid} column={column} /> },
        { text: "Clear", disabled: !isFiltered, run: () => grid.filters.replace(column) },
      ],
    },
  ];
}

function columns<R extends Entity>(grid: GridModel<R>): MenuEntry[] {
  const { every, shown } = grid.columns;
  // A column's own setting wins, even when it is false; the grid's counts only where the column
  // has none.
  const hideable = every.filter(({ settings }) => settings.hideable ?? grid.settings.hideableColumns);
  if (!hideable.length) return [];
  const entries = () =>
    hideable.map((column): MenuEntry => {
      // The last shown column can't be hidden, or no header would be left to open this menu from.
      // Hidden ones can still be ticked then.
      const isLast = !column.hidden && shown.length === 1;
      const run = () => column.change({ hidden: !column.hidden });
      return { text: column.label, checked: !column.hidden, disabled: isLast, keepOpen: true, run };
    });
  return [{ text: "Columns", glyph: "table-columns", menu: entries }];
}

interface FilterFieldsProps<R extends Entity> {
  grid: GridModel<R>;
  column: Column<R>;
}

/** The fields in which the user says what a column is filtered by. */
const FilterFields = observer(function FilterFields<R extends Entity>({
  grid: { filters },
  column,
}: FilterFieldsProps<R>) {
  const wantedBy = (name: string) => filters.of(column)?.[name];
  // An unread entry is typed back into its field first. On blur, text with errors is stored beside
  // the field's value; a valid value is written here only to replace an unread entry, as other
  // changes arrive through onChange. The filter is looked up again at that moment, since it may
  // have changed after the field was set up.
  const heed = (field: BaseField, name: string) => {
    const wanted = wantedBy(name);
    if (isUnread(wanted)) field.retype(wanted.unread);
    field.on("blur", () => {
      const value = field.getValue();
      if (field.activeErrors.length) filters.set(column, name, { unread: field.text, value });
      else if (isUnread(wantedBy(name))) filters.set(column, name, value);
    });
  };
  return (
    <div className="grid-filter-fields">
      {Object.entries(filters.kindOf(column) ?? {}).map(([name, { label, xtype, settings }]) => {
        const wanted = wantedBy(name);
        return (
          <Field
            key={name}
            type={xtype as keyof ComponentTypes}
            label={label}
            value={isUnread(wanted) ? wanted.value : wanted}
            {...({ ...filterField, ...settings?.(() => filters.optionsOf(column)) } as object)}
            onChange={(value: unknown) => filters.set(column, name, value)}
            field={(field) => heed(field, name)}
          />
        );
      })}
    </div>
  );
});

/** The form runtime knows these fields by their mark, and leaves them as they are. */
const filterField = {
  isGridFilter: true,
  clearable: true,
  checkChangeBuffer: 500,
  validateOnChange: true,
};
