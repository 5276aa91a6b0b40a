/*
 * Puts a drawer beside the main content and lets the user change its width by dragging a grip or
 * pressing a button. The width is the only state, and whether the drawer is open follows from it,
 * so the two ways can't disagree. A collapsed drawer hides its content without unmounting it,
 * which keeps the state inside.
 */
import { type PointerEvent, type ReactNode, useState } from "react";
import { DirectionIcon } from "../../embedded/controls/DirectionIcon";
import { useTranslate } from "../../embedded/translations/useTranslate";
import { classNames } from "../../ui/classNames";
import { startDrag } from "../../ui/startDrag";
import "./frames.css";

type Side = "left" | "right";

/**
 * In pixels. The button always opens to this width, not to one dragged before.
 */
const OPEN_WIDTH = 280;
const COLLAPSED_WIDTH = 20;

/** A drawer at one side, and the main content in the rest of the width. */
export function DrawerLayout(props: { drawerSide: Side; drawerContent: ReactNode; children: ReactNode }) {
  return (
    <div className={`drawer-layout ${props.drawerSide}`}>
      <ResizableDrawer side={props.drawerSide}>{props.drawerContent}</ResizableDrawer>
      <div className="drawer-layout-main">{props.children}</div>
    </div>
  );
}

function ResizableDrawer({ side, children }: { side: Side; children: ReactNode }) {
  const { t } = useTranslate();
  // Read once, at the first render: a window 500 wide starts collapsed, one of 560 starts open.
  const [width, setWidth] = useState(innerWidth < 2 * OPEN_WIDTH ? COLLAPSED_WIDTH : OPEN_WIDTH);
  const isOpen = width > COLLAPSED_WIDTH;
  const resize = (press: PointerEvent) => {
    const box = press.currentTarget.parentElement?.getBoundingClientRect();
    if (!isOpen || !box) return;
    // The distance from the drawer's outer edge: a right drawer ending at 1000 is 350 wide with
    // the pointer at 650.
    const widthAt = (x: number) => (side === "left" ? x - box.left : box.right - x);
    // Dragging down to 20 or less collapses the drawer, after which only the button opens it.
    startDrag(press, (byX) => setWidth(Math.max(COLLAPSED_WIDTH, widthAt(press.clientX + byX))));
  };
  return (
    <nav className={classNames("resizable-drawer", isOpen && "open")} style={{ width }}>
      <div className="resizable-drawer-content" hidden={!isOpen}>
        {children}
      </div>
      <div className="resizable-drawer-grip" onPointerDown={resize} />
      <button
        type="button"
        className="resizable-drawer-toggle"
        aria-label={t(isOpen ? "controls.collapse" : "controls.expand")}
        onClick={() => setWidth(isOpen ? COLLAPSED_WIDTH : OPEN_WIDTH)}
      >
        <DirectionIcon direction={isOpen === (side === "left") ? "left" : "right"} />
      </button>
    </nav>
  );
}
