import { observer } from "mobx-react-lite";
import { type KeyboardEvent, type PointerEvent, type ReactNode, useState } from "react";
import { IconButton } from "../buttons/IconButton";
import { classNames } from "../classNames";
import type { Icon } from "../icons";
import { startDrag } from "../startDrag";
import { useWidth } from "../useWidth";
import type { Region } from "./Region";
import "./split.css";

type Side = "left" | "right" | "top" | "bottom";

interface SplitProps {
  /** The part whose size the user sets, */
  region: Region;
  /** what it shows, */
  panel: ReactNode;
  /** where it stands, */
  side: Side;
  /** and what it is called. */
  label: string;
  /** It can be put away. */
  collapsible?: boolean;
  /**
   * The width that the other part keeps. Where that leaves too little for the panel, the panel takes its place; one
   * that can be put away covers most of it.
   */
  leastRest?: number;
  /** The part that takes what is left. */
  children: ReactNode;
}

const LEAST_REST = 48;
const LINE = 1;
const arrows: Record<Side, [open: Icon, collapsed: Icon]> = {
  left: ["angle-left", "angle-right"],
  right: ["angle-right", "angle-left"],
  top: ["angle-up", "angle-down"],
  bottom: ["angle-down", "angle-up"],
};

/** Two parts with a bar between them that can be dragged. Splits within splits make a whole border layout. */
export const Split = observer((props: SplitProps) => {
  const { region, panel, side, label, collapsible, children } = props;
  const [whole, setWhole] = useState<HTMLElement | null>(null);
  const width = useWidth(whole);
  const isAcross = side === "left" || side === "right";
  const isFirst = side === "left" || side === "top";
  const isNarrow = width > 0 && width < (props.leastRest ?? 0) + region.min;
  const isAlone = isNarrow && !collapsible;
  const leastRest = isNarrow ? LEAST_REST : (props.leastRest ?? LEAST_REST);
  const room = () => {
    const { clientWidth = 0, clientHeight = 0 } = whole ?? {};
    return (isAcross ? clientWidth : clientHeight) - leastRest;
  };

  const drag = (event: PointerEvent) => {
    if (region.collapsed) return;
    const start = Math.min(region.size, room());
    const move = (x: number, y: number) =>
      region.resize(start + (isAcross ? x : y) * (isFirst ? 1 : -1), room());
    startDrag(event, move, () => region.save());
  };
  const press = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -10, ArrowUp: -10, ArrowRight: 10, ArrowDown: 10 }[event.key];
    if (!step || region.collapsed) return;
    region.resize(region.size + (isFirst ? step : -step), room());
    region.save();
    event.preventDefault();
  };

  const length = region.collapsed ? 0 : region.size;
  const panelWidth = isAlone
    ? { width: "100%" }
    : { width: length, maxWidth: `calc(100% - ${leastRest + LINE}px)` };
  return (
    <div ref={setWhole} className={classNames("split", side, isAlone && "alone")}>
      <div
        className="split-panel"
        inert={region.collapsed}
        style={isAcross ? panelWidth : { height: length }}
      >
        {panel}
      </div>
      <div className={region.collapsed ? "split-bar collapsed" : "split-bar"}>
        <hr
          aria-label={label}
          aria-orientation={isAcross ? "vertical" : "horizontal"}
          aria-valuenow={length}
          tabIndex={0}
          onPointerDown={drag}
          onKeyDown={press}
        />
        {collapsible && (
          <IconButton
            glyph={arrows[side][region.collapsed ? 1 : 0]}
            label={`${region.collapsed ? "Show" : "Hide"} ${label}`}
            aria-expanded={!region.collapsed}
            onClick={() => region.toggle()}
          />
        )}
      </div>
      <div className="split-rest" inert={isAlone}>
        {children}
      </div>
    </div>
  );
});
