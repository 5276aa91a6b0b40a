import type { KeyboardEvent, ReactNode } from "react";
import "./drawer.css";

interface DrawerProps {
  open: boolean;
  side?: "left" | "right";
  width: number;
  label: string;
  /** Escape is pressed in the drawer. */
  onEscape?: () => void;
  children: ReactNode;
}

/** Slides in beside the content and takes its room there. What it holds keeps its width meanwhile. */
export function Drawer({ open, side = "right", width, label, onEscape, children }: DrawerProps) {
  const onKeyDown = ({ key, target, currentTarget, nativeEvent }: KeyboardEvent) => {
    // A list or menu that was opened from here takes the key first.
    if (key === "Escape" && !nativeEvent.defaultPrevented && currentTarget.contains(target as Node)) {
      nativeEvent.preventDefault();
      onEscape?.();
    }
  };
  return (
    <aside
      aria-label={label}
      className={`drawer ${side}`}
      style={{ width: open ? width : 0 }}
      inert={!open}
      onKeyDown={onEscape && onKeyDown}
    >
      <div className="drawer-content" style={{ width }}>
        {children}
      </div>
    </aside>
  );
}
