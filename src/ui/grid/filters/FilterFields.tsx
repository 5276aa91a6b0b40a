import { observer } from "mobx-react-lite";
import type { Entity } from "../../../base/records/Entity";
import type { ComponentTypes } from "../../Component";
import { Field } from "../../fields/Field";
import type { Column } from "../columns/Column";
import type { GridModel } from "../GridModel";

interface FilterFieldsProps<R extends Entity> {
  grid: GridModel<R>;
  column: Column<R>;
}

/** The fields in which the user says what a column is filtered by, for its menu or for a panel. */
export const FilterFields = observer(function FilterFields<R extends Entity>({
  grid,
  column,
}: FilterFieldsProps<R>) {
  const { filters } = grid;
  const values = filters.of(column);
  return (
    <div className="grid-filter-fields">
      {Object.entries(filters.kindOf(column) ?? {}).map(([name, { label, xtype, settings }]) => (
        <Field
          key={name}
          type={xtype as keyof ComponentTypes}
          label={label}
          value={values?.[name]}
          {...({ ...filterField, ...settings?.(() => filters.optionsOf(column)) } as object)}
          onChange={(value: unknown) => filters.set(column, name, value)}
        />
      ))}
    </div>
  );
});

/** The form runtime knows these fields by their mark, and leaves them as they are. */
const filterField = { isGridFilter: true, clearable: true, checkChangeBuffer: 500 };
