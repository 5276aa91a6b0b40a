import { observer } from "mobx-react-lite";
import { useLayoutEffect, useRef } from "react";
import { Grid } from "../../../ui/grid/view/Grid";
import { painted } from "../../../ui/painted";
import type { TreeController } from "./TreeController";

const MOVES_FOR = 200;

/** The related documents. They lie exactly over the list, which stands beside them in the same box. */
export const Tree = observer(({ tree }: { tree: TreeController }) => {
  const panel = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    tree.move = async (way, { key }) => {
      if (way === "shrink") await painted(); // the list has just scrolled to the row
      const row = panel.current?.parentElement?.querySelector(`[data-key="${key}"]`);
      if (panel.current && row) await moveBetween(panel.current, row, way === "grow" ? "normal" : "reverse");
    };
    return () => {
      tree.move = undefined;
    };
  }, [tree]);
  return (
    <div ref={panel} className="portal-childrenformsgrid" inert={!tree.isShown}>
      {tree.isShown && (
        <Grid grid={tree.list.grid} className="document-list" label="Related documents" inheritsFocus />
      )}
    </div>
  );
});

/** From the row's box to its own, or back. */
async function moveBetween(panel: HTMLElement, row: Element, direction: PlaybackDirection): Promise<void> {
  if (matchMedia("(prefers-reduced-motion: reduce)").matches) return;
  const [whole, part] = [panel.parentElement ?? panel, row].map((element) => element.getBoundingClientRect());
  const frames = {
    top: [`${part.top - whole.top}px`, "0"],
    height: [`${part.height}px`, `${whole.height}px`],
  };
  const movement = panel.animate(frames, {
    duration: MOVES_FOR,
    easing: "ease-out",
    direction,
    fill: "both",
  });
  await movement.finished;
  requestAnimationFrame(() => movement.cancel()); // a panel that has shrunk is gone by then
}
