/*
 * Draws repeated pages as tabs, with a bar for adding and removing them unless the field is
 * read-only. The tab in front is kept in `activePage`: `Tabs` knows pages by id, so a chosen id is
 * looked up among the children and set there, and both buttons work from the same state.
 */
import { observer } from "mobx-react-lite";
import { flushSync } from "react-dom";
import { Button } from "../../../ui/buttons/Button";
import { classNames } from "../../../ui/classNames";
import { boxStyle } from "../../../ui/components/boxStyle";
import { ComponentView, drawComponents } from "../../../ui/components/ComponentView";
import { Tabs } from "../../../ui/layouts/Tabs";
import { bodyStyle } from "../boxes/boxViews";
import { focusFirstField } from "../focusFirstField";
import type { Page } from "../pages/Page";
import { DynamicPages } from "./DynamicPages";
import "./rows.css";

drawComponents(DynamicPages, (pages) => (
  <div
    ref={pages.drawnAs}
    className={classNames("rows", `rows-dock-${pages.toolbarDock ?? "bottom"}`, "form-pages", pages.cls)}
    style={boxStyle(pages)}
  >
    <div className="rows-body" style={bodyStyle(pages)}>
      <Tabs
        label="Pages"
        active={pages.activePage?.id}
        onActivate={(id) => pages.set({ activePage: pages.children.find((page) => page.id === id) })}
        maxText={30}
        pages={pages.children.map((page) => ({
          id: page.id,
          text: pages.tabTextOf(page),
          hidden: page.hidden,
          className: (page as Page).isInvalid ? "vexo-page-invalid-tab" : undefined,
          content: <ComponentView component={page} />,
        }))}
      />
    </div>
    {pages.toolbar && !pages.isReadOnly && <PageBar pages={pages} />}
  </div>
));

/**
 * Removing needs no check here: `confirmRemoveChild` asks first, and adds an empty page before it
 * removes the last one.
 */
const PageBar = observer(({ pages }: { pages: DynamicPages }) => (
  <div role="toolbar" className="rows-bar" style={{ justifyContent: pages.toolbarPack ?? "center" }}>
    <Button glyph="plus" look="text" onClick={() => addPage(pages)}>
      {pages.toolbarAddText || "Add Page"}
    </Button>
    <Button glyph="minus" look="text" onClick={() => pages.confirmRemoveChild()}>
      {pages.toolbarRemoveText || "Remove Page"}
    </Button>
  </div>
));

/** An empty page looks like the one before it without its values: its tab must be in sight. */
function addPage(pages: DynamicPages): void {
  // React must have drawn the new tab before the next line looks for the selected one; with a
  // later render, the query would find the tab that was selected before. If no page could be
  // added, `activePage` stays and gets the focus again.
  flushSync(() => pages.addPage());
  pages.element?.querySelector("[role=tab][aria-selected=true]")?.scrollIntoView({ block: "nearest" });
  if (pages.activePage) focusFirstField(pages.activePage);
}
