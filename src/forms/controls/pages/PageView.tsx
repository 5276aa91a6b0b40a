import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import { classNames } from "../../../ui/classNames";
import { boxStyle } from "../../../ui/components/boxStyle";
import { drawComponents } from "../../../ui/components/ComponentView";
import { boxOf } from "../../../ui/components/ContainerView";
import { readLayout } from "../../../ui/components/layout/readLayout";
import { Repeatable } from "../rows/Repeatable";
import { Page } from "./Page";
import "./page.css";

drawComponents(Page, (page) => <PageContent page={page} />);

const PageContent = observer(({ page }: { page: Page }) => {
  useEffect(() => void page.monitorLoading(), [page]);
  const ref = readLayout(page).type === "absolute" ? growWithContent : undefined;
  return (
    <div ref={page.drawnAs} className={classNames("vexo-page", page.cls)} style={boxStyle(page)}>
      {boxOf(page, { ref })}
      {needsRoomBelow(page) && <div className="page-room" />}
    </div>
  );
});

/** The last field can be scrolled up, unless something on the page fills it or the page repeats. */
function needsRoomBelow(page: Page): boolean {
  const { type } = readLayout(page);
  if (!page.scrollSpacer || page.up((around) => around instanceof Repeatable)) return false;
  return type === "absolute" || (type === "vbox" && !page.children.some((child) => child.get("flex")));
}

/** Absolutely placed children take no room: makes the box as high as they reach. For the `ref` of the box. */
function growWithContent(box: HTMLElement | null): (() => void) | undefined {
  if (!box) return;
  const grow = () => {
    const ends = Array.from(box.children, (child) => {
      const { offsetTop, offsetHeight } = child as HTMLElement;
      return offsetTop + offsetHeight;
    });
    box.style.height = `${Math.max(0, ...ends)}px`;
  };
  const sizes = new ResizeObserver(grow);
  const follow = () => {
    for (const child of box.children) sizes.observe(child);
    grow();
  };
  const comings = new MutationObserver(follow);
  comings.observe(box, { childList: true });
  follow();
  return () => {
    sizes.disconnect();
    comings.disconnect();
  };
}
