import type { ReactNode } from "react";
import "./drawer.css";

interface DrawerProps {
  open: boolean;
  side?: "left" | "right";
  width: number;
  label: string;
  children: ReactNode;
}

/** Slides in beside the content and takes its room there. What it holds keeps its width meanwhile. */
export function Drawer({ open, side = "right", width, label, children }: DrawerProps) {
  return (
    <aside aria-label={label} className={`drawer ${side}`} style={{ width: open ? width : 0 }} inert={!open}>
      <div className="drawer-content" style={{ width }}>
        {children}
      </div>
    </aside>
  );
}
