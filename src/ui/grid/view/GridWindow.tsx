import { type ReactNode, useContext } from "react";
import type { Entity } from "../../../base/records/Entity";
import { classNames } from "../../classNames";
import { Toolbar } from "../../layouts/Toolbar";
import { ScreenContext } from "../../screens/ScreenContext";
import { Window, type WindowProps } from "../../windows/Window";
import type { GridModel } from "../GridModel";
import { Grid } from "./Grid";
import "./gridWindow.css";

interface GridWindowProps<R extends Entity> extends WindowProps {
  title: string;
  /** Missing as long as it is being made. */
  grid: GridModel<R> | undefined;
  /** Stands above the grid, such as a search field. */
  bar?: ReactNode;
}

/** A screen's window that is one grid. Without a width, it fills the page. */
export function GridWindow<R extends Entity>({
  grid,
  bar,
  className,
  children,
  ...window
}: GridWindowProps<R>) {
  const screen = useContext(ScreenContext);
  return (
    <Window
      fullScreen={window.width === undefined || undefined}
      className={classNames("grid-window", className)}
      onClose={() => screen?.close()}
      {...window}
    >
      {bar && <Toolbar label={window.title}>{bar}</Toolbar>}
      {grid && <Grid grid={grid} label={window.title} />}
      {children}
    </Window>
  );
}
