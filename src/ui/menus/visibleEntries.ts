/*
 * Filters twice: hidden and unrevealed entries go first, so that separators are then judged by the
 * neighbours that are really shown.
 */
import { isItem, type MenuEntry, type MenuItem } from "./MenuEntry";

/** What a menu shows: no hidden entries, and separators only between others. */
export function visibleEntries(entries: MenuEntry[], pressedKeys: readonly string[] = []): MenuEntry[] {
  const isShown = ({ hidden, revealedBy }: MenuItem) =>
    !hidden && (!revealedBy || pressedKeys.includes(revealedBy));
  const shown = entries.filter((entry) => !isItem(entry) || isShown(entry));
  return shown.filter((entry, index) => {
    if (entry !== "-") return true;
    // Looks at shown, not at the result, so a leading run of separators goes entirely.
    const isFirst = index === 0 || shown[index - 1] === "-";
    return !isFirst && shown.slice(index).some((later) => later !== "-");
  });
}
