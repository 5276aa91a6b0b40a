import { IconButton } from "../../ui/buttons/IconButton";
import type { MenuEntry } from "../../ui/menus/MenuEntry";
import { translate, useTranslate } from "../translations/useTranslate";
import type { DataColumn } from "./DataColumn";

/** The last column of a list of settings: a menu whose one entry deletes the row. */
export function actionsColumn<Row>(remove: (row: Row) => unknown): DataColumn<Row> {
  const text = translate("action-button-label.delete");
  return {
    field: "actions",
    width: 64,
    pinned: "right",
    render: (row) => (
      <RowActionsMenu
        entries={[{ text, glyph: "trash-can", className: "destructive", run: () => remove(row) }]}
      />
    ),
  };
}

function RowActionsMenu({ entries }: { entries: MenuEntry[] }) {
  const { t } = useTranslate();
  return <IconButton glyph="ellipsis" label={t("controls.actions")} menu={entries} />;
}
