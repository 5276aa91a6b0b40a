/*
 * Draws the bar above the pages and turns each click into a call on `PanelController`. That
 * changes the active page or leaves the document, and the observed state then draws the bar again.
 * On a small screen the page buttons move from the toolbar to a second row. The toolbar's side
 * margins follow the content of the active page, so they can be worked out only after that page is
 * drawn.
 */
import { observer } from "mobx-react-lite";
import { type CSSProperties, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { MOMENT_FORMAT } from "../../base/dates/dates";
import { formatDate } from "../../base/dates/formatDate";
import { Button } from "../../ui/buttons/Button";
import { IconButton } from "../../ui/buttons/IconButton";
import type { MenuEntry } from "../../ui/menus/MenuEntry";
import { dataViewMenu } from "../dataViews/dataViewMenu";
import { tagMenu } from "../tags/tagMenu";
import { measuredItems, navigationRoom } from "./navigationRoom";
import type { PanelController } from "./PanelController";

/**
 * `isSmallScreen` doesn't follow from `width` alone: in the designer it stays false however narrow
 * the panel is.
 */
interface Props {
  panel: PanelController;
  /** The panel's width in pixels; 0 while it isn't known. */
  width: number;
  /** The pages are turned in a row of their own. */
  isSmallScreen: boolean;
}

/** Turns the pages, and leads to everything that can be done with the document. */
export const NavigationBar = observer(({ panel, width, isSmallScreen }: Props) => {
  // Undefined in the designer and until the first measurement; the toolbar then has no margins of
  // its own.
  const room = useNavigationRoom(panel, width);
  // `isValidating` disables Submit and Exit while either is checking the document, so that a
  // second click can't start another check.
  const { showFormUpload, isValidating } = panel;
  const { mode, enableFormEdit, version } = panel.inputs;
  // Counts skipped pages too. With two pages, one of them skipped, the buttons are still drawn,
  // but both arrows are disabled and the menu has one entry.
  const pageButtons = panel.pages.children.length > 1 && <PageButtons panel={panel} />;
  return (
    <header className="form-navigation">
      <div role="toolbar" aria-label="Document" className="form-bar" style={room}>
        <div className="form-bar-pages">{!isSmallScreen && pageButtons}</div>
        {mode !== "design" && (
          <IconButton
            glyph="ellipsis"
            label="More Options"
            menu={() => optionsOf(panel)}
            menuAlign="tr-br?"
          />
        )}
        <span className="space" />
        {enableFormEdit && (
          <Button glyph="pencil" onClick={panel.edit}>
            Edit
          </Button>
        )}
        {showFormUpload && (
          <Button glyph="upload" look="primary" disabled={isValidating} onClick={() => panel.uploadForm()}>
            Submit
          </Button>
        )}
        <Button glyph="xmark" disabled={isValidating} onClick={() => panel.exit()}>
          Exit
        </Button>
      </div>
      {isSmallScreen && pageButtons && <div className="form-bar form-bar-below">{pageButtons}</div>}
      {version && <p className="form-version">Version of {formatDate(new Date(version), MOMENT_FORMAT)}</p>}
    </header>
  );
});

/**
 * The arrows pass over skipped pages: with A, a skipped B and C, Next leads from A straight to C.
 */
const PageButtons = observer(({ panel }: { panel: PanelController }) => {
  const { previousPage, nextPage, activePage, shownPages } = panel;
  const pages = shownPages.map((page) => ({
    text: page.caption,
    checked: page === activePage,
    // Hands over the page itself, since positions in `shownPages` differ from those `setCard`
    // counts by. With a skipped A before B and C, C is 1 here but 2 there, and `setCard(1)` would
    // show B.
    run: () => panel.setCard(page),
  }));
  const nav = useRef<HTMLElement>(null);
  // Has no dependency list on purpose: any drawing may disable the arrow that was just clicked. A
  // layout effect runs before the next paint, while that arrow can still be found with the focus.
  useLayoutEffect(() => keepFocusIn(nav.current));
  return (
    <nav ref={nav} className="page-buttons" aria-label="Pages" aria-live="polite">
      <IconButton
        glyph="chevron-left"
        label="Previous Page"
        disabled={!previousPage}
        onClick={() => panel.setCard(previousPage!)}
      />
      <Button className="page-button" menu={pages}>
        {activePage?.caption}
      </Button>
      <IconButton
        glyph="chevron-right"
        label="Next Page"
        disabled={!nextPage}
        onClick={() => panel.setCard(nextPage!)}
      />
    </nav>
  );
});

/** The button of the last turn may lead no further: disabled, it would lose the focus to the page's start. */
function keepFocusIn(nav: HTMLElement | null): void {
  // Acts only if the focused button in the bar is disabled, so focus elsewhere is left alone. The
  // page button is never disabled here and can always take over.
  if (nav?.querySelector("button:disabled:focus")) nav.querySelector<HTMLElement>(".page-button")?.focus();
}

/**
 * Called through a function when the menu is wanted, so it reads the form as it is then. For a
 * phantom form Watch is disabled and Views hidden, while Attachments goes only if the template has
 * `syncFrom` as well.
 */
function optionsOf(panel: PanelController): MenuEntry[] {
  const { form, template, enableWatchlist, enableDataViews } = panel.inputs;
  const { isOldVersion } = panel;
  const { watching } = form;
  return [
    {
      text: "Tags",
      glyph: "tags",
      disabled: isOldVersion,
      tip: isOldVersion ? "Only the latest version can be tagged." : undefined,
      menu: tagMenu(() => [form]),
    },
    {
      text: "Attachments",
      glyph: "paperclip",
      hidden: form.phantom && Boolean(template.syncFrom),
      run: panel.showAttachments,
    },
    {
      text: watching ? "Unwatch" : "Watch",
      glyph: watching ? "eye-slash" : "eye",
      hidden: !enableWatchlist,
      disabled: form.phantom, // the server has nothing to watch yet
      run: panel.toggleWatchForm,
    },
    "-",
    {
      text: "Views",
      glyph: "table-cells",
      hidden: !enableDataViews || form.phantom,
      menu: dataViewMenu([form], panel),
    },
  ];
}

/** Keeps the navigation above what the active page holds. Measured before it is painted: no button moves away under a finger. */
function useNavigationRoom(panel: PanelController, width: number): CSSProperties | undefined {
  const [room, setRoom] = useState<CSSProperties>();
  const { activePage, properties } = panel;
  // `width` spans the whole panel, Properties included, so their share is passed on: 0 when
  // collapsed, otherwise the size, such as 300. Reading both while drawing makes the bar follow
  // when they are opened or dragged.
  const besideWidth = properties.collapsed ? 0 : properties.size;

  useLayoutEffect(() => {
    if (!activePage || !width || panel.inputs.mode === "design") return;
    // The cleanup clears this before the next run and on unmount, so a microtask that is still
    // waiting neither measures a page that was left nor sets state for a bar that is gone.
    let isWanted = true;
    // The page is drawn in the same pass, after the bar.
    queueMicrotask(() => {
      if (!isWanted) return;
      const from = activePage.element?.getBoundingClientRect().left ?? 0;
      const { left, right } = navigationRoom(width, measuredItems(activePage, from), besideWidth);
      // An ordinary state update might be drawn only after a paint, and the buttons would be seen
      // to jump. `flushSync` applies the margins at once; React doesn't allow it inside the effect
      // itself, which is another reason for the microtask.
      flushSync(() => setRoom({ marginLeft: left, marginRight: right }));
    });
    return () => {
      isWanted = false;
    };
  }, [panel, activePage, width, besideWidth]);
  return room;
}
