/*
 * Draws the open filter panel from a `PendingFilters`: one form for each item, and buttons that
 * add a filter, clear all or apply. The forms never change an item in place but hand a changed
 * copy to `filters`, which swaps it in by id and so redraws the observers. The grid's own filters
 * change only on apply or clear all.
 */
import { observer } from "mobx-react-lite";
import { useEffect, useMemo, useRef } from "react";
import { Button } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import { FloatingPanel } from "../../ui/panels/FloatingPanel";
import { SelectField } from "../controls/SelectField";
import { TextField } from "../controls/TextField";
import { useTranslate } from "../translations/useTranslate";
import { type FilterInputProps, type FilterItem, textOf } from "./DataColumn";
import type { DataGridModel } from "./DataGridModel";
import type { PendingFilters } from "./PendingFilters";

interface PanelProps<Row> {
  grid: DataGridModel<Row>;
  filters: PendingFilters<Row>;
}

/** Collects filters under the grid's header, and applies them together. All of them must hold. */
export const GridFilterPanel = observer(function GridFilterPanel<Row>(
  props: PanelProps<Row> & { root: HTMLElement },
) {
  const { grid, filters, root } = props;
  const { t } = useTranslate();
  // The panel hangs at the grid's left edge, right below the header: with the grid's top at 100
  // and a header of 40 pixels, at 140. It is measured once for each root, so typing doesn't move
  // the panel.
  const corner = useMemo(() => {
    const { left, top } = root.getBoundingClientRect();
    return { clientX: left, clientY: top + (root.querySelector(".grid-head")?.clientHeight ?? 0) };
  }, [root]);
  const forms = useRef<HTMLDivElement>(null);
  const count = filters.items.length;
  // A new filter's input takes the focus by itself; a deleted filter takes the focused button away.
  useEffect(() => {
    // The last child is the form of the last item, and the value's input comes last within it.
    // Going from two filters to one focuses the remaining form. Replacing the only filter leaves
    // the count at 1, so this doesn't run, and the new form's `autoFocus` does the work.
    [...(forms.current?.children[count - 1]?.querySelectorAll("input") ?? [])].at(-1)?.focus();
  }, [count]);
  return (
    <FloatingPanel
      at={corner}
      align="tl-bl?"
      className="filter-panel"
      label={t("grid.column-menu-filter")}
      takesFocus
      onClose={() => grid.closeFilterPanel()}
    >
      <div ref={forms}>
        {filters.items.map((item) => (
          <FilterForm key={item.id} grid={grid} filters={filters} item={item} />
        ))}
      </div>
      <footer>
        <Button look="text" glyph="plus" disabled={!filters.canAdd} onClick={() => filters.add()}>
          {t("grid.filter-panel-add-filter")}
        </Button>
        <Button look="text" onClick={() => filters.clearAll()}>
          {t("grid.filter-panel-remove-all")}
        </Button>
        <Button look="primary" onClick={() => filters.apply()}>
          {t("grid.filter-panel-apply-filters")}
        </Button>
      </footer>
    </FloatingPanel>
  );
});

/**
 * One filter's column, operator and value. Another operator keeps the value entered so far, while
 * another column starts over with its first operator and no value. The id stays the same in both
 * cases, so React keeps the form; the value's input is keyed by the field, and is made anew for
 * another column.
 */
const FilterForm = observer(function FilterForm<Row>({
  grid,
  filters,
  item,
}: PanelProps<Row> & { item: FilterItem }) {
  const { t } = useTranslate();
  // Holds the item's own column and those without a filter, so the choice can't lead to two
  // filters on one column.
  const columns = filters.columnsFor(item);
  const operators = columns.find(({ field }) => field === item.field)?.operators ?? [];
  // The default applies only to undefined: an operator that names no input gets the text field,
  // while null, as for "is-empty", stays null and draws nothing.
  const { Input = TextFilterInput } = grid.operatorOf(item) ?? {};
  return (
    <div className="filter-form">
      <IconButton glyph="xmark" label={t("grid.filter-panel-delete")} onClick={() => filters.remove(item)} />
      {filters.items.length > 1 && (
        <span className="filter-logic">
          {item !== filters.items[0] && t("grid.filter-panel-operator-and")}
        </span>
      )}
      <SelectField
        label={t("grid.filter-panel-columns")}
        options={columns.map(({ field, headerName = field }) => ({ value: field, label: headerName }))}
        value={item.field}
        onChange={(field) => filters.changeColumn(item, field)}
      />
      <SelectField
        label={t("grid.filter-panel-operator")}
        options={operators.map(({ name }) => ({ value: name, label: t(`grid.filter-operator-${name}`) }))}
        value={item.operator}
        onChange={(operator) => operator && filters.change({ ...item, operator })}
      />
      <div className="filter-value">
        {Input && (
          <Input
            key={item.field}
            label={t("grid.filter-panel-input-label")}
            autoFocus={item === filters.items.at(-1)}
            value={item.value}
            onChange={(value) => filters.change({ ...item, value })}
          />
        )}
      </div>
    </div>
  );
});

/**
 * A missing value, or a list left over from another operator, shows as an empty text. The label,
 * focus and change handler pass through in `rest`.
 */
function TextFilterInput({ value, ...rest }: FilterInputProps) {
  const { t } = useTranslate();
  return <TextField placeholder={t("grid.filter-panel-input-placeholder")} value={textOf(value)} {...rest} />;
}
