import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { classNames } from "../classNames";
import "./toolbar.css";

interface ToolbarProps {
  label: string;
  /** Where it has less room than this, buttons with an icon show only that. */
  iconsBelow?: number;
  className?: string;
  children: ReactNode;
}

/** A row of buttons and fields, which wraps when there is no room. `<span className="space" />` pushes apart. */
export function Toolbar({ label, iconsBelow = 0, className, children }: ToolbarProps) {
  const bar = useRef<HTMLDivElement>(null);
  const [isNarrow, setNarrow] = useState(false);
  useLayoutEffect(() => {
    if (!bar.current || !iconsBelow) return;
    const observer = new ResizeObserver(([{ contentRect }]) => setNarrow(contentRect.width < iconsBelow));
    observer.observe(bar.current);
    return () => observer.disconnect();
  }, [iconsBelow]);
  return (
    <div
      ref={bar}
      role="toolbar"
      aria-label={label}
      className={classNames("toolbar", isNarrow && "icons-only", className)}
    >
      {children}
    </div>
  );
}
