import type { Entity } from "../base/records/Entity";
import type { ColumnSettings } from "../ui/grid/columns/ColumnSettings";
import { actionColumn } from "../ui/grid/columns/kinds/actionColumn";
import { checkColumn } from "../ui/grid/columns/kinds/checkColumn";
import { type IdsColumnSettings, idsColumn } from "../ui/grid/columns/kinds/idsColumn";
import { textColumn } from "../ui/grid/columns/kinds/textColumn";
import type { CellChange } from "../ui/grid/editing/CellChange";
import { UI } from "../ui/UI";
import { templateNames } from "./names";

// Columns that several of the administrators' grids have.

type Own<R extends Entity> = Partial<IdsColumnSettings<R>>;

export function emailColumn<R extends Entity>(settings: ColumnSettings<R>): ColumnSettings<R> {
  return textColumn({
    text: "Email",
    parse: (text) => text.trim(), // pasted with a blank that nobody sees
    ...settings,
    editor: { vtype: "email" },
  });
}

export function templatesColumn<R extends Entity>(settings: Own<R>): ColumnSettings<R> {
  return idsColumn({
    text: "Apply to Templates",
    names: templateNames,
    emptyCellText: "All",
    editor: {},
    ...settings,
  });
}

/** The roles or the users that something is for. They say nothing while it is for everybody. */
export function audienceColumn<R extends Entity>(
  isForAll: (record: R) => boolean | undefined,
  settings: IdsColumnSettings<R>,
): ColumnSettings<R> {
  return idsColumn<R>({
    emptyCellText: "None",
    render: (ids, record, { column }) =>
      isForAll(record) ? <i className="grid-blank">All</i> : column.textFor(ids, record),
    editor: {},
    ...settings,
  });
}

/** Stays in view on a narrow page. */
export function deleteColumn<R extends Entity>(
  label: string,
  press: (record: R) => void,
  isHidden: (record: R) => boolean,
): ColumnSettings<R> {
  return actionColumn([{ glyph: "trash-can", label, press, isHidden }]);
}

/** Goes with `askBeforeWithdrawing`. */
export function sharingColumn<R extends Entity>(settings: ColumnSettings<R>): ColumnSettings<R> {
  return checkColumn({ text: "Share To\nPartners", width: 92, ...settings });
}

/** Listens to "beforeedit": a tag or role that is shared with partners is withdrawn only after a question. */
export function askBeforeWithdrawing<R extends Entity>(
  kind: string,
  { record, field, originalValue }: CellChange<R>,
): boolean {
  if (field !== "syncInject" || !originalValue) return true;
  const warning = `By withdrawing this ${kind}, you will irreversibly delete this ${kind} for your partners.`;
  void UI.confirmWarning("Remove for Partners?", `${warning}<br>Do you want to proceed?`).then(
    (agreed) => agreed && record.setByName({ syncInject: false }, "edit"),
  );
  return false;
}
