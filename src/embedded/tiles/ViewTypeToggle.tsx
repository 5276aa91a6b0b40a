/*
 * Draws two icon buttons and marks the one that matches `selectedView`. It keeps no state: a click
 * only calls the host's handler, and the mark moves once the host hands in the other view.
 */
import type { MouseEventHandler } from "react";
import { Glyph } from "../../ui/Glyph";
import type { IconName } from "../../ui/icons";
import { AppIconButton } from "../controls/AppIconButton";

export interface ViewTypeToggleProps {
  selectedView: "grid" | "tiles";
  /** Any true value disables both buttons. */
  disabled?: boolean | string;
  onListViewButtonClick: MouseEventHandler;
  onTileViewButtonClick: MouseEventHandler;
}

/** The switch between the list and the tiles. */
export function ViewTypeToggle({ selectedView, disabled, ...on }: ViewTypeToggleProps) {
  // Called as a plain function, not used as a component. It is made anew at each drawing, and
  // React would take a new component for another one and mount the buttons again.
  const button = (view: string, label: string, icon: IconName, onClick: MouseEventHandler) => (
    <AppIconButton
      color="secondary"
      aria-label={label}
      aria-pressed={view === selectedView}
      data-tip={label}
      selected={view === selectedView}
      disabled={Boolean(disabled)}
      onClick={onClick}
    >
      <Glyph code={icon} />
    </AppIconButton>
  );
  return (
    <>
      {button("grid", "List view", "list", on.onListViewButtonClick)}
      {button("tiles", "Tile view", "table-cells-large", on.onTileViewButtonClick)}
    </>
  );
}
