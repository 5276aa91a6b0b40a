import { observer } from "mobx-react-lite";
import { useEffect } from "react";
import { classNames } from "../../../ui/classNames";
import { boxStyle } from "../../../ui/components/boxStyle";
import { drawComponents } from "../../../ui/components/ComponentView";
import { boxOf } from "../../../ui/components/ContainerView";
import { componentAt } from "../../../ui/components/componentAt";
import { readLayout } from "../../../ui/components/layout/readLayout";
import { BaseField } from "../../../ui/fields/BaseField";
import { Repeatable } from "../rows/Repeatable";
import { Page } from "./Page";
import "./page.css";

drawComponents(Page, (page) => <PageContent page={page} />);

const PageContent = observer(({ page }: { page: Page }) => {
  useEffect(() => void page.monitorLoading(), [page]);
  const isAbsolute = readLayout(page).type === "absolute";
  const box = isAbsolute ? { ref: growWithContent, className: "page-absolute" } : {};
  // Keys scroll what has the focus.
  const reading = { role: "region", "aria-label": page.tabText ?? page.caption, tabIndex: -1 };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the fields in it take the keys
    <div
      ref={page.drawnAs}
      className={classNames("vexo-page", page.cls)}
      style={boxStyle(page)}
      {...(page.form?.isReadOnly && reading)}
      onKeyDown={({ key, target }) => key === "Tab" && finishField(page, target as Element)}
    >
      {boxOf(page, box)}
      {needsRoomBelow(page) && <div className="page-room" />}
    </div>
  );
});

/** The browser goes on to what is there now: an answer can ask for a reason, and that comes next. */
function finishField(page: Page, element: Element): void {
  const field = componentAt(page, element);
  if (field instanceof BaseField) field.validate();
  page.fire("tab");
}

/** The last field can be scrolled up, unless something on the page fills it or the page repeats. */
function needsRoomBelow(page: Page): boolean {
  const { type } = readLayout(page);
  if (!page.scrollSpacer || page.up((around) => around instanceof Repeatable)) return false;
  return type === "absolute" || (type === "vbox" && !page.children.some((child) => child.get("flex")));
}

/**
 * Absolutely placed children take no room: makes the box as high as they reach, and notes how far they reach to the
 * right. For the `ref` of the box.
 */
function growWithContent(box: HTMLElement | null): (() => void) | undefined {
  if (!box) return;
  const grow = () => {
    const children = [...box.children] as HTMLElement[];
    const bottoms = children.map(({ offsetTop, offsetHeight }) => offsetTop + offsetHeight);
    const rights = children.map(({ offsetLeft, offsetWidth }) => offsetLeft + offsetWidth);
    box.style.height = `${Math.max(0, ...bottoms)}px`;
    box.style.setProperty("--reach", `${Math.max(0, ...rights)}px`);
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
