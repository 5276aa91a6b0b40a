import { isItem, type MenuEntry } from "./MenuEntry";

/** What a menu shows: no hidden entries, and separators only between others. */
export function visibleEntries(entries: MenuEntry[]): MenuEntry[] {
  const shown = entries.filter((entry) => !isItem(entry) || !entry.hidden);
  return shown.filter((entry, index) => {
    if (entry !== "-") return true;
    const isFirst = index === 0 || shown[index - 1] === "-";
    return !isFirst && shown.slice(index).some((later) => later !== "-");
  });
}
