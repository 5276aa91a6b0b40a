import { useEffect, useRef, useState } from "react";
import { clock, type Timer } from "../../base/dates/clock";
import { isItem, type MenuEntries, type MenuEntry, type MenuItem } from "./MenuEntry";

/** An entry whose own menu is open, and where that stands. */
interface OpenEntry {
  index: number;
  element: Element;
  align: string;
}

interface SubmenuSettings {
  /** An entry's menu opens under the entry, and by a press only: there is no room beside it. */
  isInline: boolean;
  /** The entry that the list itself belongs to, if it does. */
  at?: Element;
  close: () => void;
}

const HOVER_DELAY = 150;

/** The one menu that may be open beside the entries of a list, and what opens and closes it. */
export function useSubmenu(shown: MenuEntry[] | undefined, { isInline, at, close }: SubmenuSettings) {
  const [open, setOpen] = useState<OpenEntry>();
  const timer = useRef<Timer>(undefined);
  const pointed = useRef<Element>(undefined);
  useEffect(() => () => clock.clearTimeout(timer.current), []);

  const show = (item: MenuItem, index: number, element: Element) =>
    setOpen({ index, element, align: item.menuAlign ?? besideOf(element, at) });

  return {
    open,
    entries: open && menuOf(shown?.[open.index]),
    choose(item: MenuItem, index: number, element: Element): void {
      if (item.disabled) return;
      if (item.menu && isInline && open?.index === index) setOpen(undefined);
      else if (item.menu) show(item, index, element);
      else {
        if (!item.keepOpen) close();
        item.run?.();
      }
    },
    /** The mouse moves on an entry. One that rests where a menu opens means none of its entries. */
    point(item: MenuItem | undefined, index: number, element: Element): void {
      if (isInline || pointed.current === element) return;
      pointed.current = element;
      clock.clearTimeout(timer.current);
      const next = item?.menu && !item.disabled ? item : undefined;
      if (open?.index === (next && index)) return;
      timer.current = clock.setTimeout(
        () => (next ? show(next, index, element) : setOpen(undefined)),
        HOVER_DELAY,
      );
    },
    back(): void {
      setOpen(undefined);
      if (open?.element instanceof HTMLElement) open.element.focus();
    },
  };
}

function menuOf(entry: MenuEntry | undefined): MenuEntries | undefined {
  return entry && isItem(entry) ? entry.menu : undefined;
}

/** Menus go on in the direction that the first one had to take, so that none covers another. */
function besideOf(element: Element, at: Element | undefined): string {
  const left = (one: Element) => one.getBoundingClientRect().left;
  return at && left(element) < left(at) ? "tr-tl?" : "tl-tr?";
}
