/*
 * Turns the layout of a list into the columns of its items grid. Fixed columns come first, then
 * one per selected language, then one per custom field. Fixed columns that don't apply are hidden,
 * not left out. The layout is read once, when the columns are built, while `tree` is asked at
 * display time for an item's level, its ancestors and whether it is a trailing row.
 */
import { undeclaredField } from "../../base/records/Entity";
import { Data } from "../../base/reference/Data";
import { isEmpty } from "../../base/values/isEmpty";
import { Languages } from "../../data/languages/Languages";
import type { CustomField } from "../../data/lists/CustomField";
import type { ListItem } from "../../data/lists/ListItem";
import { customValueIndex } from "../../forms/customFields/customValues";
import { getCustomFieldColumnConfig } from "../../forms/customFields/getCustomFieldColumnConfig";
import type { ColumnSettings } from "../../ui/grid/columns/ColumnSettings";
import { actionColumn } from "../../ui/grid/columns/kinds/actionColumn";
import { listColumn } from "../../ui/grid/columns/kinds/listColumn";
import { textColumn } from "../../ui/grid/columns/kinds/textColumn";
import type { MenuEntry } from "../../ui/menus/MenuEntry";
import type { ItemTree } from "./ItemTree";
import { appliesAt, translationIndex } from "./itemRows";

type ItemColumn = ColumnSettings<ListItem>;

/** What decides which columns the items have. */
export interface ItemLayout {
  hasValues: boolean;
  hasFilters: boolean;
  /** Items can be added, moved, renamed and removed. */
  isArranged: boolean;
  /**
   * Has an effect only together with `isArranged`.
   */
  showsRemove: boolean;
  /**
   * When set, texts are chosen from this built-in table and short values are read-only.
   */
  itemListId: string | undefined;
  /**
   * Language codes. The columns follow the order of `Languages.records`, and a code not found
   * there gets none.
   */
  languages: readonly string[];
  customFields: readonly CustomField[];
}

interface ItemCommands {
  tree: ItemTree;
  remove(item: ListItem): void;
  menuFor(item: ListItem): MenuEntry[];
}

export function itemColumns(layout: ItemLayout, { tree, remove, menuFor }: ItemCommands): ItemColumn[] {
  const { isArranged, itemListId } = layout;
  const columns: ItemColumn[] = [
    actionColumn([{ glyph: "circle-minus", label: "Remove", press: remove }], {
      id: "remove",
      tooltip: "Remove",
      locked: true,
      hidden: !isArranged || !layout.showsRemove,
    }),
    {
      ...(itemListId ? referenceColumn(itemListId) : textColumn({ editor: {} })),
      text: "Items",
      dataIndex: "t",
      tree: true,
      flex: 1,
      minWidth: 250,
      emptyCellText: "Input new item",
      readOnly: !isArranged,
    },
    textColumn({
      text: "Short Value",
      help: "Use separate value to save to the database (i.e. a code)",
      dataIndex: "v",
      width: 140,
      hidden: !layout.hasValues,
      readOnly: !isArranged || Boolean(itemListId),
      // The prompt appears only beside an item that has a text, so the empty row for new items
      // stays blank here.
      render: (value: string, item) => value || (item.t && <i className="grid-blank">Input short value</i>),
      editor: {},
    }),
    textColumn({
      text: "Filter Value",
      help: "Add ability to filter list by another value",
      dataIndex: "f",
      width: 140,
      hidden: !layout.hasFilters,
      emptyCellText: "Input filter value",
      editor: {},
    }),
    actionColumn(
      [{ glyph: "bars", label: "Item menu", menu: menuFor, isHidden: (item) => tree.isTrailing(item) }],
      { id: "menu", tooltip: "Item menu", hidden: !isArranged },
    ),
    ...Languages.records
      .filter(({ code }) => layout.languages.includes(code))
      .map(({ code, name }) =>
        textColumn<ListItem>({
          text: name,
          dataIndex: undeclaredField<ListItem>(translationIndex(code)),
          width: 200,
          leastWidth: 130,
          editor: {},
        }),
      ),
    ...layout.customFields.map((field) => customColumn(field, tree)),
  ];
  // The order of the items is part of the list.
  return columns.map((column) => ({ ...column, sortable: false, filter: false }));
}

/** The text is chosen from a built-in table, and the short value follows it. */
function referenceColumn(itemListId: string): ItemColumn {
  // An entry without a short value uses its text as one. An unknown table gives an empty choice.
  const items = (Data[itemListId] ?? []).map(({ t, v }) => ({ t, v: v ?? t }));
  return listColumn({
    items,
    editor: {},
    // Text and short value change together: "NORWAY" also sets "NO". A cleared text, or one the
    // table lacks, empties the short value, so none is left over from the previous text.
    changes: (t) => ({ t: t ?? "", v: items.find((item) => item.t === t)?.v ?? "" }),
  });
}

function customColumn(field: CustomField, tree: ItemTree): ItemColumn {
  const column = getCustomFieldColumnConfig<ListItem>(field);
  // The same index serves the item and its ancestors when an inherited value is looked up.
  const index = customValueIndex(field.name);
  // An import leaves what isn't of the field's type as text.
  const textOf = (value: unknown) => column.toText?.(value) || String(value ?? "");
  // A field limited to certain levels isn't inherited; an empty `limitToLevels` counts as no
  // limit.
  const inherits = field.passToChildren && !field.limitToLevels?.length;
  return {
    ...column,
    text: field.displayName ?? field.name,
    cellClass: (_value, item) => (appliesAt(field, tree.levelOf(item)) ? undefined : "list-cell-disabled"),
    // An item's own value wins. Without one, a weight of 1.125 on Red appears in muted form on its
    // child Wine; this is display only, and nothing is written to the child. Rows without a text
    // show no inherited value.
    render: (value, item) => {
      if (!inherits || !item.t || !isEmpty(value)) return textOf(value);
      const ancestor = tree.ancestorsOf(item).find((above) => !isEmpty(above.get(index)));
      return ancestor && <i className="grid-blank">{textOf(ancestor.get(index))}</i>;
    },
  };
}
