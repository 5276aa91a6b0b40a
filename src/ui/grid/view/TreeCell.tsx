import type { ReactNode } from "react";
import { classNames } from "../../classNames";
import type { RecordRow } from "../rows/Row";

interface TreeCellProps {
  row: RecordRow;
  hasBranch?: boolean;
  children: ReactNode;
}

/** Content of a tree's column, behind the lines that lead to its ancestors. */
export function TreeCell({ row, hasBranch, children }: TreeCellProps) {
  const isLeaf = row.isLeaf && !hasBranch;
  return (
    <span className="grid-tree">
      {[...row.lines.slice(0, -1)].map((line, level) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a level is known by nothing but its depth
        <span key={level} className={classNames("grid-indent", line === "1" && "line")} />
      ))}
      <span
        data-part={isLeaf ? undefined : "opener"}
        className={classNames("grid-opener", isLeaf && "leaf", row.isOpen && "open")}
      />
      <span className="grid-tree-text">{children}</span>
    </span>
  );
}
