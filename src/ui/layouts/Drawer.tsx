import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef } from "react";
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
  const drawer = useRef<HTMLElement>(null);
  useLayoutEffect(() => (open ? keepFocus(drawer.current) : undefined), [open]);
  const onKeyDown = ({ key, target, currentTarget, nativeEvent }: KeyboardEvent) => {
    // A list or menu that was opened from here takes the key first.
    if (key === "Escape" && !nativeEvent.defaultPrevented && currentTarget.contains(target as Node)) {
      nativeEvent.preventDefault();
      onEscape?.();
    }
  };
  return (
    <aside
      ref={drawer}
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

/** Remembers what has the focus. The returned function gives it back, unless the user has gone on elsewhere. */
function keepFocus(drawer: HTMLElement | null): () => void {
  const opener = document.activeElement;
  return () => {
    const { activeElement } = document;
    const isLost = activeElement === document.body || drawer?.contains(activeElement);
    if (isLost && opener instanceof HTMLElement) opener.focus();
  };
}
