import type { MouseEvent } from "react";
import type { Entity } from "../../../../base/records/Entity";
import { classNames } from "../../../classNames";
import type { Icon } from "../../../icons";
import type { MenuEntries } from "../../../menus/MenuEntry";
import { openMenu } from "../../../menus/openMenu";
import { Sign } from "../../view/Sign";
import type { Cell, ColumnSettings } from "../ColumnSettings";

/** An icon in every row. What depends on the row is given as a function of it. */
export interface RowAction<R extends Entity> {
  glyph: Icon | ((record: R) => Icon);
  label: string | ((record: R) => string);
  className?: string;
  isHidden?(record: R): boolean;
  isDisabled?(record: R): boolean;
  press?(record: R, cell: Cell<R>, event: MouseEvent): void;
  /** Opens a menu in place of acting, made anew for each press. */
  menu?(record: R, cell: Cell<R>): MenuEntries;
}

/** Icons that do something with their row. They stay in sight at the right while the other columns scroll. */
export function actionColumn<R extends Entity>(
  actions: readonly RowAction<R>[],
  settings: ColumnSettings<R> = {},
): ColumnSettings<R> {
  return {
    align: "center",
    width: 12 + actions.length * 32,
    sortable: false,
    resizable: false,
    filter: false,
    ignoreExport: true,
    locked: "right",
    cellClass: () => "actions",
    render: (_value, record, cell) =>
      actions.map((action, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the actions of a column never change their places
        <ActionIcon key={index} action={action} record={record} cell={cell} />
      )),
    ...settings,
  };
}

interface ActionIconProps<R extends Entity> {
  action: RowAction<R>;
  record: R;
  cell: Cell<R>;
}

function ActionIcon<R extends Entity>({ action, record, cell }: ActionIconProps<R>) {
  const { glyph, label, className, menu, press } = action;
  if (action.isHidden?.(record)) return null;
  const name = typeof label === "function" ? label(record) : label;
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={name}
      aria-haspopup={menu && "menu"}
      data-tip={name}
      className={classNames("grid-action", className)}
      disabled={action.isDisabled?.(record)}
      onClick={(event) => {
        if (menu)
          openMenu({ entries: menu(record, cell), at: besideRight(event.currentTarget), align: "tr-br?" });
        else press?.(record, cell, event);
      }}
    >
      <Sign code={typeof glyph === "function" ? glyph(record) : glyph} />
    </button>
  );
}

/** Under an icon, a little to the left of its right edge. */
function besideRight(icon: Element): { clientX: number; clientY: number } {
  const { right, bottom } = icon.getBoundingClientRect();
  return { clientX: right - 15, clientY: bottom };
}
