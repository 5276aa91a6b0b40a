import type { ReactNode } from "react";
import "./docked.css";

interface DockedProps {
  top?: ReactNode;
  bottom?: ReactNode;
  left?: ReactNode;
  right?: ReactNode;
  /** The bars lie over the content in place of taking room from it. */
  over?: boolean;
  children: ReactNode;
}

/** Bars at the edges of what fills the rest. */
export function Docked({ top, bottom, left, right, over, children }: DockedProps) {
  const bars = { top, left, right, bottom };
  return (
    <div className={over ? "docked over" : "docked"}>
      <div className="docked-content">{children}</div>
      {Object.entries(bars).map(
        ([side, bar]) =>
          bar && (
            <div key={side} className={`docked-bar ${side}`}>
              {bar}
            </div>
          ),
      )}
    </div>
  );
}
