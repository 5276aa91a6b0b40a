/*
 * Shows a list of entries and whichever menu is open out of it, to any depth. MenuList is the
 * floating panel: it places itself, takes the keys and gives the first focus. MenuLines gets the
 * entries, which may take a while to load, and draws the lines; an open entry's menu becomes
 * another MenuList beside it or, on a narrow page, plain MenuLines under it. close is handed down
 * unchanged and ends the whole menu, while back ends one list only.
 */
import { observer } from "mobx-react-lite";
import { type KeyboardEvent, type RefObject, useContext, useEffect, useLayoutEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { notice } from "../boxes/notice";
import { classNames } from "../classNames";
import { Glyph } from "../Glyph";
import { isComposing } from "../isComposing";
import { pageSize } from "../pageSize";
import { type Anchor, useAligned } from "../panels/useAligned";
import { LayerContext } from "../windows/useLayer";
import { isItem, type MenuEntries, type MenuEntry } from "./MenuEntry";
import { MenuLine } from "./MenuLine";
import { focusFirst, moveFocus, type TypedName } from "./moveFocus";
import { useEntries } from "./useEntries";
import { useSubmenu } from "./useSubmenu";
import "../panels/panel.css";
import "./menu.css";

interface MenuListProps {
  entries: MenuEntries;
  at: Anchor;
  align?: string;
  label?: string;
  className?: string;
  /** Closes the whole menu. */
  close: () => void;
  /** Closes this list only, where it belongs to an entry of another one. */
  back?: () => void;
}

/** One list of a menu, with the lists that open out of it. */
export function MenuList({ entries, at, align, label, className, close, back }: MenuListProps) {
  const list = useRef<HTMLDivElement>(null);
  // Kept in a ref, as typing a name goes over several key presses and needs no new drawing.
  const typed = useRef<TypedName>({ text: "", at: 0 });
  useAligned(list, at, { align });

  // The message may name the entry to choose.
  useLayoutEffect(() => {
    if (list.current) notice.keepClearOf(list.current);
  }, []);

  const press = (event: KeyboardEvent) => {
    // React passes events up through portals, so keys pressed in a menu opened from here arrive
    // here too, though its element lies elsewhere in the page. Without this check, one ArrowLeft
    // could close several lists.
    const isHere = list.current?.contains(event.target as Node);
    // A key that an entry has taken, or that belongs to a word being composed, is left alone.
    if (!isHere || event.defaultPrevented || isComposing(event.nativeEvent)) return;
    // A file input takes no text, so the arrows and Enter keep their menu meaning there.
    const inText = event.target instanceof HTMLInputElement && event.target.type !== "file";
    // In a text field ArrowLeft moves the cursor, so only Escape leads back from there. The
    // outermost list has no back and doesn't close itself here.
    if (back && (event.key === "Escape" || (event.key === "ArrowLeft" && !inText))) back();
    else if (inText && event.key === "Enter") close();
    else if (!list.current || !moveFocus(list.current, event, inText, typed.current)) return;
    // Reached only when the key did something; others return above and keep their usual effect.
    event.preventDefault();
  };

  return (
    <div
      ref={list}
      role="menu"
      tabIndex={-1}
      aria-label={label}
      className={classNames("floating-panel menu", className)}
      onKeyDown={press}
    >
      <MenuLines entries={entries} close={close} list={list} at={back && at} />
    </div>
  );
}

/**
 * Without list, as for a menu drawn under its entry, the focus isn't moved when the entries
 * arrive.
 */
interface MenuLinesProps {
  entries: MenuEntries;
  close: () => void;
  list?: RefObject<HTMLElement | null>;
  /** The entry that the list belongs to, where it belongs to one. */
  at?: Anchor;
}

/** Below this width, an entry's menu opens under the entry: there is no room beside it. */
const TOO_NARROW = 480;

/** The lines of a menu, with the one menu that may be open beside them. */
const MenuLines = observer(({ entries, close, list, at }: MenuLinesProps) => {
  // Undefined until the entries are there, which is different from an empty list.
  const shown = useEntries(entries, close);
  const layer = useContext(LayerContext);
  const isInline = pageSize.width < TOO_NARROW;
  // The anchor may also be the event of a click; only an element is passed on.
  const submenu = useSubmenu(shown, { isInline, at: at instanceof Element ? at : undefined, close });
  const { open, choose, point, back } = submenu;
  const isReady = shown !== undefined;

  // Depends on whether there are entries, not on the entries themselves: when they change later,
  // the focus stays where the user has moved it.
  useEffect(() => {
    if (isReady && list?.current) focusFirst(list.current);
  }, [isReady, list]);

  // Stands below all hooks, since React needs the same ones at each drawing.
  if (!shown)
    return (
      <div className="menu-note">
        <Glyph code="spinner" className="pulse" /> Loading...
      </div>
    );
  // An open menu is drawn either inside its line or, through a portal, in the element of the
  // layer, where the panel of this list doesn't enclose it. The key makes it a new list when
  // another entry opens.
  return (
    <>
      {shown.map((entry, index) => (
        <MenuLine
          key={keyOf(entry, index)}
          entry={entry}
          isOpen={open?.index === index}
          choose={(item, element) => choose(item, index, element)}
          point={(item, element) => point(item, index, element)}
          close={close}
        >
          {isInline && open?.index === index && submenu.entries && (
            <div className="menu-inline">
              <MenuLines entries={submenu.entries} close={close} />
            </div>
          )}
        </MenuLine>
      ))}
      {shown.length === 0 && <div className="menu-note">Nothing here</div>}
      {!isInline &&
        open &&
        submenu.entries &&
        layer?.element &&
        createPortal(
          <MenuList
            key={open.index}
            entries={submenu.entries}
            at={open.element}
            align={open.align}
            close={close}
            back={back}
          />,
          layer.element,
        )}
    </>
  );
});

/**
 * A text as the key lets a line keep its element, and so its focus, when entries before it come or
 * go. Texts must therefore differ within a list. Separators, headings and other content go by
 * their place.
 */
function keyOf(entry: MenuEntry, index: number): string | number {
  return isItem(entry) && typeof entry.text === "string" ? entry.text : index;
}
