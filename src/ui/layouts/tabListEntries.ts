/*
 * Turns tabs into menu entries that activate them by id. The active tab is dropped before anything
 * is counted, so the group numbers are places in this menu, not in the tab bar.
 */
import type { Icon } from "../icons";
import type { MenuItem } from "../menus/MenuEntry";

export interface ListedTab {
  id: string;
  text: string;
  glyph?: Icon;
  disabled?: boolean;
}

const PAGE_SIZE = 10;

/** The menu of all tabs but the active one, long lists in groups such as " 11 - 20". */
export function tabListEntries(
  tabs: ListedTab[],
  active: string | undefined,
  activate: (id: string) => unknown,
  maxText = 15,
): MenuItem[] {
  const entries = tabs
    .filter(({ id }) => id !== active)
    .map(({ id, text, glyph, disabled }) => ({
      text: shorten(text, maxText),
      glyph,
      disabled,
      run: () => activate(id),
    }));
  // Exactly ten entries still make a flat list.
  if (entries.length <= PAGE_SIZE) return entries;
  // For 24 entries the starts are 0, 10 and 20; the last group holds the remaining four and reads
  // " 21 - 24".
  const groups = Array.from({ length: Math.ceil(entries.length / PAGE_SIZE) }, (_, i) => i * PAGE_SIZE);
  return groups.map((start) => {
    const menu = entries.slice(start, start + PAGE_SIZE);
    return { text: ` ${start + 1} - ${start + menu.length}`, menu };
  });
}

/**
 * The ellipsis counts towards the length: with 15, a longer text keeps 14 characters.
 */
function shorten(text: string, length: number): string {
  return text.length > length ? `${text.slice(0, length - 1)}…` : text;
}
