/*
 * Draws one entry of a menu in the form that its kind needs: a separator, a heading, free content,
 * a file chooser or a button. It holds no state: presses and pointer moves go up through choose
 * and point, and the list above decides what opens and passes isOpen and the open menu back down.
 */
import type { MouseEvent, PointerEvent, ReactNode } from "react";
import { FileInput } from "../buttons/FileInput";
import { classNames } from "../classNames";
import { Glyph } from "../Glyph";
import { isItem, type MenuEntry, type MenuItem } from "./MenuEntry";

interface MenuLineProps {
  entry: MenuEntry;
  isOpen: boolean;
  choose: (item: MenuItem, element: Element) => void;
  /**
   * Gets undefined over a heading or free content, so the list learns that the pointer is on no
   * item.
   */
  point: (item: MenuItem | undefined, element: Element) => void;
  close: () => void;
  /** The entry's own menu, where that stands under it. */
  children?: ReactNode;
}

export function MenuLine({ entry, isOpen, choose, point, close, children }: MenuLineProps) {
  // Only a mouse hovers. A finger or pen also reports moves while it presses, and those are left
  // to the click.
  const hover = ({ pointerType, currentTarget }: PointerEvent) => {
    if (pointerType === "mouse") point(isItem(entry) ? entry : undefined, currentTarget);
  };
  if (entry === "-") return <hr className="menu-separator" />;
  if (!isItem(entry)) {
    const isTitle = "title" in entry;
    return (
      <div
        role={isTitle ? undefined : "menuitem"}
        className={isTitle ? "menu-title" : "menu-content"}
        onPointerMove={hover}
      >
        {isTitle ? entry.title : entry.content}
      </div>
    );
  }

  const { disabled, checked, files, menu, tip, className } = entry;
  // An entry that is disabled is only marked as such: the button still takes presses and hands
  // them to choose.
  const attributes = {
    className: classNames("menu-item", className),
    role: checked === undefined ? "menuitem" : "menuitemcheckbox",
    "aria-checked": checked,
    "aria-disabled": disabled,
    "aria-haspopup": menu && ("menu" as const),
    "aria-expanded": menu && isOpen,
    "data-tip": tip,
    "aria-description": tip,
    onPointerMove: hover,
  };
  // The press has to reach the file input itself, so choose isn't called here; the menu closes
  // once files are picked.
  if (files)
    return (
      <div {...attributes}>
        <Content {...entry} />
        <FileInput {...files} disabled={disabled} label={String(entry.text)} onPicked={close} />
      </div>
    );
  return (
    <>
      <button
        type="button"
        tabIndex={-1}
        {...attributes}
        onClick={({ currentTarget }: MouseEvent) => choose(entry, currentTarget)}
        onKeyDown={(event) => {
          // Other keys go on to the list, which moves the focus.
          if (event.key !== "ArrowRight" || !menu) return;
          choose(entry, event.currentTarget);
          // The event bubbles to the list next, which skips a key that is already taken.
          event.preventDefault();
        }}
      >
        <Content {...entry} />
      </button>
      {children}
    </>
  );
}

/**
 * An entry with checked set to false keeps an empty place for the mark, while undefined leaves the
 * place out.
 */
function Content({ text, glyph, icon, checked, menu }: MenuItem) {
  const mark = checked === "mixed" ? "minus" : "check";
  return (
    <>
      {checked !== undefined && <span className="menu-check">{checked && <Glyph code={mark} />}</span>}
      {(glyph || icon) && <span className="menu-icon">{glyph ? <Glyph code={glyph} /> : icon}</span>}
      <span className="menu-text">{text}</span>
      {menu && <Glyph className="menu-arrow" code="angle-right" />}
    </>
  );
}
