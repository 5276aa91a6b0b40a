/*
 * Describes how a saved filter looks in the panel's grid and what its context menu offers.
 * FiltersController builds the grid from filterColumns and passes itself to filterMenu, whose
 * entries call back into it. An icon is kept on the filter as a stored code, which storedIcon
 * turns into a glyph for both the row and the menu.
 */
import { shortNum } from "../../../base/numbers/numbers";
import type { FormQuery } from "../../../data/filters/FormQuery";
import { Glyph } from "../../../ui/Glyph";
import type { ColumnSettings } from "../../../ui/grid/columns/ColumnSettings";
import { storedIcon } from "../../../ui/icons";
import type { MenuEntry } from "../../../ui/menus/MenuEntry";

/** The icons that a filter can have: their stored codes, and their names. */
const filterIcons: Readonly<Record<string, string>> = {
  f07a: "shopping-cart",
  f5f3: "file-certificate",
  f03d: "video",
  f187: "archive",
  f672: "lightbulb-on",
  f0f3: "bell",
  f0d1: "truck",
  f0cb: "list-ol",
  f316: "file-check",
  f071: "exclamation-triangle",
  f002: "search",
  f15c: "file-alt",
  f275: "industry",
  f49e: "box-open",
  f4b7: "container-storage",
  f2f7: "shield-check",
  f54e: "store",
  f7e4: "fire-alt",
  f4cb: "leaf-heart",
  f085: "cogs",
  f724: "trees",
  f043: "tint",
  f0c3: "flask",
  f5fd: "layer-group",
  f0c0: "users",
  f5ed: "draw-circle",
  f073: "calendar-alt",
  f005: "star",
  f056: "minus-circle",
  f468: "boxes",
};

/**
 * Just what the menu calls. Results are unknown because the menu ignores them, so a method may
 * return a promise or nothing.
 */
interface FilterActions {
  renameFilter(filter: FormQuery): unknown;
  onSelectFilterIcon(filter: FormQuery, icon: string): unknown;
  onDeleteFilter(filter: FormQuery): unknown;
}

/** The icon; and while the panel is expanded, the name and the count. */
export function filterColumns(panel: { prefilterExpanded: boolean }): ColumnSettings<FormQuery>[] {
  // A count of 0 is shown, while null, undefined or a negative number gives no pill. Where
  // storedIcon finds nothing, the general filter glyph stands in.
  const render = (_: unknown, { icon, name, count }: FormQuery) => (
    <>
      <Glyph className="portal-remoteforms-navigation-filters-icon" code={storedIcon(icon) ?? "filter"} />
      <span className="filter-name">{name}</span>
      {panel.prefilterExpanded && typeof count === "number" && count >= 0 && (
        <span className="portal-remoteforms-navigation-filters-counter-pill">{shortNum(count)}</span>
      )}
    </>
  );
  // Returns the message for a bad name and undefined for a good one. Trimming is for the check
  // alone: "  " is refused, " Mine " passes with its blanks.
  const validator = (name: unknown) => (String(name).trim() ? undefined : "Required");
  return [
    {
      dataIndex: "name",
      flex: 1,
      minWidth: 40,
      render,
      // A tip is needed only while the panel is collapsed.
      cellTip: (_, { name }) => (panel.prefilterExpanded ? undefined : name),
      editor: { xtype: "textfield", allowBlank: false, validator, emptyText: "Name of the filter" },
    },
  ];
}

export function filterMenu(filter: FormQuery, actions: FilterActions): MenuEntry[] {
  // The choices appear in the order of the table above, as its keys are no plain integers.
  const icons = Object.entries(filterIcons).map(([code, name]) => ({
    text: name,
    tip: name,
    glyph: storedIcon(code),
    className: "filter-icon-choice",
    // Hands on the code, not the name, since the code is what the filter stores.
    run: () => actions.onSelectFilterIcon(filter, code),
  }));
  return [
    { text: "Rename", glyph: "pencil", run: () => actions.renameFilter(filter) },
    { text: "Select Icon", glyph: "image", menu: icons },
    { text: "Delete", glyph: "trash", run: () => actions.onDeleteFilter(filter) },
  ];
}
